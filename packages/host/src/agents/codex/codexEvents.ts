/*
 * Turns the notices of Codex into the events that the other agents tell too, with steps, text,
 * plan and use of tokens. `begin` has to name the conversation of the order before `read` gets its
 * notices, because a notice from another conversation counts as one of a sub-agent. The translator
 * keeps state between the notices: open steps, token totals, and which step started which
 * sub-agent. It therefore serves one turn and needs the notices in the order they came.
 */
import { relative } from 'node:path';
import type { TraceActivityEvent } from '@brenvik/shared-types';
import type { AgentEvent } from '../agentOrder';
import { type Message, recordOf } from '../program/startProgram';
import { createReplyText } from '../replyText';
import { listOf, numberOf, taskStatus } from '../told';
import { clipEdit } from '../traceEdit';

type Step = Omit<TraceActivityEvent, 'phase'>;

/** The program runs "/bin/bash -lc '…'", and also tells the command as the model wrote it. */
export function commandOf({ command, commandActions }: Message): string {
  // Several actions are joined with line breaks. Without any, the command is shown as it was run.
  const plain = listOf(commandActions).map((action) => action.command);
  return plain.length > 0 ? plain.join('\n') : String(command);
}

export function changedPaths(item: Message): string[] {
  return listOf(item.changes).map(({ path }) => String(path));
}

/** The answer of a tool server, without its pictures. */
const textsIn = (content: unknown) =>
  listOf(content)
    .flatMap(({ text }) => (typeof text === 'string' ? [text] : []))
    .join('\n');

