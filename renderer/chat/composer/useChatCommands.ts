import { useEffect, useState } from 'react';
import { dispatchAppCommand } from '../../app/commandBus';
import { copyText } from '../../app/copyText';
import { changeChatDraft } from '../runtime/chatDrafts';
import type { ChatRuntime } from '../runtime/chatRuntime';
import type { ChatCommand } from './composerText';
import { exportChatMarkdown } from './exportChatMarkdown';

const NOTE_MS = 5000;

interface ChatCommandOptions {
  chat: ChatRuntime;
  chatId: string;
  title: string;
  openModelPicker: () => void;
}

/** The commands that a chat runs itself, and the note that says what they did. */
export function useChatCommands({ chat, chatId, title, openModelPicker }: ChatCommandOptions) {
  // An object, so that the same note again is shown as long as a new one.
  const [note, setNote] = useState<{ readonly text: string }>();
  useEffect(() => {
    if (!note) return;
    const timer = setTimeout(() => setNote(undefined), NOTE_MS);
    return () => clearTimeout(timer);
  }, [note]);

  async function run(command: ChatCommand): Promise<void> {
    changeChatDraft(chatId, { text: '' });
    if (command === 'clear') dispatchAppCommand('chat.new');
    else if (command === 'model') openModelPicker();
    else if (command === 'export') {
      const isCopied = await copyText(exportChatMarkdown(title, chat.state.snapshot().messages));
      const text = isCopied ? 'Copied this chat as Markdown.' : 'Could not reach the clipboard.';
      setNote({ text });
    } else {
      setNote({ text: 'Folding earlier turns…' });
      setNote({ text: await chat.compactNow() });
    }
  }
  return { note: note?.text, run };
}
