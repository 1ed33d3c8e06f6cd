/*
 * Drives a model through a conversation that grows with every step. Each step asks for an answer,
 * passes its text and thoughts on as events, runs the called tools in turn and appends their
 * results, until an answer calls none. Conversation, system text and tools are shared by the inner
 * functions, which change them when a server turns out to support no tools or no pictures; the
 * next request is then built anew from them. Failures end the run as its return value. Processes
 * that commands left behind are ended at the very end.
 */
import { randomUUID } from 'node:crypto';
import type { HistoryMessage } from '@brenvik/shared-types';
import type { AgentEvent, AgentFailure, AgentOrder, AgentRun } from '../agentOrder';
import { CANCELLED, failed } from '../failures';
import { endProcessesOf, newRun } from '../program/runProcesses';
import { type Picture, picturesOf } from '../prompt';
import { createReplyText } from '../replyText';
import { type Completion, complete, type ToolCall } from './complete';
import { createSuggestionReader, selectedFiles, systemTextWithoutTools } from './suggestions';
import type { ToolOutcome } from './tool';
import { runTool, toolsFor } from './tools';

/**
 * One step is one answer with all its tool calls. The limit ends a model that would go on calling
 * tools forever.
 */
const MOST_STEPS = 150;
/** A connection that breaks off is tried again this often. */
const MOST_TRIES = 3;

/**
 * Without the right to read there is no talk of folder and tools, only what the order brings. That
 * can be empty, and the system message is then left out of the request.
 */
function systemText({ folder, may, instructions, knowledge }: AgentOrder): string {
  if (may.read === false) return [instructions, knowledge].filter(Boolean).join('\n\n');
  const rights = may.edit
    ? 'Change files with Edit and Write. Read a file before you change it.'
    : 'You can read files here, but not change them.';
  const base = `You work as a software developer in the folder ${folder}. Use the tools to look before you answer, and to check what you did. ${rights} Answer briefly, in Markdown.`;
  return [base, instructions, knowledge].filter(Boolean).join('\n\n');
}

const imageOf = ({ mimeType, base64 }: Picture) => ({
  type: 'image_url',
  image_url: { url: `data:${mimeType};base64,${base64}` },
});

/**
 * Stays a plain string without pictures, which servers that know only text also understand.
 */
async function messageOf(message: HistoryMessage): Promise<object> {
  const { role, content } = message;
  const pictures = await picturesOf([message]);
  if (pictures.length === 0) return { role, content };
  return { role, content: [...pictures.map(imageOf), { type: 'text', text: content }] };
}

/** What a tool works on, as the user sees it. */
function detailOf(argumentText: string): string {
  // {"path":"a.ts","from":2} is shown as "a.ts", {"at":"beans"} as the whole JSON, and {} as
  // nothing. Arguments that cannot be parsed are shown as they came, since this must not stop the
  // call.
  try {
    const { command, pattern, path, ...others } = JSON.parse(argumentText);
    const told = command ?? pattern ?? path;
    if (told !== undefined || Object.keys(others).length === 0) return String(told ?? '');
    return argumentText.slice(0, 400);
  } catch {
    return argumentText.slice(0, 400);
  }
}

/** OpenRouter has one form for the models of all makers. */
const thinkingOf = ({ providerId, parameters: { effort } }: AgentOrder) =>
  providerId === 'openrouter' ? { reasoning: { effort } } : { reasoning_effort: effort };

