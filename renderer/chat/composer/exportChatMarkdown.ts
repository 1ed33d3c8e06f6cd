/*
 * Turns the messages of a chat into one Markdown text. Each message becomes a list of lines, empty
 * for one that is hidden or has nothing to show, and the lists are joined under the title of the
 * chat.
 */
import type { ChatMessageRecord } from '../chatMessage';
import { readableReply } from '../runtime/planProtocol';

/**
 * Without lines the title goes too, so no heading stands over nothing. The last empty string
 * becomes the blank line before the next block.
 */
const section = (title: string, lines: readonly string[]) =>
  lines.length > 0 ? [title, ...lines, ''] : [];

function messageLines(message: ChatMessageRecord): readonly string[] {
  const { role, content, createdAt, attachments = [], contextPaths = [], error } = message;
  // An applied change wins over `changed` even when its list of files is empty, since `??` falls
  // through on null and undefined alone.
  const changed = message.appliedChange?.files ?? message.changed ?? [];
  const text = readableReply(message, content).trim();
  // A message that has only an error still counts, so failed turns stay in the export.
  const isEmpty =
    !text && !error && changed.length + attachments.length + contextPaths.length === 0;
  if (message.hidden || isEmpty) return [];
  const time = new Date(createdAt).toLocaleString(undefined, {
    dateStyle: 'medium',
    timeStyle: 'short',
  });
  // Just the first line of an error is kept, because a second one would not carry the `>` of the
  // quote.
  return [
    `## ${role === 'user' ? 'You' : 'Assistant'} · ${time}`,
    '',
    ...(text ? [text, ''] : []),
    ...section(
      'Attached:',
      attachments.map(({ name }) => `- ${name}`),
    ),
    ...section(
      'Referenced:',
      contextPaths.map((path) => `- \`${path}\``),
    ),
    ...(error ? [`> Failed: ${error.split('\n', 1)[0]}`, ''] : []),
    ...section(
      'Changed:',
      changed.map(({ path, added, removed }) => `- \`${path}\` (+${added} −${removed})`),
    ),
  ];
}

export function exportChatMarkdown(title: string, messages: readonly ChatMessageRecord[]): string {
  // A blank title and no messages give "# Chat" and one line break: `trimEnd` drops the blank
  // lines that the last block leaves.
  const lines = [`# ${title.trim() || 'Chat'}`, '', ...messages.flatMap(messageLines)];
  return `${lines.join('\n').trimEnd()}\n`;
}
