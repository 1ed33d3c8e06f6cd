/*
 * Sends one request to a chat server and reads the streamed answer line by line. Pieces of text
 * and thought are yielded as they come, while tool calls, usage and the reason for the end are
 * gathered and handed over in the generator's return value. Failures come back as an AgentFailure
 * too, whether they arrive as an HTTP status, as an error inside the stream or as a broken
 * connection. The caller therefore has to read the return value, which a plain for-await loop
 * would drop.
 */
import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import type { AgentFailure, ProviderAccess } from '../agentOrder';
import { failed } from '../failures';
import { linesOf } from '../program/linesOf';
import { type Message, recordOf } from '../program/startProgram';
import { numberOf } from '../told';
import { createThoughts } from './thoughts';

export interface ToolCall {
  readonly id: string;
  readonly name: string;
  /**
   * JSON text as the model wrote it. It is joined from pieces and not parsed here, so it can be
   * malformed.
   */
  readonly arguments: string;
}
export interface Completion {
  readonly success: true;
  readonly text: string;
  /** Fields that belong to the model's message when it is sent back. */
  readonly thoughts: Message;
  readonly calls: readonly ToolCall[];
  readonly promptTokens: number;
  readonly outputTokens: number;
  /** OpenRouter tells it. */
  readonly costUsd: number;
  /** The answer reached the limit of the model's length. */
  readonly isCut: boolean;
}
interface CompletionPiece {
  readonly kind: 'text' | 'thought';
  readonly text: string;
}
/** A local server may first have to load the model. */
const SILENCE_MS = 10 * 60_000;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/**
 * The order of the checks matters. A context that is too long is recognised by its words whatever
 * the status, so a 400 with "exceeds the context window" becomes context-overflow.
 */
function failureOf(status: number, told: unknown): AgentFailure {
  const error = recordOf(told);
  const message = textOf(error.message) || textOf(told) || `The server answered with ${status}.`;
  const code = `${error.code} ${error.type}`;
  if (status === 401 || status === 403) return failed('auth-expired', message);
  if (
    /context.?(length|window|size)|too long|exceeds? the (available )?context/i.test(code + message)
  ) {
    return failed('context-overflow', message);
  }
  if (status === 404 || /model_not_found/.test(code)) return failed('model-not-found', message);
  // Has to stand before the check for 429: a used-up quota can come with that status, but waiting
  // does not help as it does with a rate limit.
  if (/insufficient_quota/.test(code)) return failed('unknown', message);
  if (status === 429 || status === 529 || status === 503) return failed('rate-limit', message);
  return failed('unknown', message);
}

async function errorOf(response: Response): Promise<AgentFailure> {
  const text = await response.text().catch(() => '');
  try {
    const body = recordOf(JSON.parse(text));
    // The details stand under "error" with some servers and directly in "message" with others.
    return failureOf(response.status, body.error ?? body.message);
  } catch {
    // A body that is not JSON, such as a proxy's HTML page, is told as it is, up to 400
    // characters. An empty one leads to the sentence with the status.
    return failureOf(response.status, text.slice(0, 400));
  }
}

/** Asks a server that speaks OpenAI's chat interface for the next message. */
export async function* complete(
  { url = '', apiKey }: ProviderAccess,
  body: object,
  signal: AbortSignal,
): AsyncGenerator<CompletionPiece, Completion | AgentFailure, void> {
  // Separate from the caller's signal, so that the catch below can tell a silent server from a
  // stop by the caller.
  const silence = new AbortController();
  const patience = setTimeout(() => silence.abort(), SILENCE_MS);
  /** By the positions that the server gives them, which can be any numbers. */
  const calls = new Map<number, { id: string; name: string; arguments: string }>();
  const thoughts = createThoughts();
  let text = '';
  let usage: Message = {};
  let finish: unknown;
  try {
    const response = await fetch(`${url.replace(/\/+$/, '')}/chat/completions`, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        ...(apiKey && { authorization: `Bearer ${apiKey}` }),
      },
      body: JSON.stringify({ ...body, stream: true, stream_options: { include_usage: true } }),
      signal: AbortSignal.any([signal, silence.signal]),
    });
    // Errors before the stream have a body of their own, which errorOf reads as a whole.
    if (!response.ok || !response.body) return errorOf(response);
    for await (const line of linesOf(Readable.fromWeb(response.body as ReadableStream))) {
      patience.refresh();
      // Lines with a colon at their start only keep the connection alive.
      const data = /^data: ?(.*)/.exec(line)?.[1]?.trim();
      if (!data) continue;
      if (data === '[DONE]') break;
      const chunk = recordOf(JSON.parse(data));
      // The status was already 200 when the stream began, so the code inside the error takes its
      // place.
      if (chunk.error) return failureOf(numberOf(recordOf(chunk.error).code), chunk.error);
      if (chunk.usage) usage = recordOf(chunk.usage);
      // The chunk with the usage can have an empty list of choices. Everything below then works on
      // an empty record and adds nothing.
      const choice = recordOf(Array.isArray(chunk.choices) ? chunk.choices[0] : undefined);
      // Chunks on the way carry null here, which must not replace a reason that was already given.
      finish = choice.finish_reason ?? finish;
      const delta = recordOf(choice.delta);
      const thought = thoughts.add(delta);
      if (thought) yield { kind: 'thought', text: thought };
      const piece = textOf(delta.content);
      text += piece;
      if (piece) yield { kind: 'text', text: piece };
      for (const [position, part] of (Array.isArray(delta.tool_calls) ? delta.tool_calls : [])
        .map(recordOf)
        .entries()) {
        const index = typeof part.index === 'number' ? part.index : calls.size + position;
        const call = calls.get(index) ?? { id: '', name: '', arguments: '' };
        calls.set(index, call);
        const made = recordOf(part.function);
        // Id and name are kept from the first piece that has them, while the arguments grow:
        // '{"path":' and then '"a.ts"}' make one JSON text.
        call.id ||= textOf(part.id);
        call.name ||= textOf(made.name);
        // Some servers send the arguments as an object.
        const given = made.arguments;
        call.arguments += typeof given === 'object' ? JSON.stringify(given) : textOf(given);
      }
    }
    // A stream can close without an error although the answer is not complete. Only a finish
    // reason proves that the model came to its end.
    if (finish === undefined) return failed('network', 'The connection to the model was lost.');
    return {
      success: true,
      text,
      thoughts: thoughts.fields(),
      // Some servers send no ids, but want them back.
      calls: [...calls.values()].map((call, index) => ({
        ...call,
        id: call.id || `call_${index}`,
      })),
      promptTokens: numberOf(usage.prompt_tokens),
      outputTokens: numberOf(usage.completion_tokens),
      costUsd: numberOf(usage.cost),
      isCut: finish === 'length',
    };
  } catch {
    // A stop by the caller also lands in this catch and is reported as a network failure, so the
    // caller has to look at its own signal first.
    if (silence.signal.aborted) return failed('timeout', 'The model no longer answered.');
    const isUnderWay = text !== '' || calls.size > 0;
    return failed(
      'network',
      isUnderWay ? 'The connection to the model was lost.' : `No server answers at ${url}.`,
    );
  } finally {
    // Runs on every way out, also when the caller closes the generator early. The timer would
    // otherwise hold the process for up to ten minutes.
    clearTimeout(patience);
  }
}
