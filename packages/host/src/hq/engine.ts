import { messageOf, type Stop } from '@brenvik/shared-types';
import { NeedsUser, NotNow } from './askAgent';
import type { CompanyLog, News } from './companyLog';
import { type Records, recordAs } from './records';
import { endRuns, newRunId, openRuns } from './runs';

/** What a step found. It is written only if the step is still due. */
export interface Outcome {
  readonly news?: readonly News[];
  readonly records?: Records;
}

/** A piece of work that follows from what is stored. */
export interface Due {
  /** Changes with every move of what it serves, so that an outdated outcome is dropped. */
  readonly id: string;
  /** Only one step with this name runs at a time: a ticket's id, an errand's. */
  readonly subject: string;
  /** Who does it. One person does one thing at a time. A step without anyone never waits for a person. */
  readonly agentId?: string;
  /** Only one step at a time changes the files of a folder that several tickets share. */
  readonly folder?: string;
  /** Small steps come first: what was paused, urgent tickets, then the oldest. */
  readonly rank: number;
  /** It may be killed anywhere and begins again, so its outcome and what it notes are all that counts. */
  readonly act: (work: StepWork) => Promise<Outcome>;
  /** Ends a step that has failed too often, and tells the user why. */
  readonly giveUp: (reason: string) => Outcome;
}

export interface StepWork {
  readonly signal: AbortSignal;
  /** For `askAgent`. A step that goes on after a pause keeps the run that it had. */
  readonly runId: string;
  /** Throws when the step is no longer due. Asked before every run and every record. */
  readonly insist: () => void;
  /** Writes down at once what must not be found again. */
  readonly note: (records: Records) => void;
}

/** What is due now, from nothing but what is stored. */
export type DueSource = (log: CompanyLog) => readonly Due[];

/** How often a step was tried. Kept until it has an outcome. */
export interface Tries {
  readonly step: string;
  readonly failed: number;
  /** Beginnings without any end: the service died with it. */
  readonly begun: number;
  /** Since when its models are not to be had. */
  readonly waitsSince?: number;
}

const SECOND_MS = 1000;
const MINUTE_MS = 60 * SECOND_MS;
const DAY_MS = 24 * 60 * MINUTE_MS;
/** Times between the tries. After the last one, the user is told. */
const RETRY_MS = [SECOND_MS, 10 * SECOND_MS, MINUTE_MS, 10 * MINUTE_MS];
const MOST_DEATHS = 3;
/** Many events come in a burst, and one look after them is enough. Looking takes at most a twentieth of the time. */
const LOOK_MS = 10;
const SHARE = 20;

export interface EngineOptions {
  /** For the test that kills the service on purpose, again and again. */
  readonly mostDeaths?: number;
  readonly retryMs?: readonly number[];
  /** Nothing begins before. */
  readonly after?: Promise<unknown>;
}

