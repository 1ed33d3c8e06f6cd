/*
 * Estimates how much of a model's context window a chat and its draft take up. measureThread
 * reduces the messages to a few sums and a rate of tokens per character; estimateContextUse
 * combines them with the draft and the window. The split lets a caller keep the thread's sums
 * while only the draft changes. Counts from the provider are preferred, and characters fill in
 * where there are none.
 */
import type { ChatSummary } from '@brenvik/shared-types';
import { contextWindowFor } from '../../app/contextWindowFor';
import type { ChatMessageRecord } from '../chatMessage';

/** How full the window of the model is, in tokens. */
export interface ContextUse {
  /** Undefined when the provider does not tell it. */
  readonly window: number | undefined;
  /** The last measured request, or the whole thread as estimated. */
  readonly observed: number;
  readonly source: 'reported' | 'measured' | 'estimated' | 'none';
  /** What came after that request. */
  readonly since: number;
  readonly draft: number;
  readonly used: number;
  /** From 0 to 1. */
  readonly ratio: number | undefined;
  readonly isApproximate: boolean;
  readonly hasUncountedImages: boolean;
}

/** What the thread says. It changes only with a turn. */
interface ThreadSize {
  readonly reportedTokens: number;
  readonly promptChars: number;
  readonly threadChars: number;
  readonly sinceChars: number;
  readonly tokensPerChar: number;
  readonly hasImages: boolean;
}

const USUAL_TOKENS_PER_CHAR = 0.25;

/**
 * Adds one character between texts, but none before the first. A `from` below 0 would make slice
 * count from the end, so it is raised to 0.
 */
function countChars(messages: readonly ChatMessageRecord[], from: number, start: number): number {
  let chars = start;
  for (const { content } of messages.slice(Math.max(0, from)))
    chars += content.length + (chars > 0 ? 1 : 0);
  return chars;
}

export function measureThread(
  messages: readonly ChatMessageRecord[],
  summary: ChatSummary | undefined,
): ThreadSize {
  // The latest message with any measurement; what follows is counted as new. It is -1 when there
  // is none, and the lookup below then yields no values.
  const baseline = messages.findLastIndex(
    ({ usage, promptChars }) => usage?.inputTokens || promptChars,
  );
  const { usage, promptChars = 0 } = messages[baseline] ?? {};
  // The rate needs both numbers from one message, so it may come from an older one than the
  // baseline.
  const calibration = messages.findLast(
    (message) => message.promptChars && message.usage?.inputTokens,
  );
  // Held between 0.15 and 0.5, so one odd measurement cannot distort every estimate: 900 tokens
  // for 1000 characters give 0.5, not 0.9.
  const ratio =
    calibration?.promptChars && calibration.usage?.inputTokens
      ? Math.min(0.5, Math.max(0.15, calibration.usage.inputTokens / calibration.promptChars))
      : USUAL_TOKENS_PER_CHAR;
  // The first message after the summary. If the covered message is not in the list, -1 + 1 gives 0
  // and all messages count.
  const summaryEnd = summary
    ? messages.findIndex(({ id }) => id === summary.coversUntilMessageId) + 1
    : 0;
  return {
    reportedTokens: usage?.inputTokens ?? 0,
    promptChars,
    threadChars: countChars(messages, summaryEnd, summary?.text.length ?? 0),
    sinceChars: baseline < 0 ? 0 : countChars(messages, baseline, 0),
    tokensPerChar: ratio,
    hasImages: messages
      .slice(Math.max(0, baseline))
      .some(({ attachments = [] }) => attachments.length > 0),
  };
}

interface ContextModel {
  readonly providerId: string;
  readonly modelId: string;
  readonly contextWindow: number | undefined;
}
interface DraftSize {
  readonly chars: number;
  readonly hasImages: boolean;
}

export function estimateContextUse(
  { providerId, modelId, contextWindow }: ContextModel,
  thread: ThreadSize,
  draft: DraftSize,
): ContextUse {
  const window = contextWindowFor(providerId, modelId, contextWindow);
  const tokens = (chars: number) => Math.ceil(Math.max(0, chars) * thread.tokensPerChar);
  // The best source available wins, and a count of 0 falls through to the next.
  const [source, observed] =
    thread.reportedTokens > 0
      ? (['reported', thread.reportedTokens] as const)
      : thread.promptChars > 0
        ? (['measured', tokens(thread.promptChars)] as const)
        : thread.threadChars > 0
          ? (['estimated', tokens(thread.threadChars)] as const)
          : (['none', 0] as const);
  const isMeasured = source === 'reported' || source === 'measured';
  // An estimate already covers the whole thread, so adding the later characters would count them
  // twice.
  const since = isMeasured ? tokens(thread.sinceChars) : 0;
  const draftTokens = tokens(draft.chars);
  const used = observed + since + draftTokens;
  // The ratio stops at 1, while `used` may exceed the window.
  return {
    ...{ window, observed, source, since, draft: draftTokens, used },
    ratio: window === undefined ? undefined : Math.min(1, used / window),
    isApproximate: source !== 'reported' || since + draftTokens > 0,
    hasUncountedImages: thread.hasImages || draft.hasImages,
  };
}

/** "980", "1.5k", "12k", "1.2M". */
export function formatTokenCount(count: number): string {
  if (count < 1000) return String(count);
  if (count < 10_000) return `${trimmed(count / 1000)}k`;
  return count < 1_000_000 ? `${Math.round(count / 1000)}k` : `${trimmed(count / 1_000_000)}M`;
}
const trimmed = (value: number) => value.toFixed(1);
