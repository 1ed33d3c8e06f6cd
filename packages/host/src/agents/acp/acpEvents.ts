import { isDeepStrictEqual } from 'node:util';
import type { TraceEdit } from '@brenvik/shared-types';
import type { AgentEvent } from '../agentOrder';
import { type Message, recordOf } from '../program/startProgram';
import { createReplyText } from '../replyText';
import { listOf, numberOf, taskStatus } from '../told';
import {
  type AcpCall,
  contentText,
  detailOf,
  editOf,
  mergeCall,
  resultOf,
  textOf,
  toolOf,
} from './acpCall';

/** How much of a command's output is kept for its end. */
const MOST_CHARS = 40_000;

interface OpenCall {
  readonly call: AcpCall;
  readonly isShown: boolean;
  readonly detail: string;
  readonly edit: TraceEdit | undefined;
  readonly output: string;
}

/** Translates what a program of the Agent Client Protocol tells in one turn. */
export function createAcpEvents(
  folder: string,
  { repliesWithErrors }: { repliesWithErrors?: true },
) {
  const reply = createReplyText();
  const calls = new Map<string, OpenCall>();
  const ended = new Set<string>();
  /** The calls by the terminals that they use. */
  const terminals = new Map<unknown, string>();
  /** What commands wrote before the program told for which call they run. */
  const early = new Map<unknown, string>();
  let last: 'text' | 'thought' | 'tool' | undefined;
  let message: unknown;
  let promptTokens = 0;
  let hasTokens = false;
  /** A reply that looks like an error. When something follows, it was none. */
  let suspect = '';

  function say(text: string): AgentEvent[] {
    const shown = reply.add(text);
    return shown ? [{ kind: 'text', text: shown }] : [];
  }
  function release(): AgentEvent[] {
    const text = suspect;
    suspect = '';
    return text ? say(text) : [];
  }

  function spoke({ content, messageId, _meta }: Message): AgentEvent[] {
    const text = textOf(recordOf(content).text);
    if (!text) return used(recordOf(recordOf(_meta).usage));
    const before = release();
    const isNew = last !== 'text' || (messageId !== undefined && messageId !== message);
    last = 'text';
    message = messageId;
    if (isNew) reply.begin();
    if (repliesWithErrors && isNew && text.startsWith('Error: ')) {
      suspect = text;
      return before;
    }
    return [...before, ...say(text)];
  }

  function thought({ content }: Message): AgentEvent[] {
    // Gemini puts an empty heading before each piece.
    const text = textOf(recordOf(content).text)?.replace(/^\*{4}\n/, '');
    if (!text) return [];
    const isNew = last !== 'thought';
    last = 'thought';
    return [
      ...release(),
      ...(isNew ? [{ kind: 'activity', phase: 'thinking', begin: true } as const] : []),
      { kind: 'activity', phase: 'thinking', delta: text },
    ];
  }

  /** `used` is what the program counts for one request or for all of the turn. */
  function used({ inputTokens, outputTokens }: Message): AgentEvent[] {
    const [input, output] = [numberOf(inputTokens), numberOf(outputTokens)];
    if (input + output === 0) return [];
    if (!hasTokens) promptTokens = input;
    return [{ kind: 'usage', promptTokens, inputTokens: input, outputTokens: output }];
  }

  function filled(tokens: unknown): AgentEvent[] {
    if (typeof tokens !== 'number' || tokens === promptTokens) return [];
    promptTokens = tokens;
    hasTokens = true;
    return [{ kind: 'usage', promptTokens, inputTokens: 0, outputTokens: 0 }];
  }

  function written(terminalId: unknown, delta: string): AgentEvent[] {
    const callId = terminals.get(terminalId);
    const known = callId && calls.get(callId);
    if (known) {
      calls.set(callId, { ...known, output: (known.output + delta).slice(-MOST_CHARS) });
      return [{ kind: 'activity', phase: 'tool-output', callId, delta }];
    }
    early.set(terminalId, ((early.get(terminalId) ?? '') + delta).slice(-MOST_CHARS));
    return [];
  }

  function called(update: Message): AgentEvent[] {
    const callId = String(update.toolCallId);
    if (ended.has(callId)) return [];
    const known = calls.get(callId);
    const call = mergeCall(known?.call, update);
    const isOver = call.status === 'completed' || call.status === 'failed';
    // Grok tells in a second message what kind of call it is.
    const isShown = !call.isTask && (call.kind !== undefined || isOver);
    const events = release();
    if (!known) last = 'tool';
    const detail = detailOf(folder, call);
    // The end of a call can leave out what was told before.
    const edit = editOf(call) ?? known?.edit;
    const step = { callId, detail, ...(edit && { edit }) } as const;
    if (isShown && !known?.isShown) {
      events.push({ kind: 'activity', phase: 'tool-start', tool: toolOf(call), ...step });
    } else if (isShown && !isDeepStrictEqual([detail, edit], [known?.detail, known?.edit])) {
      events.push({ kind: 'activity', phase: 'tool-update', ...step });
    }

    // An update with a title describes the call. Before its arguments are known, the text is the beginning of these.
    const isOutput = isShown && !isOver && known?.call.rawInput && !update.title && update.content;
    const text = isOutput ? contentText(update.content) : '';
    const output = known?.output ?? '';
    if (text.length > output.length && text.startsWith(output)) {
      const delta = text.slice(output.length);
      events.push({ kind: 'activity', phase: 'tool-output', callId, delta });
    }
    calls.set(callId, { call, isShown, detail, edit, output: text || output });
    for (const { terminalId } of listOf(update.content)) {
      if (terminalId === undefined || terminals.has(terminalId)) continue;
      terminals.set(terminalId, callId);
      const before = early.get(terminalId);
      if (before) events.push(...written(terminalId, before));
      early.delete(terminalId);
    }
    if (!isOver) return events;
    const result = resultOf(call) || calls.get(callId)?.output;
    calls.delete(callId);
    ended.add(callId);
    const isError = call.status === 'failed';
    if (isShown) {
      events.push({
        ...{ kind: 'activity', phase: 'tool-end', callId },
        ...(result && { result }),
        ...(isError && { isError }),
      });
    }
    return events;
  }

  return {
    isWorking: () => calls.size > 0,
    hasAnswered: () => last === 'text' || ended.size > 0,
    /** The error that came as the last text of the turn. */
    error: () => suspect,
    callOf: (callId: unknown): AcpCall => calls.get(String(callId))?.call ?? {},
    /** The output of a command that runs here. */
    written,
    say(text: string): AgentEvent[] {
      last = 'text';
      reply.begin();
      return say(text);
    },
    called,
    /** What the whole turn has used, as its answer tells. */
    finished({ usage, _meta }: Message): AgentEvent[] {
      const details = recordOf(_meta);
      return [...filled(details.totalTokens), ...used(recordOf(usage ?? details.usage))];
    },
    read(update: Message): AgentEvent[] {
      switch (update.sessionUpdate) {
        case 'agent_message_chunk':
          return spoke(update);
        case 'agent_thought_chunk':
          return thought(update);
        case 'tool_call':
        case 'tool_call_update':
          return called(update);
        case 'plan': {
          const steps = listOf(update.entries).map(({ content, status }) => ({
            title: String(content),
            status: taskStatus(status),
          }));
          return steps.length > 0 ? [{ kind: 'tasks', steps }] : [];
        }
        case 'usage_update':
          return filled(update.used);
        default:
          return [];
      }
    },
  };
}
export type AcpEvents = ReturnType<typeof createAcpEvents>;
