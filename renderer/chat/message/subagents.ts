import type { TraceActivityStep } from '@brenvik/shared-types';
import { createStore, type Store, useStore } from '../../app/store';

/** The run of an agent to which a turn has given a part of its work. */
interface SubagentSnapshot {
  /** The call that started it. */
  readonly callId: string;
  readonly kind: string;
  readonly description: string;
  readonly steps: readonly TraceActivityStep[];
  readonly running: boolean;
  readonly result?: string;
  readonly isError?: boolean;
}

/** What this page has seen. After a reload, only the answer of the turn is left. */
const runs = new Map<string, Store<SubagentSnapshot | undefined>>();

function runOf(callId: string): Store<SubagentSnapshot | undefined> {
  const run = runs.get(callId) ?? createStore<SubagentSnapshot | undefined>(undefined);
  runs.set(callId, run);
  return run;
}

/** Changes nothing when the run looks as before. */
export function publishSubagent(snapshot: SubagentSnapshot): void {
  const run = runOf(snapshot.callId);
  const known = run.snapshot();
  if (!known || !sameSubagentSnapshot(known, snapshot)) run.set(snapshot);
}

export const useSubagent = (callId: string) => useStore(runOf(callId));

const same = <T>(a: T, b: T, keys: readonly (keyof T)[]) => keys.every((key) => a[key] === b[key]);

function sameSubagentSnapshot(a: SubagentSnapshot, b: SubagentSnapshot): boolean {
  return (
    same(a, b, ['kind', 'description', 'running', 'result', 'isError']) &&
    a.steps.length === b.steps.length &&
    a.steps.every((step, index) => {
      const other = b.steps[index];
      return other && same(step, other, ['id', 'done', 'detail', 'result', 'isError']);
    })
  );
}

const LABEL_CHARS = 28;
const SHORTEST_CUT = 12;
const HOME_PATH = /\s*\/(?:Users|home|var|tmp)\/\S*/g;
const REQUEST =
  /^(?:please\s+)?(?:go\s+)?(?:and\s+)?(?:analy[sz]e|investigate|explore|examine|review|inspect|research|find|look\s+(?:at|into|for)|search\s+(?:for|through)|check|read|list|map|scan|audit|survey|summari[sz]e|identify|trace)\b[\s:]*(?:(?:the|an?|all|every)\b\s*)?/i;
const SURROUNDINGS = /\s+(?:of|in|for|across|under|within)\s+(?:this|the|our|that)\s.*$/i;
const LOOSE_END = /\s+(?:of|in|for|to|at|on|and|with|from|the|an?)$/i;

/** "Please review the login flow in the backend" is "login flow": what tells one run from the others. */
export function subagentLabel({
  kind,
  description,
}: Pick<SubagentSnapshot, 'kind' | 'description'>): string {
  const task = description.replace(/\s+/g, ' ').trim();
  const subject = task
    .replace(HOME_PATH, '')
    .trim()
    .replace(REQUEST, '')
    .replace(SURROUNDINGS, '')
    .trim();
  const label = subject || task || kind.trim() || 'agent';
  if (label.length <= LABEL_CHARS) return label;
  const start = label.slice(0, LABEL_CHARS);
  const space = start.lastIndexOf(' ');
  return `${(space >= SHORTEST_CUT ? start.slice(0, space) : start).replace(LOOSE_END, '').trim()}…`;
}
