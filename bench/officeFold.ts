/*
 * Measures the reducer of the office on a generated log of 100,000 events. Folding the whole log
 * is compared with a loop that merely reads it, a live event in the folded office with the same
 * event in a new one, and a jump in the replay with a full fold. The steps build on each other:
 * the fold leaves behind the old office that the second comparison starts from, and its time is
 * the measure for the third.
 */
import {
  applyEvent,
  createReplay,
  deriveOffice,
  initialOfficeState,
  type OfficeEvent,
  type OfficeState,
} from '@brenvik/shared-types/agents';
import type { Measurement } from './measure';

const EVENTS = 100_000;
const model = { provider: 'anthropic', model: 'large' };
const roster = Array.from({ length: 12 }, (_, place) => ({ id: `agent-${place}`, model }));

/** A company's log as the store gives it: tickets that agents take through run after run. */
function companyLog(): OfficeEvent[] {
  const events: object[] = [];
  // One run adds 51 events, so 1961 runs make 100,011, and the last 11 are cut off below.
  for (let run = 0; events.length < EVENTS; run++) {
    const agentId = `agent-${run % roster.length}`;
    const projectId = `/projects/${run % 3}`;
    const ticketId = `ticket-${run}`;
    // `ts` and `seq` are both read before the push, so they equal the event's place in the log: 0,
    // 1, 2 and so on.
    const add = (kind: string, fields: object) =>
      events.push({ kind, ts: events.length, runId: `run-${run}`, seq: events.length, ...fields });

    const ticket = { id: ticketId, key: `T-${run}`, title: `Work ${run}`, projectId };
    add('ticket.created', { ticket });
    add('ticket.moved', { ticketId, stage: 'in-progress', actor: agentId, assignee: agentId });
    add('run.started', { agentId, projectId, reason: ticket.key, model });
    for (let step = 0; step < 40; step++) {
      const phase = step % 2 ? 'editing' : 'reading';
      add('run.phase', { agentId, phase, tool: 'Edit', detail: `file-${step}.ts` });
      if (step % 8 === 0) add('run.usage', { agentId, projectId, tokens: 1200, costUsd: 0.02 });
    }
    const message = { id: `m-${run}`, from: agentId, to: 'user', kind: 'answer', body: 'Done' };
    add('crew.message', { message });
    add('run.phase', { agentId, phase: 'done' });
    add('ticket.moved', { ticketId, stage: 'done', actor: 'user' });
  }
  // The round trip through JSON gives each event objects of its own, as parsed text does; until
  // then many share the same `model`.
  return JSON.parse(JSON.stringify(events.slice(0, EVENTS)));
}

/** The best of several runs: what the work costs when nothing else disturbs it. */
function bestMs(work: () => void): number {
  let best = Number.POSITIVE_INFINITY;
  for (let run = 0; run < 12; run++) {
    const start = performance.now();
    work();
    best = Math.min(best, performance.now() - start);
  }
  return best;
}

function readAll(events: readonly OfficeEvent[]): number {
  let present = 0;
  for (const event of events) {
    for (const field in event) {
      // Touches each field once. The count gives the loop a result that depends on its reads.
      if (event[field as keyof OfficeEvent] !== undefined) present += 1;
    }
  }
  return present;
}

export async function measure(): Promise<Measurement[]> {
  const events = companyLog();
  const readMs = bestMs(() => readAll(events));
  let office = initialOfficeState(roster);
  const foldMs = bestMs(() => {
    // Assigned in each run. The result of the last one is the office with the whole log behind it.
    office = deriveOffice(roster, events, Number.MAX_SAFE_INTEGER);
  });

  // The first 5000 events hold 98 whole runs with 47 `run.` events each, which makes 4606.
  const burst = events.slice(0, 5000).filter((event) => event.kind.startsWith('run.'));
  // Each repetition starts again from the same state, so `applyEvent` must leave that state
  // unchanged.
  const follow = (from: OfficeState) => bestMs(() => burst.reduce(applyEvent, from));
  const youngMs = follow(initialOfficeState(roster));
  const oldMs = follow(applyEvent(office, events[0]!));
  const replayAt = createReplay(roster);
  // Times in the middle of each twentieth of the log, in mixed order: 2500, 37500, 72500, then
  // back to 7500. As 7 and 20 have no common factor, each twentieth comes once.
  const times = Array.from(
    { length: 20 },
    (_, place) => (((place * 7) % 20) + 0.5) * (EVENTS / 20),
  );
  // One `replayAt` serves all repetitions, so whatever it keeps between calls counts in its
  // favour. The division gives the time of a single jump.
  const jumpMs = bestMs(() => times.map((time) => replayAt(events, time))) / times.length;
  // Time per event: 4.6 ms for the 4606 events of the burst reads as 1.0 µs.
  const each = (ms: number) => `${((ms * 1000) / burst.length).toFixed(1)} µs`;
  return [
    {
      name: 'folding 100,000 office events, against a loop that only reads them',
      ratio: foldMs / readMs,
      limit: 10,
      detail: `${foldMs.toFixed(1)} ms against ${readMs.toFixed(1)} ms`,
    },
    {
      name: 'a live event in an office with 100,000 events behind it, against a new office',
      ratio: oldMs / youngMs,
      limit: 3,
      detail: `${each(oldMs)} against ${each(youngMs)}`,
    },
    {
      name: 'a jump in the replay of 100,000 office events, against folding them all',
      ratio: jumpMs / foldMs,
      limit: 0.25,
      detail: `${jumpMs.toFixed(1)} ms against ${foldMs.toFixed(1)} ms`,
    },
  ];
}
