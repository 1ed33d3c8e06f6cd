import type { AgentEvent } from './agentOrder';

const SECRET = '<secret>';

/** The next piece of a text that comes in pieces. */
function pieceOf(event: AgentEvent): string | undefined {
  if (event.kind === 'text') return event.text;
  return event.kind === 'activity' ? event.delta : undefined;
}
function withPiece(event: AgentEvent, piece: string): AgentEvent {
  if (event.kind === 'activity') return { ...event, delta: piece };
  return { kind: 'text', text: piece };
}
function nameOf(event: AgentEvent): string {
  return event.kind === 'activity' ? `${event.phase} ${event.callId}` : event.kind;
}

/** Hides the key wherever it stands in a value. */
export function withoutKey<T>(value: T, apiKey: string | undefined): T {
  if (!apiKey) return value;
  const text = JSON.stringify(value);
  return text.includes(apiKey) ? JSON.parse(text.replaceAll(apiKey, SECRET)) : value;
}

/**
 * A command can print the key, and a model can repeat it. Where a piece ends with what could be the beginning of the key,
 * that end waits for the next piece.
 */
export function hideKey(apiKey: string | undefined) {
  let held: AgentEvent | undefined;

  function* flush(): Generator<AgentEvent> {
    if (held) yield held;
    held = undefined;
  }
  function* pass(event: AgentEvent): Generator<AgentEvent> {
    const piece = pieceOf(event);
    if (!held || piece === undefined || nameOf(held) !== nameOf(event)) yield* flush();
    if (!apiKey || !piece) {
      yield withoutKey(event, apiKey);
      return;
    }
    const text = ((held && pieceOf(held)) ?? '').concat(piece).replaceAll(apiKey, SECRET);
    let end = Math.min(text.length, apiKey.length - 1);
    while (end > 0 && !apiKey.startsWith(text.slice(-end))) end -= 1;
    const shown = text.slice(0, text.length - end);
    held = end > 0 ? withPiece(event, text.slice(-end)) : undefined;
    if (shown) yield withPiece(event, shown);
  }
  return { pass, flush };
}
