import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import {
  type AssistantAttachment,
  type AssistantChatEvent,
  type AssistantMessage,
  failure,
  fieldsOf,
  type HistoryMessage,
  IPC,
  messageOf,
  type Result,
  type Stop,
  stopAll,
  textOf,
} from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import type { AgentAdapter } from '../agents/agentOrder';
import type { HostTool } from '../agents/hostTool';
import type { HostCore } from '../hostCore';
import { OWN_REQUEST } from '../ownRequest';
import { fromOutside } from '../untrustedMarks';
import type { AssistantModel } from './assistantModel';
import { openMessages, type StoredMessage } from './storedMessages';

/** Pages show the newest 160. */
const SHOWN_MESSAGES = 400;
/** What a model is told of the conversation. */
const KNOWN_MESSAGES = 60;
const KNOWN_CHARS = 60_000;
const RETOLD_MESSAGES = 20;
const RETOLD_CHARS = 8000;
/** How much a killed service may lose of an answer. */
const DRAFT_MS = 1000;
/** Nobody sees faster pieces one by one. */
const PIECE_MS = 30;
const LONGEST_ANSWER_CHARS = 400_000;
const MOST_ATTACHMENTS = 8;
const MOST_QUESTION_CHARS = 50_000;
const LONGEST_PASTE_CHARS = 8000;

interface Answer {
  text: string;
  /** What pages have been told of the text. */
  told: number;
  /** Questions that came while it was written, and that the model has not been told yet. */
  added: string[];
  /** Lines of ours that wait for the end of the text that the model is writing. */
  readonly lines: string[];
  isInText: boolean;
  readonly stop: AbortController;
  readonly projectPath: string | undefined;
}
interface ConversationParts {
  readonly agent: AgentAdapter;
  readonly model: AssistantModel;
  readonly instructions: (projectPath: string | undefined, hasTools: boolean) => Promise<string>;
  readonly tools: (projectPath: string | undefined) => readonly HostTool[];
}

/** What the model reads of a message. Files are named, and it reads them with a tool. */
function wordsOf({ content, attachments = [] }: StoredMessage): string {
  const given = attachments.map(({ kind, name, path, text = '' }) => {
    if (kind === 'file') return `The user has attached the file ${JSON.stringify(path ?? name)}.`;
    if (kind === 'link') return `The user has attached the address ${JSON.stringify(text)}.`;
    return `The user has attached a text:\n${fromOutside('attached text', text)}`;
  });
  return [content, ...given].join('\n\n');
}