/** Translates what Codex tells in one turn. Sub-agents have conversations of their own on the same connection. */
export function createCodexEvents(folder: string) {
  const reply = createReplyText();
  // Holds the ids of items, not of steps, so a change of three files is one entry and closes with
  // one notice.
  const open = new Set<unknown>();
  // The last known sum of each conversation, from which `used` takes the difference.
  const totals = new Map<unknown, Message>();
  /** The steps that started a sub-agent, by its conversation. */
  const delegations = new Map<unknown, string>();
  let conversation: unknown;
  let turn: unknown;
  // Comes from the order's own conversation only, and is repeated in the usage events of
  // sub-agents.
  let promptTokens = 0;

  /** Most items are one step. A change of several files is one for each. */
  function stepsOf(item: Message): Step[] {
    const callId = String(item.id);
    switch (item.type) {
      case 'commandExecution':
        return [{ callId, tool: 'Bash', detail: commandOf(item) }];
      case 'webSearch':
        return [{ callId, tool: 'WebSearch', detail: String(item.query ?? '') }];
      case 'imageView':
        return [{ callId, tool: 'Read', detail: relative(folder, String(item.path)) }];
      case 'mcpToolCall': {
        // `JSON.stringify` gives undefined for missing arguments, hence the `?.` before the cut.
        const detail = JSON.stringify(item.arguments)?.slice(0, 400);
        return [{ callId, tool: `mcp__${item.server}__${item.tool}`, detail }];
      }
      case 'fileChange':
        return listOf(item.changes).map((change, index) => {
          const path = String(change.path);
          const text = String(change.diff ?? '');
          const { type } = recordOf(change.kind);
          // For new and deleted files this is their text.
          const edit =
            type === 'add'
              ? { path, before: '', after: text }
              : type === 'delete'
                ? { path, before: text, after: '' }
                : { path, diff: text };
          // Item "7" with two files gives the steps "7/0" and "7/1". `completed` builds the same
          // ids again, so both notices have to list the files in the same order.
          return {
            callId: `${callId}/${index}`,
            tool: type === 'add' ? 'Write' : 'Edit',
            detail: relative(folder, path),
            edit: clipEdit(edit),
          };
        });
      // Other items, such as messages, are no steps: they are neither opened nor told.
      default:
        return [];
    }
  }

  function started(item: Message, parentCallId: string | undefined): AgentEvent[] {
    if (item.type === 'agentMessage' && !parentCallId) reply.begin();
    if (item.type === 'subAgentActivity' && item.kind === 'started') {
      const callId = String(item.id);
      // Remembered so that later notices of this conversation find their parent step, and its end
      // finds the step to close.
      delegations.set(item.agentThreadId, callId);
      // Only the last part of the path is shown: "root/count" becomes "count".
      const detail = String(item.agentPath).split('/').at(-1);
      const step = { tool: 'Task', callId, detail, agentKind: '' };
      // Returns before `open` is touched, so a sub-agent alone does not count as work. Its
      // commands do, as they arrive as items of their own.
      return [{ kind: 'activity', phase: 'tool-start', ...step }];
    }
    const steps = stepsOf(item);
    if (steps.length > 0) open.add(item.id);
    return steps.map((step) => ({
      kind: 'activity',
      phase: 'tool-start',
      ...step,
      ...(parentCallId && { parentCallId }),
    }));
  }

  function completed(item: Message, isDelegated: boolean): AgentEvent[] {
    const { status, error, aggregatedOutput, result: answer, agentThreadId } = item;
    if (item.type === 'agentMessage' && !isDelegated) reply.complete();
    // What closes the step is a later activity of another kind. The finished 'started' item falls
    // through, and as `stepsOf` knows no step for it, the step stays open.
    if (item.type === 'subAgentActivity' && item.kind !== 'started') {
      const callId = delegations.get(agentThreadId);
      return callId ? [{ kind: 'activity', phase: 'tool-end', callId }] : [];
    }
    open.delete(item.id);
    const isError = status === 'failed' || status === 'declined';
    // The first source that is neither null nor undefined wins: the output, then the message of
    // the error, then the texts of a tool server. An empty output therefore hides the later ones,
    // and the spread below leaves it out.
    const told =
      status === 'declined'
        ? 'Refused.'
        : (aggregatedOutput ?? recordOf(error).message ?? textsIn(recordOf(answer).content));
    const result = typeof told === 'string' ? told : undefined;
    // A change of several files ends all its steps with the same result.
    return stepsOf(item).map(({ callId }) => ({
      kind: 'activity',
      phase: 'tool-end',
      callId,
      ...(result && { result }),
      ...(isError && { isError }),
    }));
  }

  function used(params: Message, isDelegated: boolean): AgentEvent[] {
    const { total, last } = recordOf(params.tokenUsage);
    const before = totals.get(params.threadId) ?? {};
    const now = recordOf(total);
    // Stored before the check of the turn, so that a notice about earlier use still sets the base
    // for the next difference.
    totals.set(params.threadId, now);
    // A conversation that goes on first tells what it used before.
    if (!isDelegated && params.turnId !== turn) return [];
    if (!isDelegated) promptTokens = numberOf(recordOf(last).inputTokens);
    // The program tells sums, the event tells the growth: after 1000 input tokens, a new sum of
    // 1200 gives 200. The first notice of a sub-agent has no base and counts in full.
    const inputTokens = numberOf(now.inputTokens) - numberOf(before.inputTokens);
    const outputTokens = numberOf(now.outputTokens) - numberOf(before.outputTokens);
    // A repeated notice with the same sums gives no event.
    if (inputTokens + outputTokens <= 0) return [];
    return [{ kind: 'usage', promptTokens, inputTokens, outputTokens }];
  }

  return {
    // True from the start of a step until its item is completed, for steps of sub-agents as well.
    isWorking: () => open.size > 0,
    begin(threadId: unknown): void {
      conversation = threadId;
    },
    /** Whether a notice concerns the conversation of the order, and not that of a sub-agent. */
    isOwn: (params: Message) => params.threadId === conversation,
    read(method: unknown, params: Message): AgentEvent[] {
      const isDelegated = params.threadId !== conversation;
      // Undefined when no step is known for the conversation; its steps are then told without a
      // parent.
      const parent = isDelegated ? delegations.get(params.threadId) : undefined;
      const item = recordOf(params.item);
      // Without a delta this is the text "undefined", so only the cases whose method carries one
      // may use it.
      const delta = String(params.delta);
      switch (method) {
        case 'turn/started':
          // A sub-agent has turns of its own, which must not replace the id that `used` compares
          // with.
          if (!isDelegated) turn = recordOf(params.turn).id;
          return [];
        case 'item/agentMessage/delta': {
          // The words of a sub-agent are not part of the reply; only its steps are shown.
          const text = isDelegated ? '' : reply.add(delta);
          return text ? [{ kind: 'text', text }] : [];
        }
        case 'item/reasoning/summaryPartAdded':
          return isDelegated ? [] : [{ kind: 'activity', phase: 'thinking', begin: true }];
        case 'item/reasoning/summaryTextDelta':
          return isDelegated ? [] : [{ kind: 'activity', phase: 'thinking', delta }];
        case 'item/commandExecution/outputDelta':
          // Passed on for sub-agents too. The id of the item is the `callId` of the command's
          // step, so the output finds its place.
          return [{ kind: 'activity', phase: 'tool-output', callId: String(params.itemId), delta }];
        case 'item/started':
          return started(item, parent);
        case 'item/completed':
          return completed(item, isDelegated);
        case 'turn/plan/updated': {
          if (isDelegated) return [];
          const steps = listOf(params.plan).map(({ step, status }) => ({
            title: String(step),
            status: taskStatus(status),
          }));
          return [{ kind: 'tasks', steps }];
        }
        case 'thread/tokenUsage/updated':
          return used(params, isDelegated);
        case 'error':
          // Only an error that is followed by another try breaks off the reply, and only in the
          // order's own conversation. No event is told for it.
          if (params.willRetry && !isDelegated) reply.breakOff();
          return [];
        default:
          return [];
      }
    },
  };
}
