/*
 * Turns the messages that Claude Code prints into agent events, one message at a time through
 * `read`. The main agent's text, thinking and token counts come from its stream events, while tool
 * calls come from the complete assistant messages and their results from user messages. A call is
 * remembered by its id until its result arrives, because the result does not name the tool. The
 * state lasts between messages, so they must be read in the order they were printed, with one
 * translator for each turn.
 */
import type { AgentEvent } from '../agentOrder';
import { type Message, recordOf } from '../program/startProgram';
import { createReplyText } from '../replyText';
import { listOf, numberOf } from '../told';
import { createClaudeTasks } from './claudeTasks';
import { detailOf, madeEdit, plannedEdit, TASK_TOOLS, toolName } from './claudeTools';

interface ToolCall {
  /**
   * The name after `toolName`, which is the form that `TASK_TOOLS` is compared with.
   */
  readonly tool: string;
  readonly input: Message;
}

/**
 * Cached tokens are counted apart from `input_tokens` but fill the window as well: 10 new, 2000
 * read from the cache and 300 written to it make 2310.
 */
function promptSize(usage: Message): number {
  const { input_tokens, cache_read_input_tokens, cache_creation_input_tokens } = usage;
  return (
    numberOf(input_tokens) +
    numberOf(cache_read_input_tokens) +
    numberOf(cache_creation_input_tokens)
  );
}

/** Pictures among the results are left out. */
function resultText(content: unknown): string {
  if (typeof content === 'string') return content;
  return listOf(content)
    .flatMap(({ text }) => (typeof text === 'string' ? [text] : []))
    .join('\n');
}

