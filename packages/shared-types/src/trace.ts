/** A file change by one of the agent's tools. */
export interface TraceEdit {
  readonly path: string;
  /** Either a unified diff, or the text before and after. */
  readonly diff?: string;
  readonly before?: string;
  readonly after?: string;
  readonly truncated?: boolean;
}

/** One step of what an agent did in its turn. */
export interface TraceActivityStep {
  readonly id: string;
  /** For a thought, this is "Thinking". */
  readonly tool: string;
  /** The text of a thought, or what the tool works on. */
  readonly detail?: string;
  readonly done: boolean;
  readonly callId?: string;
  /** The call id of the step that delegated this work. */
  readonly parentCallId?: string;
  readonly agentKind?: string;
  readonly edit?: TraceEdit;
  /** The output of the tool, or its number of lines. */
  readonly result?: string;
  readonly isError?: true;
}

export interface TraceActivityEvent {
  readonly phase: 'thinking' | 'tool-start' | 'tool-update' | 'tool-output' | 'tool-end';
  /** True when a new thought begins. */
  readonly begin?: boolean;
  /** The next part of a thought or of a tool's output. */
  readonly delta?: string;
  readonly detail?: string;
  readonly tool?: string;
  readonly callId?: string;
  readonly parentCallId?: string;
  readonly agentKind?: string;
  readonly edit?: TraceEdit;
  readonly result?: string;
  readonly isError?: boolean;
}

const THINKING = 'Thinking';
/** The output of these tools is shown. */
const RESULT_TOOLS: ReadonlySet<string | undefined> = new Set([
  ...['Bash', 'BashOutput', 'WebSearch', 'WebFetch', 'Task', 'Change'],
]);
/** For these tools the file change is shown, and not their output. */
const WRITING_TOOLS: ReadonlySet<string | undefined> = new Set([
  ...['Edit', 'Write', 'MultiEdit', 'NotebookEdit', 'Change'],
]);
/** The limits apply to streamed text. The final output of a tool is kept as a whole. */
export const MAX_TRACE_RESULT_CHARS = 1600;
export const MAX_TRACE_THOUGHT_CHARS = 600;

/** Whether the output of a tool is kept, and not only its number of lines. */
export function keepToolResult(tool?: string, isError?: boolean): boolean {
  if (isError) return true;
  return Boolean(tool?.toLowerCase().startsWith('mcp')) || RESULT_TOOLS.has(tool);
}

export function summarizeToolResult(
  tool?: string,
  result?: string,
  isError?: boolean,
): string | undefined {
  if (!result) return undefined;
  if (keepToolResult(tool, isError)) return result;
  if (WRITING_TOOLS.has(tool)) return undefined;
  const count = result.split('\n').filter((line) => line.trim()).length;
  return `${count} line${count === 1 ? '' : 's'}`;
}

/** Adds a piece to a text and keeps the end of the result. "…" replaces what does not fit. */
export function appendClipped(text: string | undefined, piece: string, maxChars: number): string {
  const grown = (text ?? '') + piece;
  return grown.length > maxChars ? `…${grown.slice(grown.length - maxChars + 1)}` : grown;
}

type Steps = readonly TraceActivityStep[];

export interface TraceActivityFold {
  /** The same list when the event changed nothing. */
  readonly steps: Steps;
  readonly appended?: TraceActivityStep;
}

/** Applies one streamed event of an agent's turn to the steps of its trace. */
export function reduceTraceActivity(
  steps: Steps,
  event: TraceActivityEvent,
  makeId: () => string,
  { keepEdit = false }: { readonly keepEdit?: boolean } = {},
): TraceActivityFold {
  const append = (step: Omit<TraceActivityStep, 'id'>): TraceActivityFold => {
    const appended = { id: makeId(), ...step };
    return { steps: [...steps, appended], appended };
  };
  const replace = (old: TraceActivityStep, changes: Partial<TraceActivityStep>) => ({
    steps: steps.with(steps.lastIndexOf(old), { ...old, ...changes }),
  });
  const update = (step: TraceActivityStep) =>
    replace(step, {
      detail: event.detail ?? step.detail,
      agentKind: event.agentKind || step.agentKind,
      ...(keepEdit && event.edit && { edit: event.edit }),
    });

  switch (event.phase) {
    case 'thinking': {
      const { begin, delta, detail } = event;
      const last = steps.at(-1);
      const thought = last?.tool === THINKING ? last : undefined;
      if (begin) return append({ tool: THINKING, detail: '', done: true });
      if (delta && thought) {
        const grown = appendClipped(thought.detail, delta, MAX_TRACE_THOUGHT_CHARS);
        return { steps: steps.with(-1, { ...thought, detail: grown }) };
      }
      const text = delta || detail;
      if (!text || thought?.detail === text) return { steps };
      return append({ tool: THINKING, detail: text, done: true });
    }
    case 'tool-start': {
      const { tool, detail, callId, parentCallId, agentKind, edit } = event;
      if (!tool) return { steps };
      const known = callId ? steps.find((step) => step.callId === callId) : undefined;
      if (known) return update(known);
      const call = { tool, detail, callId, parentCallId, agentKind, done: false };
      return append(keepEdit && edit ? { ...call, edit } : call);
    }
    case 'tool-update': {
      const open = openStep(steps, event.callId);
      return open ? update(open) : { steps };
    }
    case 'tool-output': {
      const open = openStep(steps, event.callId);
      if (!event.delta || !open || !keepToolResult(open.tool)) return { steps };
      const result = appendClipped(open.result, event.delta, MAX_TRACE_RESULT_CHARS);
      return replace(open, { result });
    }
    case 'tool-end': {
      const open = openStep(steps, event.callId);
      if (!open) return { steps };
      const streamed = keepToolResult(open.tool, event.isError) ? open.result : undefined;
      const result = summarizeToolResult(open.tool, event.result, event.isError) ?? streamed;
      return replace(open, { done: true, result, isError: event.isError ? true : undefined });
    }
    default: // A newer host may send other phases.
      return { steps };
  }
}

/** The running step to which an event belongs. Without a known call id, the step that started first. */
function openStep(steps: Steps, callId: string | undefined): TraceActivityStep | undefined {
  const named = callId && steps.findLast((step) => step.callId === callId && !step.done);
  return named || steps.find((step) => !step.done);
}