/** The newest messages that fit, with the user and the assistant taking turns, as providers want it. */
function historyFor(messages: readonly StoredMessage[]): HistoryMessage[] {
  const history: HistoryMessage[] = [];
  let chars = 0;
  for (const message of [...messages].reverse()) {
    const content = wordsOf(message);
    chars += content.length;
    if (history.length > 0 && chars > KNOWN_CHARS) break;
    const [next] = history;
    if (next?.role === message.role) {
      history[0] = { role: next.role, content: `${content}\n\n${next.content}` };
    } else history.unshift({ role: message.role, content });
  }
  if (history[0]?.role === 'assistant') history.shift();
  return history;
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
/** They come from a page. */
function checkedAttachments(given: readonly AssistantAttachment[]): AssistantAttachment[] {
  return given
    .filter((one) => ['file', 'link', 'text'].includes(one?.kind))
    .filter(({ kind, path, text }) => isText(kind === 'file' ? path : text))
    .slice(0, MOST_ATTACHMENTS)
    .map(({ kind, name, path, text }) => ({
      ...{ kind, name: String(name ?? '') },
      ...(kind === 'file' ? { path } : { text }),
    }));
}

/** The written conversation: one answer at a time, which ends with exactly one "done" or "error". */
export function createWrittenConversation(core: HostCore, parts: ConversationParts) {
  const { events, clients, router, stateDir } = core;
  const messages = openMessages(stateDir);
  // Without files of a project, the agent programs find no instructions that are meant for others.
  const folder = join(stateDir, 'assistant');
  mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
  let answer: Answer | undefined;

  /** A long text becomes a file, of which the model reads what it needs. */
  async function asFile(given: AssistantAttachment): Promise<AssistantAttachment> {
    const { kind, name, text = '' } = given;
    if (kind !== 'text' || text.length <= LONGEST_PASTE_CHARS) return given;
    const bytes = Buffer.from(text).toString('base64');
    const file = await router.invoke(OWN_REQUEST, IPC.fs.upload, ['pasted.txt', bytes]);
    const path = textOf(fieldsOf(file).path);
    return path
      ? { kind: 'file', name, path }
      : { ...given, text: text.slice(0, LONGEST_PASTE_CHARS) };
  }

  const tell = (event: AssistantChatEvent) => events.emit(IPC.assistant.chatEvent, event);

  function add(role: AssistantMessage['role'], content: string, given?: AssistantAttachment[]) {
    messages.add({ role, content, at: Date.now(), attachments: given });
  }

  /** A line of ours: a paragraph of the running answer, or a message of its own. */
  function say(text: string): void {
    if (answer) {
      answer.lines.push(text);
      if (!answer.isInText) writeLines(answer);
      return;
    }
    add('assistant', text);
    tell({ kind: 'history' });
  }
  /** The model has written all of a text. In the middle, a line would split a sentence or stand in its code. */
  function writeLines(to: Answer): void {
    to.isInText = false;
    for (const line of to.lines.splice(0)) write(to, `${to.text && '\n\n'}${line}\n\n`);
  }

  let pieces: NodeJS.Timeout | undefined;
  let drafts: NodeJS.Timeout | undefined;
  function write(to: Answer, text: string): void {
    to.text += text;
    if (to !== answer) return;
    pieces ??= setTimeout(tellPieces, PIECE_MS);
    drafts ??= setTimeout(keepDraft, DRAFT_MS);
  }
  function tellPieces(): void {
    clearTimeout(pieces);
    pieces = undefined;
    if (!answer || answer.told === answer.text.length) return;
    tell({ kind: 'text', text: answer.text.slice(answer.told) });
    answer.told = answer.text.length;
  }
  function keepDraft(): void {
    drafts = undefined;
    if (!answer) return;
    try {
      messages.keepDraft({ content: answer.text, at: Date.now() });
    } catch (error) {
      // The whole answer is stored at its end, when the disk may have room again.
      console.warn(`[assistant] ${messageOf(error)}`);
    }
  }

  /** What was said stays, however the answer ended. */
  function end(ended: Answer, error?: string): void {
    if (answer !== ended) return;
    writeLines(ended);
    tellPieces();
    clearTimeout(drafts);
    drafts = undefined;
    answer = undefined;
    let fault = error;
    try {
      if (ended.text.trim()) add('assistant', ended.text.trim());
      messages.keepDraft(null);
    } catch (notStored) {
      fault ??= messageOf(notStored);
    }
    tell(fault ? { kind: 'error', message: fault } : { kind: 'done' });
  }

  /** The model hears of a question that joins its task with the answer of its next tool. */
  function withAdded(tool: HostTool, to: Answer): HostTool {
    return {
      ...tool,
      run: async (input, signal) => {
        writeLines(to);
        const told = await tool.run(input, signal);
        const added = to.added.splice(0).join('\n\n');
        return added ? { ...told, text: `${told.text}\n\nFrom the user:\n${added}` } : told;
      },
    };
  }

  /** One run of the model. Undefined when it has said all, else why it could not. */
  async function work(to: Answer, added: string): Promise<string | undefined> {
    const found = await parts.model.choose();
    if (!found.success) return found.error;
    const { hasTools, success: _, ...model } = found;
    const history: StoredMessage[] = messages.latest(KNOWN_MESSAGES);
    if (added) {
      if (to.text) history.push({ role: 'assistant', content: to.text, at: 0 });
      history.push({ role: 'user', content: added, at: 0 });
    }
    const run = parts.agent({
      ...model,
      folder,
      messages: historyFor(history),
      instructions: await parts.instructions(to.projectPath, hasTools),
      tools: hasTools ? parts.tools(to.projectPath).map((tool) => withAdded(tool, to)) : [],
      // It reads files with tools of ours, which hide keys and mark foreign words.
      may: { read: false, edit: false, run: 'never', network: false },
      ask: async () => false,
      isUnattended: true,
      signal: to.stop.signal,
    });
    let isNew = to.text !== '';
    for (;;) {
      const { done, value } = await run.next();
      if (done) {
        writeLines(to);
        return value.success ? undefined : value.error;
      }
      if (value.kind === 'suggested' && hasTools) {
        // The server has refused the tools. The model has to be told what it would have looked up.
        parts.model.hasNoTools(model);
        await run.return({ success: true });
        return work(to, added);
      }
      if (value.kind !== 'text') continue;
      to.isInText = true;
      write(to, `${isNew ? '\n\n' : ''}${value.text}`);
      isNew = false;
      if (to.text.length > LONGEST_ANSWER_CHARS) to.stop.abort();
    }
  }

  async function begin(projectPath: string | undefined, told = ''): Promise<void> {
    const mine: Answer = {
      ...{ text: '', told: 0, added: [], lines: [], isInText: false },
      ...{ stop: new AbortController(), projectPath },
    };
    answer = mine;
    try {
      // A question that came after the last tool is answered by one more run.
      for (let added = told; ; added = mine.added.splice(0).join('\n\n')) {
        const fault = await work(mine, added);
        if (mine.stop.signal.aborted) return end(mine);
        if (fault !== undefined || mine.added.length === 0) return end(mine, fault);
      }
    } catch (error) {
      end(mine, messageOf(error));
    }
  }

  function cancel(): void {
    const stopped = answer;
    stopped?.stop.abort();
    if (stopped) end(stopped);
  }
  const stop: Stop = stopAll([
    cancel,
    // It may have missed the end of an answer.
    clients.onHear((id) => events.emitTo(id, IPC.assistant.chatEvent, { kind: 'history' })),
  ]);

  return {
    say,
    tell,
    /** Goes on with the task, after something that the model waited for. */
    resume(told: string, projectPath: string | undefined): void {
      if (answer) answer.added.push(told);
      else void begin(projectPath, told);
    },
    /** For a model that is given no history. */
    retold(): string {
      const lines = historyFor(messages.latest(RETOLD_MESSAGES)).map(
        ({ role, content }) => `${role === 'user' ? 'The user' : 'You'}: ${content}`,
      );
      return lines.length > 0
        ? `This was said before:\n${lines.join('\n').slice(-RETOLD_CHARS)}`
        : '';
    },
    state: () => ({
      messages: messages
        .latest(SHOWN_MESSAGES)
        .map(({ role, content, at }) => ({ role, content, at })),
      partial: answer?.text ?? '',
      running: answer !== undefined,
    }),
    async ask(
      clientId: string,
      question: string,
      projectPath: string | undefined,
      given: readonly AssistantAttachment[] = [],
    ): Promise<Result> {
      const attachments = await Promise.all(checkedAttachments(given).map(asFile));
      const text = question.trim();
      if (!text && attachments.length === 0) return failure('Write what you want to know.');
      if (text.length > MOST_QUESTION_CHARS) {
        return failure('This question is too long. Attach the text as a file instead.');
      }
      const content = text || `(${attachments.length} attached)`;
      try {
        add('user', content, attachments);
      } catch (error) {
        // The disk may be full.
        return failure(messageOf(error));
      }
      for (const client of clients.list()) {
        if (client.clientId !== clientId) {
          events.emitTo(client.clientId, IPC.assistant.chatEvent, { kind: 'history' });
        }
      }
      if (answer) answer.added.push(wordsOf({ role: 'user', content, at: 0, attachments }));
      else void begin(projectPath);
      return { success: true };
    },
    note(role: AssistantMessage['role'], content: string): void {
      if (!content.trim()) return;
      add(role, content.trim());
      tell({ kind: 'history' });
    },
    cancel,
    clear(): void {
      cancel();
      messages.clear();
      tell({ kind: 'history' });
    },
    /** What the user has written or spoken. */
    said: (): readonly string[] =>
      messages
        .latest(SHOWN_MESSAGES)
        .flatMap(({ role, content }) => (role === 'user' ? [content] : [])),
    /** Files that the user has given to the assistant. */
    givenFiles: () =>
      messages
        .latest(SHOWN_MESSAGES)
        .flatMap(({ attachments = [] }) => attachments.flatMap(({ path }) => path ?? [])),
    stop,
  };
}
