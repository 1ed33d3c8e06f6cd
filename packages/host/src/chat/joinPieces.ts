import { type ChatTurnEvent, MAX_TRACE_RESULT_CHARS } from '@brenvik/shared-types';

/** Two pictures of a screen. Nobody sees the pieces that come in between one by one. */
const PAUSE_MS = 30;
/** Pages keep this much of a command's output, behind a "…". */
const OUTPUT_CHARS = MAX_TRACE_RESULT_CHARS + 1;

/** One event that says the same as both, or nothing when they belong to different things. */
function joined(first: ChatTurnEvent, second: ChatTurnEvent): ChatTurnEvent | undefined {
  if (first.kind === 'text' && second.kind === 'text') {
    return { kind: 'text', text: first.text + second.text };
  }
  if (first.kind !== 'activity' || second.kind !== 'activity') return undefined;
  if (first.phase !== second.phase || first.callId !== second.callId) return undefined;
  if (!first.delta || !second.delta || second.begin) return undefined;
  const delta = first.delta + second.delta;
  if (first.phase === 'thinking') return { ...first, delta };
  return first.phase === 'tool-output'
    ? { ...first, delta: delta.slice(-OUTPUT_CHARS) }
    : undefined;
}

/**
 * Puts the pieces of a fast stream together, so that neither a flood nor many chats at once keep the pages busy. The
 * first piece after a pause goes on at once.
 */
export function joinPieces(tell: (event: ChatTurnEvent) => void) {
  let waiting: ChatTurnEvent | undefined;
  let timer: NodeJS.Timeout | undefined;
  let toldAt = 0;

  function flush(): void {
    clearTimeout(timer);
    timer = undefined;
    const event = waiting;
    waiting = undefined;
    if (event) tell(event);
    toldAt = performance.now();
  }
  return {
    flush,
    add(piece: ChatTurnEvent): void {
      const isOutput = piece.kind === 'activity' && piece.phase === 'tool-output';
      const event = isOutput ? { ...piece, delta: piece.delta?.slice(-OUTPUT_CHARS) } : piece;
      const both = waiting && joined(waiting, event);
      if (waiting && !both) flush();
      waiting = both ?? event;
      const leftMs = toldAt + PAUSE_MS - performance.now();
      if (leftMs <= 0) flush();
      else timer ??= setTimeout(flush, leftMs);
    },
  };
}
