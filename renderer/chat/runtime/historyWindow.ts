import type { ChatSummary, CliSession, HistoryMessage } from '@brenvik/shared-types';
import type { ChatMessageRecord } from '../chatMessage';

type Messages = readonly ChatMessageRecord[];

/** Entries of one request. */
const CHAT_HISTORY_LIMIT = 100;
/** Above this share of the model's window, older messages are folded into a summary. */
const SUMMARY_FOLD_RATIO = 0.6;
/** The newest messages are never folded. */
const SUMMARY_KEEP_MIN = 6;
const ATTACHMENT_LIMIT = 8;

const estimateTokens = (text: string) => Math.ceil(text.length * 0.25);
const summaryTokenEstimate = (text: string) => Math.ceil(text.trim().length / 4);

const isSettledAction = ({ role, requestedAction }: ChatMessageRecord) =>
  role === 'assistant' &&
  (requestedAction?.status === 'executed' || requestedAction?.status === 'rejected');
const hasContent = ({ content, attachments, contextPaths }: ChatMessageRecord) =>
  Boolean(content.trim() || attachments?.length || contextPaths?.length);

export interface OpenHistory {
  /** Undefined when the summary of the chat covers nothing of this thread. */
  readonly summary: ChatSummary | undefined;
  /** What the summary does not cover. */
  readonly open: Messages;
}

export function openHistory(thread: Messages, summary: ChatSummary | undefined): OpenHistory {
  const history = thread.filter((message) => hasContent(message) && !isSettledAction(message));
  const covered = history.findIndex(({ id }) => id === summary?.coversUntilMessageId);
  return covered < 0
    ? { summary: undefined, open: history }
    : { summary, open: history.slice(covered + 1) };
}

/** The older messages that no longer fit, and those that stay. Without a known window, all stay. */
export function splitFold(
  { summary, open }: OpenHistory,
  windowTokens: number | undefined,
): { readonly folded: Messages; readonly kept: Messages } {
  const all = { folded: [], kept: open };
  if (!windowTokens || open.length <= SUMMARY_KEEP_MIN) return all;
  const summarised = summary ? summaryTokenEstimate(summary.text) : 0;
  const limit = SUMMARY_FOLD_RATIO * windowTokens;
  const sizes = open.map(({ content }) => estimateTokens(content));
  if (sizes.reduce((sum, size) => sum + size, summarised) <= limit) return all;

  const budget = Math.max(0, limit - summarised);
  let used = 0;
  let first = open.length;
  while (first > 0) {
    used += sizes[first - 1] ?? 0;
    if (used > budget && open.length - first >= SUMMARY_KEEP_MIN) break;
    first -= 1;
  }
  return { folded: open.slice(0, first), kept: open.slice(first) };
}

/** What the model reads to write the summary. */
export function foldTranscript(summary: ChatSummary | undefined, folded: Messages): string {
  const speaker = { user: 'User', assistant: 'Assistant' };
  return [
    ...(summary ? [`Earlier summary:\n${summary.text}`] : []),
    ...folded.map(({ role, content }) => `${speaker[role]}: ${content}`),
  ].join('\n\n');
}

export const summaryAfterFold = (
  text: string,
  before: ChatSummary | undefined,
  folded: Messages,
): ChatSummary => ({
  text,
  coversUntilMessageId: folded.at(-1)?.id ?? '',
  foldedCount: (before?.foldedCount ?? 0) + folded.length,
  createdAt: Date.now(),
});

/** Trimmed, without empty paths and repeats. */
export const cleanPaths = (paths: readonly string[] = []): readonly string[] => [
  ...new Set(paths.map((path) => path.trim()).filter(Boolean)),
];

export function withContextPaths(text: string, paths: readonly string[] = []): string {
  const referred = cleanPaths(paths);
  if (referred.length === 0) return text;
  const block = [
    'Selected files from the active worktree (read these before responding):',
    ...referred.map((path) => `- @${path}`),
  ].join('\n');
  return text ? `${text}\n\n${block}` : block;
}

/** The messages of a request, with the summary before them and a note when some had to be left out. */
export function requestMessages({ summary, open }: OpenHistory): readonly HistoryMessage[] {
  const limit = summary ? CHAT_HISTORY_LIMIT - 1 : CHAT_HISTORY_LIMIT;
  // The note takes one entry, too.
  const sent = open.length > limit ? open.slice(1 - limit) : open;
  const leftOut = open.length - sent.length;

  let attachmentsLeft = ATTACHMENT_LIMIT;
  const entries = sent
    .toReversed()
    .map(({ role, content, contextPaths, attachments = [] }): HistoryMessage => {
      const taken = attachments.slice(0, attachmentsLeft);
      attachmentsLeft -= taken.length;
      const text = withContextPaths(content, contextPaths);
      return { role, content: text, ...(taken.length > 0 && { attachments: taken }) };
    })
    .toReversed();

  const note =
    leftOut === 1
      ? '(1 earlier message was left out of this request to fit the history limit.)'
      : `(${leftOut} earlier messages were left out of this request to fit the history limit.)`;
  const before = [
    ...(summary ? [`Summary of this conversation so far:\n\n${summary.text}`] : []),
    ...(leftOut > 0 ? [note] : []),
  ];
  return [...before.map((content) => ({ role: 'user' as const, content })), ...entries];
}

/**
 * The id of the provider's own conversation, when nothing has happened since that it does not know.
 * @param thread The thread before the new turn.
 */
export function reusableCliSession(
  session: CliSession | undefined,
  turn: { readonly providerId: string; readonly modelId: string; readonly cwd: string },
  thread: Messages,
): string | undefined {
  if (
    session?.providerId !== turn.providerId ||
    session.modelId !== turn.modelId ||
    session.worktreePath !== turn.cwd
  )
    return undefined;
  const last = thread.findLast(({ role }) => role === 'assistant');
  return last?.requestId === session.afterRequestId && !last.error ? session.id : undefined;
}