/** Translates what Claude Code prints in one turn. */
export function createClaudeEvents(folder: string) {
  const reply = createReplyText();
  const tasks = createClaudeTasks();
  // Filled by `started` and emptied by `ended`, so what is left in it is still running.
  const calls = new Map<string, ToolCall>();
  /** The messages of sub-agents, each of which is printed in several parts. */
  const counted = new Set<unknown>();
  let session: unknown;
  // The size of the main agent's last prompt. Usage of sub-agents and the cost are told with this
  // value, so their own prompts do not change how full the window looks.
  let promptTokens = 0;

  // Nothing is told when both counts are zero.
  const usage = (inputTokens: number, outputTokens: number): AgentEvent[] =>
    inputTokens + outputTokens > 0
      ? [{ kind: 'usage', promptTokens, inputTokens, outputTokens }]
      : [];

  function streamed(message: Message): AgentEvent[] {
    const event = recordOf(message.event);
    const delta = recordOf(event.delta);
    switch (event.type) {
      case 'message_start':
        // Has to be set before `usage` is called, which reads it. A prompt of 2310 tokens is then
        // told both as the window's filling and as input.
        promptTokens = promptSize(recordOf(recordOf(event.message).usage));
        return usage(promptTokens, 0);
      case 'message_delta':
        return usage(0, numberOf(recordOf(event.usage).output_tokens));
      case 'message_stop':
        if (message.abandoned_blocks) reply.breakOff();
        else reply.complete();
        return [];
      case 'content_block_start': {
        const { type } = recordOf(event.content_block);
        // Text that begins gives no event yet. Only the reply is told of it, and the deltas bring
        // the text.
        if (type === 'text') reply.begin();
        return type === 'thinking' ? [{ kind: 'activity', phase: 'thinking', begin: true }] : [];
      }
      case 'content_block_delta': {
        if (delta.type === 'thinking_delta') {
          return [{ kind: 'activity', phase: 'thinking', delta: String(delta.thinking) }];
        }
        // `add` may give back an empty text, and then no event is sent.
        const text = delta.type === 'text_delta' ? reply.add(String(delta.text)) : '';
        return text ? [{ kind: 'text', text }] : [];
      }
      default:
        return [];
    }
  }

  function started(block: Message, parent: unknown): AgentEvent[] {
    const { id: callId, name, input: given } = block;
    if (block.type !== 'tool_use' || typeof callId !== 'string') return [];
    const tool = toolName(String(name));
    const input = recordOf(given);
    // Remembered before the check for task tools, because `ended` needs their input to update the
    // list.
    calls.set(callId, { tool, input });
    // Task tools appear as a list of tasks and not as steps. `ended` leaves out their end in the
    // same way, so no step is closed that was never opened.
    if (TASK_TOOLS.has(tool)) return [];
    const edit = plannedEdit(tool, input);
    return [
      {
        kind: 'activity',
        phase: 'tool-start',
        tool,
        callId,
        detail: detailOf(folder, input),
        ...(typeof parent === 'string' && { parentCallId: parent }),
        ...(tool === 'Task' && { agentKind: String(input.subagent_type ?? '') }),
        ...(edit && { edit }),
      },
    ];
  }

  function ended(block: Message, details: Message): AgentEvent[] {
    const callId = String(block.tool_use_id);
    const call = calls.get(callId);
    // A result without a known call is dropped. Since the call is deleted below, a second result
    // for the same id is dropped as well.
    if (block.type !== 'tool_result' || !call) return [];
    calls.delete(callId);
    const isError = block.is_error === true;
    if (TASK_TOOLS.has(call.tool)) {
      // A failed call changes no task. Without new steps there is no event.
      const steps = isError ? undefined : tasks.update(call.tool, call.input, details);
      return steps ? [{ kind: 'tasks', steps }] : [];
    }
    // The start showed the planned edit. What was really changed replaces it, and is sent before
    // the step ends.
    const edit = isError ? undefined : madeEdit(details);
    const result = resultText(block.content);
    return [
      ...(edit ? [{ kind: 'activity', phase: 'tool-update', callId, edit } as const] : []),
      { kind: 'activity', phase: 'tool-end', callId, result, ...(isError && { isError }) },
    ];
  }

  return {
    /** Whether a command or a sub-agent is at work, which prints nothing for a long time. */
    isWorking: () => calls.size > 0,
    /** The program tells what the whole conversation has cost. */
    cost({ total_cost_usd: total }: Message, before = 0): AgentEvent[] {
      // A continued conversation brings its earlier cost along: a total of 0.75 with 0.50 before
      // gives 0.25 for this turn. The tokens are zero because they have been told already.
      const costUsd = numberOf(total) - before;
      if (costUsd <= 0) return [];
      return [{ kind: 'usage', promptTokens, inputTokens: 0, outputTokens: 0, costUsd }];
    },
    read(message: Message): AgentEvent[] {
      const parent = message.parent_tool_use_id;
      const { content, id, usage: spent, model } = recordOf(message.message);
      switch (message.type) {
        case 'system': {
          const { subtype, session_id } = message;
          // The program can print `init` again for the same session. Only a new id is told.
          if (subtype !== 'init' || session_id === session) return [];
          session = session_id;
          return [{ kind: 'session', id: String(session_id) }];
        }
        case 'stream_event':
          // The stream of a sub-agent would mix its text into the reply. Its tokens are counted
          // from its assistant messages instead.
          return parent ? [] : streamed(message);
        case 'assistant': {
          // Its own error messages look like replies.
          if (model === '<synthetic>') return [];
          // Each part of a message repeats its id and usage, so only the first part counts. The
          // main agent has no parent and is left out, since its stream has told these tokens.
          const isNew = typeof parent === 'string' && !counted.has(id);
          counted.add(id);
          const tokens = recordOf(spent);
          return [
            ...(isNew ? usage(promptSize(tokens), numberOf(tokens.output_tokens)) : []),
            ...listOf(content).flatMap((block) => started(block, parent)),
          ];
        }
        case 'user':
          return listOf(content).flatMap((block) =>
            ended(block, recordOf(message.tool_use_result)),
          );
        default:
          return [];
      }
    },
  };
}
