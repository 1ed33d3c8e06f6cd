/*
 * Turns the events of one model turn into two accounts: steps for the log and scrubbed lines for
 * the terminal. Text and thinking pile up in buffers that are flushed when the other kind or a
 * tool begins, so lines come out in the order things happened. A tool call stays in a map from its
 * start to its end, where it yields an edit or a summary of its result. The caller feeds events to
 * read, calls end to flush what is left, and asks answer for the parsed reply.
 */
import {
  type AgentPhase,
  type RunLogLine,
  summarizeToolResult,
  type TraceEdit,
} from '@brenvik/shared-types';
import { scrub } from '@brenvik/shared-types/scrub';
import type { AgentEvent } from '../agents/agentOrder';
import { readAnswer } from './briefs/answer';

const READING = /^(Read|Glob|Grep|List|Search|LS|NotebookRead|WebFetch|WebSearch)$/;
const EDITING = /^(Edit|Write|MultiEdit|NotebookEdit|Change)$/;
const MOST_DETAIL = 300;
const MOST_LINE = 8000;

export interface RunStep {
  readonly phase: AgentPhase;
  readonly detail?: string;
  readonly tool?: string;
}

function stepOf(tool = '', detail?: string): RunStep {
  const phase = READING.test(tool)
    ? 'reading'
    : EDITING.test(tool)
      ? 'editing'
      : tool === 'Bash'
        ? 'running-cmd'
        : 'thinking';
  // The text is scrubbed whole and then cut to 300 characters. Without any text the detail field
  // is left out, not set to an empty string.
  const text = detail && scrub(detail).text.slice(0, MOST_DETAIL);
  return { phase, tool, ...(text && { detail: text }) };
}

function linesOf({ diff, before = '', after = '' }: TraceEdit): string {
  // A ready diff wins even when it is empty, since only undefined leads to the marked lines below.
  if (diff !== undefined) return diff;
  // One final newline is dropped so that it makes no extra marked line. Before "a\nb\n" and after
  // "a\n" give "-a", "-b", "+a"; an empty side gives no lines.
  const marked = (mark: string, text: string) =>
    text
      ? text
          .replace(/\n$/, '')
          .split('\n')
          .map((line) => mark + line)
      : [];
  return [...marked('-', before), ...marked('+', after)].join('\n');
}

/** Retells a turn with a model: its steps for the company's log, its lines for the person's terminal. */
export function createRunTeller(
  step: (step: RunStep) => void,
  addLine: (line: Omit<RunLogLine, 'ts'>) => void,
) {
  const open = new Map<string, { readonly tool?: string; edit?: TraceEdit }>();
  let thought = '';
  let words = '';
  /** Everything that the model wrote, and what it wrote after its last tool. */
  let all = '';
  let last = '';
  let told = '';

  const line = (k: RunLogLine['k'], text: string, more?: Partial<RunLogLine>) =>
    addLine({ k, text: scrub(text.slice(0, MOST_LINE)).text, ...more });
  /** The same file read in many pieces is one step. */
  function tell(next: RunStep): void {
    // Only neighbours are compared: the same step told again after a different one is passed on.
    const text = JSON.stringify(next);
    if (text !== told) step(next);
    told = text;
  }
  function endThought(): void {
    if (thought.trim()) line('think', thought.trim());
    thought = '';
  }
  function endWords(): void {
    const text = words.trim();
    words = '';
    if (!text) return;
    const { answer } = readAnswer(text);
    line('say', answer.actions.length > 0 ? JSON.stringify(answer) : answer.reply || text);
  }

  return {
    read(event: AgentEvent): void {
      if (event.kind === 'text') {
        endThought();
        words += event.text;
        all += event.text;
        last += event.text;
        return;
      }
      if (event.kind !== 'activity') return;
      const { phase, callId = '', tool, detail = '', edit, result = '', isError } = event;
      if (phase === 'thinking') {
        if (event.begin) endThought();
        thought += event.delta ?? '';
        // While a tool is open its own step stays the current one, so thinking beside it adds
        // lines but no step.
        if (open.size === 0) tell({ phase: 'thinking' });
        return;
      }
      if (phase === 'tool-start') {
        endThought();
        endWords();
        // Each tool start empties this, which leaves answer with the text after the last tool.
        last = '';
        open.set(callId, { tool, edit });
        line('tool', detail, { tool });
        tell(stepOf(tool, detail));
        return;
      }
      const call = open.get(callId);
      if (!call) return;
      // An edit that arrives later replaces the one from the start, so the line at the end shows
      // the newest.
      if (edit) call.edit = edit;
      if (phase !== 'tool-end') return;
      open.delete(callId);
      // A failed edit changed nothing worth showing as a diff, so it falls through to its error
      // text.
      if (call.edit && !isError) {
        line('edit', linesOf(call.edit), { path: call.edit.path });
        return;
      }
      const text = summarizeToolResult(call.tool, result, isError)?.trim();
      if (text) line('out', text, isError ? { error: true } : {});
    },
    end(): void {
      endThought();
      endWords();
    },
    /** The answer stands at the end. Some models write it before they tidy up. */
    answer(): ReturnType<typeof readAnswer> {
      // The last stretch counts if it holds actions or is broken; otherwise everything written is
      // read, which finds actions given before a late tool call.
      const read = readAnswer(last);
      return read.answer.actions.length > 0 || read.isBroken ? read : readAnswer(all);
    },
    size: () => all.length,
  };
}
