/*
 * Pins down how a run's events become steps. Each case feeds a short list of events through
 * runStepsFromEvents and compares the result as "verb: text" lines, so keys, times and tones are
 * not checked here.
 */
import type { OfficeEvent } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { runStepsFromEvents } from './runSteps';

const phase = (name: string, detail?: string) => ({ kind: 'run.phase', phase: name, detail });
/**
 * The position in the list serves as both time and sequence number. The cast lets a case give just
 * the fields that its step reads.
 */
const stepsOf = (...events: object[]) =>
  runStepsFromEvents(
    events.map((event, seq) => ({ runId: 'r', ts: seq, seq, ...event })) as OfficeEvent[],
  ).map(({ verb, text }) => `${verb}: ${text}`);

// In the last case five events give four lines, because usage makes no step.
test.each([
  ['the same step twice', [phase('reading', 'a'), phase('reading', 'a')], ['Read: a']],
  [
    'a step again after another one',
    [phase('reading', 'a'), phase('editing', 'b'), phase('reading', 'a')],
    ['Read: a', 'Edited: b', 'Read: a'],
  ],
  ['a phase that says only its name', [phase('thinking', 'Thinking'), phase('waking')], []],
  ['a failure without a reason', [phase('failed', '')], ['Failed: No reason given']],
  [
    'what else happens in a run',
    [
      { kind: 'run.started', reason: 'T-1' },
      { kind: 'run.fallback', reason: 'usage limit', to: { model: 'gpt' } },
      { kind: 'inbox.added', item: { title: 'A change' } },
      { kind: 'ticket.moved', ticketId: 't1', stage: 'done', note: 'Good.' },
      { kind: 'run.usage' },
    ],
    [
      'Started: T-1',
      'Switched model: usage limit → gpt',
      'Sent you: A change',
      'Moved: t1 → done — Good.',
    ],
  ],
])('%s', (_case, events, steps) => expect(stepsOf(...events)).toEqual(steps));
