/*
 * Turns the event log of a run into the lines of a readable history. Each event goes through
 * stepOf, which hands phases on to phaseStep and gives undefined for events that are not worth a
 * line. The loop then drops repeats and adds the key and time. Order is kept as given, so the
 * caller must pass the events already sorted.
 */
import type { AgentPhase, OfficeEvent } from '@brenvik/shared-types';
import { AGENT_PHASE_LABELS } from '../store/labels';

export interface RunStep {
  readonly key: string;
  readonly ts: number;
  /** "Read", "Ran", "Sent you". */
  readonly verb: string;
  readonly text: string;
  readonly tone:
    | 'start'
    | 'failed'
    | 'done'
    | 'fallback'
    | 'message'
    | 'inbox'
    | 'ticket'
    | AgentPhase;
  /** The text is a command. */
  readonly code?: boolean;
}

/** The verbs of steps that somebody takes. The other phases have only their label. */
const STEP_VERBS: Readonly<Partial<Record<AgentPhase, string>>> = {
  reading: 'Read',
  editing: 'Edited',
  'running-cmd': 'Ran',
  asking: 'Asked',
  'handing-off': 'Handed off',
  meeting: 'Meeting',
  'waiting-approval': 'Needs you',
};

/** What an agent did in one run, from its events in the order of the log. */
export function runStepsFromEvents(events: readonly OfficeEvent[]): RunStep[] {
  const steps: RunStep[] = [];
  for (const event of events) {
    const step = stepOf(event);
    // This is the last step kept, not the last event. Two equal reports with a usage event between
    // them still become one line, which keeps the time of the first.
    const last = steps.at(-1);
    // An agent may report the same step again while it goes on.
    if (!step || (step.verb === last?.verb && step.text === last.text)) continue;
    steps.push({ key: `${event.runId}-${event.seq}`, ts: event.ts, ...step });
  }
  return steps;
}

/**
 * What stepOf can tell from an event's content. The key and time are added by the loop, for steps
 * that are kept.
 */
type StepWords = Omit<RunStep, 'key' | 'ts'>;

function stepOf(event: OfficeEvent): StepWords | undefined {
  switch (event.kind) {
    case 'run.started':
      return { verb: 'Started', text: event.reason, tone: 'start' };
    case 'run.phase':
      return phaseStep(event.phase, event.detail);
    case 'run.fallback':
      return {
        verb: 'Switched model',
        text: `${event.reason} → ${event.to.model}`,
        tone: 'fallback',
      };
    case 'run.stalled':
      return {
        verb: 'Stalled',
        text: `${event.reason} — retrying ${event.model.model}`,
        tone: 'failed',
      };
    case 'crew.message':
      return { verb: `To ${event.message.to}`, text: event.message.body, tone: 'message' };
    case 'inbox.added':
      return { verb: 'Sent you', text: event.item.title, tone: 'inbox' };
    case 'ticket.moved': {
      const { ticketId, stage, note } = event;
      // Without a note the text ends at the stage: "t1 → done" instead of "t1 → done — Good."
      const text = `${ticketId} → ${stage}${note ? ` — ${note}` : ''}`;
      return { verb: 'Moved', text, tone: 'ticket' };
    }
    default:
      return undefined;
  }
}

function phaseStep(phase: AgentPhase, detail = ''): StepWords | undefined {
  const label = AGENT_PHASE_LABELS[phase];
  // A detail that merely repeats the phase's label counts as no detail.
  const text = detail === label ? '' : detail;
  // Failed and done come before the check for empty text, because the end of a run must show even
  // when nothing was said about it.
  if (phase === 'failed') return { verb: 'Failed', text: text || 'No reason given', tone: phase };
  if (phase === 'done') return { verb: 'Done', text, tone: phase };
  if (!text) return undefined;
  const verb = STEP_VERBS[phase] ?? label;
  // Spreading false adds nothing, so the code field is absent on the other phases.
  return { verb, text, tone: phase, ...(phase === 'running-cmd' && { code: true }) };
}