/** Works with a model that has no program of its own: asks it, runs the tools it calls, and asks again. */
export async function* runOwnLoop(order: AgentOrder): AgentRun {
  const { access = {}, modelId, parameters, signal, may } = order;
  const run = newRun();
  const reply = createReplyText();
  // Promise.all keeps the order of the messages, even if some take longer to load their pictures.
  const conversation: object[] = await Promise.all(order.messages.map(messageOf));
  let system = systemText(order);
  let tools = toolsFor(order);
  let toolOrder = order;
  let suggestions: ReturnType<typeof createSuggestionReader> | undefined;
  /** The messages with pictures from tools. */
  const shown = new Set<object>();

  /** The model can still talk about the project, and suggest changes. */
  async function* goOnWithoutTools(): AsyncGenerator<AgentEvent, void, void> {
    // Also keeps this from happening twice, because both places that call it ask for a list that
    // is not empty.
    tools = [];
    if (may.read === false) {
      yield { kind: 'suggested', changes: [] };
      return;
    }
    const known = await selectedFiles(order);
    system = systemTextWithoutTools(order, known);
    // Some models call tools that they were not offered.
    toolOrder = { ...order, tools: [], may: { edit: false, run: 'never', network: false } };
    if (may.edit) suggestions = createSuggestionReader(known);
    yield { kind: 'suggested', changes: [] };
  }

  /** Pictures count by their size on the screen, so with one of them the length says nothing. */
  function promptCharsOf(): { readonly promptChars?: number } {
    // The attachments of the user are looked up in the order, those of the tools in "shown".
    const hasPictures = order.messages.some(({ attachments }) => attachments?.length);
    if (hasPictures || shown.size > 0) return {};
    return { promptChars: system.length + JSON.stringify([conversation, tools]).length };
  }

  /** The interface takes pictures only from the user. */
  function show(pictures: readonly Picture[]): void {
    if (pictures.length === 0) return;
    const text = 'The pictures that the tools made:';
    const message = { role: 'user', content: [{ type: 'text', text }, ...pictures.map(imageOf)] };
    // The same object goes into the set and into the conversation. forgetPictures finds it there
    // by identity, so neither may hold a copy.
    shown.add(message);
    conversation.push(message);
  }
  function forgetPictures(): void {
    const content = 'The tools made pictures, but you cannot see them.';
    for (const message of shown) {
      // Replaced where it stands, so the order of the messages stays as it was.
      conversation[conversation.indexOf(message)] = { role: 'user', content };
    }
    // The empty set also ends the repeating: if the server refuses again without pictures, ask()
    // returns that failure.
    shown.clear();
  }

  // Returns the first answer that is complete, or a failure that another try would not mend. A new
  // try follows when tools or pictures were taken away, or when the connection broke off in the
  // middle of the text. All of these count as tries.
  async function* ask(): AsyncGenerator<AgentEvent, Completion | AgentFailure, void> {
    for (let tries = 1; ; tries += 1) {
      // Built anew for each try, because system, tools and conversation can have changed since the
      // last one.
      const body = {
        model: modelId,
        messages: [...(system ? [{ role: 'system', content: system }] : []), ...conversation],
        ...(tools.length > 0 && { tools }),
        ...(parameters.effort && thinkingOf(order)),
      };
      const answer = complete(access, body, signal);
      let isThinking = false;
      let hasText = false;
      for (;;) {
        // Read by hand and not with for-await, since the completion or failure is the generator's
        // return value.
        const { done, value } = await answer.next();
        if (!done) {
          if (value.kind === 'thought') {
            if (!isThinking) yield { kind: 'activity', phase: 'thinking', begin: true };
            isThinking = true;
            yield { kind: 'activity', phase: 'thinking', delta: value.text };
            continue;
          }
          if (!hasText) reply.begin();
          hasText = true;
          const added = reply.add(value.text);
          // The reader can hold back text that looks like a suggestion. endSuggestions brings out
          // what is left.
          const text = suggestions ? suggestions.add(added) : added;
          if (text) yield { kind: 'text', text };
          continue;
        }
        if (value.success) {
          reply.complete();
          return value;
        }
        // Has to come first: complete() reports a stop as a lost connection, which would otherwise
        // be tried again.
        if (signal.aborted) return CANCELLED;
        if (tools.length > 0 && /not support (tools|function)/i.test(value.error)) {
          yield* goOnWithoutTools();
          break;
        }
        if (shown.size > 0 && !hasText && value.errorKind === 'unknown') {
          // Models that cannot see refuse the whole conversation, each server in words of its own.
          forgetPictures();
          break;
        }
        // Only a connection that broke off after some text is worth another try. Before any text,
        // there is probably no server at all.
        if (value.errorKind !== 'network' || !hasText || tries >= MOST_TRIES) return value;
        // The next answer starts from the beginning. The reply has to know this, or the user would
        // read the same words twice.
        reply.breakOff();
        break;
      }
    }
  }

  // Runs one call and tells its course as events. The outcome is also returned, because the loop
  // needs its text and picture for the conversation.
  async function* use(call: ToolCall): AsyncGenerator<AgentEvent, ToolOutcome, void> {
    const { name } = call;
    // Ids of different answers can be the same.
    const callId = randomUUID();
    const detail = detailOf(call.arguments);
    yield { kind: 'activity', phase: 'tool-start', tool: name, callId, detail };
    const work = runTool(name, call.arguments, toolOrder, run);
    for (;;) {
      const { done, value } = await work.next();
      if (!done) {
        yield { kind: 'activity', phase: 'tool-output', callId, delta: value };
        continue;
      }
      const { text: result, edit, isError } = value;
      if (edit) yield { kind: 'activity', phase: 'tool-update', callId, edit };
      yield { kind: 'activity', phase: 'tool-end', callId, result, ...(isError && { isError }) };
      return value;
    }
  }

  /** What looked like a suggestion until the end is text, if it was none. */
  function* endSuggestions(isWhole: boolean): Generator<AgentEvent, void, void> {
    const { text = '', changes = [] } = suggestions?.end(isWhole) ?? {};
    if (text) yield { kind: 'text', text };
    if (changes.length > 0) yield { kind: 'suggested', changes };
  }

  // The try spans all the work, so the processes are also ended if the caller closes the generator
  // in the middle.
  try {
    if (access.isTextOnly && tools.length > 0) yield* goOnWithoutTools();
    for (let step = 0; step < MOST_STEPS; step += 1) {
      const answer = yield* ask();
      // Comes before the check for failure, so that text which was held back is still shown when
      // the answer failed. Changes from an answer that failed or was cut are marked as not whole.
      yield* endSuggestions(answer.success && !answer.isCut);
      if (!answer.success) return answer;
      const { text, thoughts, calls, promptTokens, outputTokens, costUsd } = answer;
      // Told before the answer is appended, so the length in characters belongs to the same
      // request as the tokens.
      yield {
        ...{ kind: 'usage', promptTokens, inputTokens: promptTokens, outputTokens },
        ...(costUsd > 0 && { costUsd }),
        ...promptCharsOf(),
      };
      // An empty answer counts as success if the model ended it by itself. Empty and cut means
      // that the prompt left no space for it.
      if (calls.length === 0) {
        if (text || !answer.isCut) return { success: true };
        return failed('context-overflow', 'The model had no room left for an answer.');
      }
      const made = calls.map(({ id, name, arguments: given }) => ({
        id,
        type: 'function',
        function: { name, arguments: given },
      }));
      // Has to stand before the results, which refer to its calls by their ids. The thoughts go
      // back in the same message.
      conversation.push({ role: 'assistant', content: text, ...thoughts, tool_calls: made });
      const pictures: Picture[] = [];
      for (const call of calls) {
        // Checked before each call, so that a stop during the first one keeps the others from
        // starting.
        if (signal.aborted) return CANCELLED;
        const { text: content, picture } = yield* use(call);
        conversation.push({ role: 'tool', tool_call_id: call.id, content });
        if (picture) pictures.push(picture);
      }
      // Waits until all results are in, because the interface wants them directly after the
      // message with the calls. A user message between them would break that.
      show(pictures);
    }
    return failed('unknown', `The agent did not finish within ${MOST_STEPS} steps.`);
  } finally {
    // Awaited, so the run does not count as finished while its processes are still being ended.
    await endProcessesOf(run);
  }
}
