import { expect, test } from 'vitest';
import { reduceTraceActivity, type TraceActivityEvent, type TraceActivityStep } from './trace';

type Steps = readonly TraceActivityStep[];

/** Applies the events of a turn. New steps are numbered. */
function trace(events: readonly TraceActivityEvent[], steps: Steps = [], keepEdit = true): Steps {
  let made = 0;
  return events.reduce(
    (list, event) => reduceTraceActivity(list, event, () => `${made++}`, { keepEdit }).steps,
    steps,
  );
}
const start = (tool: string, more: Partial<TraceActivityEvent> = {}) =>
  ({ phase: 'tool-start', tool, ...more }) as const;
const output = (delta: string) => ({ phase: 'tool-output', delta }) as const;
const end = (more: Partial<TraceActivityEvent> = {}) => ({ phase: 'tool-end', ...more }) as const;

const LINES = 'one\n  \ntwo';
test.each([
  ['Read', [end({ result: LINES })], '2 lines'],
  ['Read', [end({ result: 'one\n' })], '1 line'],
  ['Read', [output('ignored'), end()], undefined],
  ['Edit', [end({ result: LINES })], undefined],
  ['Edit', [end({ result: LINES, isError: true })], LINES],
  ['Change', [end({ result: LINES })], LINES],
  ['MCP_search', [end({ result: LINES })], LINES],
  ['Bash', [output('a'), output('b'), end()], 'ab'],
  ['Bash', [output('streamed'), end({ result: 'whole' })], 'whole'],
  ['Bash', [output('a'.repeat(1999)), output('b')], `…${'a'.repeat(1598)}b`],
])('a call of %s with %j shows %j', (tool, events, result) => {
  expect(trace([start(tool), ...events])[0]?.result).toBe(result);
});

test('thoughts grow piece by piece, and a repeated one adds nothing', () => {
  const steps = trace([
    { phase: 'thinking', begin: true },
    { phase: 'thinking', delta: 'First ' },
    { phase: 'thinking', delta: 'this.' },
    { phase: 'thinking', detail: 'First this.' },
    { phase: 'thinking', detail: 'x'.repeat(700) },
    { phase: 'thinking', delta: 'y' },
  ]);
  expect(steps).toEqual([
    { id: '0', tool: 'Thinking', detail: 'First this.', done: true },
    { id: '1', tool: 'Thinking', detail: `…${'x'.repeat(598)}y`, done: true },
  ]);
});

test('an event belongs to the step with its call id, or else to the running step that started first', () => {
  const edit = { path: 'a.ts', diff: '+a' };
  const events = [
    start('Task', { callId: 'a', agentKind: 'reviewer' }),
    start('Edit', { callId: 'b', parentCallId: 'a', edit }),
    start('Other', { callId: 'b', detail: 'a.ts' }),
    end({ callId: 'b', isError: true }),
    { phase: 'tool-update', callId: 'unknown', detail: 'Look it over', agentKind: '' },
  ] as const;
  const task = { id: '0', tool: 'Task', callId: 'a', agentKind: 'reviewer', done: false };
  const writing = { id: '1', tool: 'Edit', callId: 'b', parentCallId: 'a', detail: 'a.ts' };
  const failed = { ...writing, done: true, isError: true };
  expect(trace(events)).toEqual([
    { ...task, detail: 'Look it over' },
    { ...failed, edit },
  ]);
  expect(trace(events, [], false)[1]).toEqual(failed);
});

test('an event that changes nothing answers the same list', () => {
  const steps = trace([{ phase: 'thinking', detail: 'Hm' }, start('Read')]);
  const done = trace([end()], steps);
  expect(trace([output('x'), { phase: 'thinking' }, { phase: 'tool-start' }], steps)).toBe(steps);
  expect(trace([end(), { phase: 'tool-update', detail: 'x' }], done)).toBe(done);
  expect(steps[1]?.done).toBe(false);

  const { appended, steps: next } = reduceTraceActivity(steps, start('Bash'), () => 'new');
  expect(next).toEqual([...steps, appended]);
  expect(reduceTraceActivity(steps, end(), () => 'new')).not.toHaveProperty('appended');
});