/** Begins what is due and ends what is no longer due. It knows nothing of tickets, and keeps nothing that is not stored. */
export function startEngine(
  log: CompanyLog,
  sources: readonly DueSource[],
  { mostDeaths = MOST_DEATHS, retryMs = RETRY_MS, after }: EngineOptions = {},
) {
  /** By subject. */
  const running = new Map<string, { readonly due: Due; readonly stop: AbortController }>();
  /** By step. After a restart, everything is tried at once. */
  const waiting = new Map<string, number>();
  /** The steps among them that wait for a model. */
  const withoutModel = new Set<string>();
  let known: readonly Due[] | undefined;
  let timer: NodeJS.Timeout | undefined;
  let isStopped = false;
  let isReady = false;
  let pauseMs = LOOK_MS;

  function dueNow(): readonly Due[] {
    known ??= sources.flatMap((source) => source(log)).sort((a, b) => a.rank - b.rank);
    return known;
  }
  const isDue = (id: string) => !isStopped && dueNow().some((due) => due.id === id);
  function lookSoon() {
    if (!isStopped && isReady) timer ??= setTimeout(look, pauseMs);
  }

  function look() {
    const began = performance.now();
    timer = undefined;
    known = undefined; // also time makes work due
    const due = dueNow();
    const ids = new Set(due.map(({ id }) => id));
    for (const { due: old, stop } of running.values()) if (!ids.has(old.id)) stop.abort();
    endForgottenRuns(ids);
    /** People and folders. */
    const busy = new Set(
      [...running.values()].flatMap(({ due: old }) => [old.agentId, old.folder]),
    );
    for (const step of due) {
      if (running.has(step.subject) || (waiting.get(step.id) ?? 0) > Date.now()) continue;
      const needs = [step.agentId, step.folder].filter((name) => name !== undefined);
      if (needs.some((name) => busy.has(name))) continue;
      for (const name of needs) busy.add(name);
      void take(step);
    }
    pauseMs = Math.max(LOOK_MS, SHARE * (performance.now() - began));
  }

  /** Nobody goes on with a paused run whose step is gone. Its person would never be free again. */
  function endForgottenRuns(due: ReadonlySet<string>) {
    if (log.record('paused')) return;
    const forgotten = openRuns(log).filter(({ phase, runId = '' }) => {
      const step = runId.slice(0, runId.lastIndexOf('/'));
      return phase === 'paused' && !due.has(step);
    });
    if (forgotten.length > 0) log.write(endRuns(forgotten, 'Interrupted'));
  }

  async function take(due: Due) {
    const { id, subject } = due;
    const stop = new AbortController();
    running.set(subject, { due, stop });
    const tries = triesOf(due);
    try {
      await act(due, tries, stop);
    } catch (error) {
      // The outcome cannot be stored, as on a full disk. So nothing has happened, and the step is still due.
      console.error(`[hq] ${messageOf(error)}`);
      try {
        letGo(due, tries); // it did not die, and there may be room for this little
      } catch {
        // The next try says the same.
      }
      waitUntil(id, Date.now() + Math.min(MINUTE_MS, retryMs.at(-1) ?? 0));
    }
    running.delete(subject);
    lookSoon();
  }

  async function act(due: Due, tries: Tries, stop: AbortController) {
    const { id } = due;
    const isWanted = () => !stop.signal.aborted && isDue(id);
    /** A cancel or a limit may come while the step is busy with git. */
    function insist() {
      if (!isWanted()) throw new Error('This step is no longer due.');
    }
    const [held] = openRuns(log, id);
    try {
      if (tries.begun >= mostDeaths) {
        finish(due, due.giveUp('Brenvik ended unexpectedly each time this was tried'));
      } else {
        keepTries(due, { ...tries, begun: tries.begun + 1 });
        const outcome = await due.act({
          signal: stop.signal,
          runId: held?.runId ?? newRunId(id),
          insist,
          note(records) {
            insist();
            log.write([], records);
          },
        });
        // From this question to the end of the write nothing else runs: an outcome counts once or never.
        if (isWanted()) finish(due, outcome);
        else letGo(due, tries);
      }
    } catch (error) {
      if (isWanted()) fail(due, tries, error);
      else letGo(due, tries);
    }
    if (isStopped) return;
    // What was stopped from outside has its end in the log already, unless nobody knew of the run.
    const left = openRuns(log, id).filter(({ phase }) => phase !== 'paused');
    if (left.length > 0) log.write(endRuns(left, 'Interrupted'));
  }

  function triesOf({ id, subject }: Due): Tries {
    const tries = log.record(`tries:${subject}`);
    return tries?.step === id ? tries : { step: id, failed: 0, begun: 0 };
  }
  function keepTries({ subject }: Due, tries: Tries) {
    const isFirst = tries.begun + tries.failed === 0 && !tries.waitsSince;
    log.write([], recordAs(`tries:${subject}`, isFirst ? undefined : tries));
  }

  /** It was stopped from outside, which is no sign of a fault. */
  function letGo(due: Due, tries: Tries) {
    if (!isStopped) keepTries(due, tries);
  }
  function finish({ id, subject }: Due, { news = [], records = {} }: Outcome) {
    waiting.delete(id);
    const ends = endRuns(openRuns(log, id));
    log.write([...ends, ...news], { ...records, ...recordAs(`tries:${subject}`, undefined) });
  }

  /** No work waits for ever: after some tries the user hears why. */
  function fail(due: Due, tries: Tries, error: unknown) {
    const reason = messageOf(error);
    const now = Date.now();
    const ends = endRuns(openRuns(log, due.id), reason);
    if (ends.length > 0) log.write(ends);
    const waitsSince = tries.waitsSince ?? now;
    if (error instanceof NotNow && now - waitsSince < DAY_MS) {
      waitUntil(due.id, error.until);
      withoutModel.add(due.id);
      keepTries(due, { ...tries, waitsSince });
    } else {
      const isHopeless = error instanceof NotNow || error instanceof NeedsUser;
      const pause = isHopeless ? undefined : retryMs[tries.failed];
      if (pause === undefined) {
        finish(due, due.giveUp(reason));
        return;
      }
      waitUntil(due.id, now + pause);
      keepTries(due, { ...tries, failed: tries.failed + 1 });
      tellStalled(due, reason);
    }
  }
  /** Until the next try, cards and people say why the work stands still. */
  function tellStalled({ agentId = '' }: Due, reason: string) {
    const view = log.office().agents[agentId];
    if (!view?.runId) return;
    const { runId, model } = view;
    log.write([{ kind: 'run.stalled', agentId, runId, reason, model }]);
  }
  function waitUntil(id: string, time: number) {
    waiting.set(id, time);
    const waitMs = Math.max(0, time - Date.now());
    setTimeout(lookSoon, Math.min(waitMs, MINUTE_MS)).unref();
  }

  // Who was at work when the service died is free again. The step itself is still due.
  const dead = openRuns(log).filter(({ phase }) => phase !== 'paused');
  if (dead.length > 0) log.write(endRuns(dead, 'Interrupted'));
  const stopListening = log.onWrite(({ events, records }) => {
    // The steps of a run change nothing, and there are many of them.
    if (records.length === 0 && events.every(({ kind }) => kind === 'run.phase')) return;
    known = undefined;
    if (records.some((name) => name.startsWith('away:') && !log.record(name))) {
      for (const id of withoutModel) waiting.delete(id);
      withoutModel.clear();
    }
    lookSoon();
  });
  const everyMinute = setInterval(lookSoon, MINUTE_MS); // a new day, or a model that is back
  void Promise.resolve(after).finally(() => {
    isReady = true;
    lookSoon();
  });

  const stop: Stop = () => {
    isStopped = true;
    stopListening();
    clearInterval(everyMinute);
    clearTimeout(timer);
    for (const { due, stop: end } of running.values()) {
      end.abort();
      const tries = triesOf(due);
      keepTries(due, { ...tries, begun: Math.max(0, tries.begun - 1) });
    }
  };
  return { stop, countRunning: () => running.size };
}
export type Engine = ReturnType<typeof startEngine>;
