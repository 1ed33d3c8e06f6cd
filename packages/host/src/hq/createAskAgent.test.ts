/*
 * Tests how a task moves between models and how it reacts to pauses and spending limits, with a
 * scripted agent in place of a real one. `startDeveloper` sets up a host with two providers and an
 * adapter that uses up one entry of the given list per order. The tests then compare the answer,
 * the orders that were recorded and the events in the company log.
 */
import { IPC, type OfficeEvent, STARTER_TEAM, type Stop, stopAll } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test } from 'vitest';
import type { AgentAdapter, AgentEvent, AgentFailure, AgentOrder } from '../agents/agentOrder';
import { CANCELLED, failed } from '../agents/failures';
import type { HostCore } from '../hostCore';
import { startTestHost } from '../test/testHost';
import { type AgentTask, NeedsUser, NotNow } from './askAgent';
import { BUILDING } from './briefs/facts';
import { openCompanyLog } from './companyLog';
import { EMPTY_COMPANY } from './delivery';
import { startTurns } from './startTurns';

/**
 * A list is played as events and ends in success, a failure is returned as it is, and 'wait' holds
 * the run until it is aborted.
 */
type Said = readonly AgentEvent[] | AgentFailure | 'wait';

/**
 * The quota has no windows, so nothing tells when a limit ends and a limited model stays away for
 * the default time.
 */
const startAccounts = ({ router }: HostCore): Stop =>
  stopAll([
    router.register(IPC.providers.quota, () => ({ windows: [] })),
    router.register(IPC.providers.listConnectedModels, () =>
      ['claude', 'codex'].map((providerId) => ({
        ...{ providerId, providerLabel: providerId, model: { id: 'big', label: 'Big' } },
      })),
    ),
  ]);

/** A developer with a model and a backup, which answer what the list says. */
function startDeveloper(answers: Said[]) {
  const orders: AgentOrder[] = [];
  const work: AgentAdapter = async function* (order) {
    orders.push(order);
    // Once the list is used up, each further order succeeds with this text. A test only lists the
    // turns that differ.
    const said = answers.shift() ?? [{ kind: 'text', text: 'Done.' }];
    // The session comes first, so a paused run has something to resume.
    if (said === 'wait') {
      yield { kind: 'session', id: 'talk-1' };
      await new Promise((resolve) => order.signal.addEventListener('abort', resolve));
      return CANCELLED;
    }
    if ('success' in said) return said;
    yield* said;
    return { success: true };
  };
  const host = startTestHost({ services: [startAccounts] });
  const log = openCompanyLog(host.stateDir);
  const { askAgent, stop } = startTurns(host, log, work);
  // The turns stop before the log closes, as they may still write to it.
  onTestFinished(() => {
    stop();
    log.close();
  });
  const lena = STARTER_TEAM.find(({ id }) => id === 'lena');
  if (!lena) throw new Error('Lena is not there.');
  const [model, backup] = ['claude', 'codex'].map((provider) => ({ provider, model: 'big' }));
  const agent = { ...lena, ...(model && { model }), ...(backup && { fallbacks: [backup] }) };
  const folder = temporaryFolder();
  const room = { projectId: 'garden', name: 'Garden', kind: 'space', scope: 'run' } as const;
  const grant = { ...room, team: [], branches: [], budgetUsdPerDay: 0, grantedAt: 0 };
  log.write([], { roster: [agent], company: { ...EMPTY_COMPANY, grants: [grant] } });

  let prepared = 0;
  // Calls share one run id unless a test gives another, so a second call belongs to the same run
  // and its costs add up.
  const ask = (more: Partial<AgentTask> = {}) =>
    askAgent({
      ...{ agent, folder, runId: 'T-1:2/a', reason: 'T-1', ticket: 'T-1', projectId: 'garden' },
      ...{ brief: 'Build it.', may: BUILDING, signal: new AbortController().signal },
      prepare: async () => {
        prepared += 1;
      },
      ...more,
    });
  const told = (kind: OfficeEvent['kind']) =>
    log.eventsAfter(0, 1000).filter((event) => event.kind === kind);
  return { ask, host, log, orders, told, prepared: () => prepared };
}

test('at a limit the backup takes over in a clean folder, and the first model is left alone', async () => {
  const limit = failed('rate-limit', 'Too many requests');
  const { ask, host, orders, prepared, told } = startDeveloper([limit]);

  expect(await ask()).toMatchObject({ reply: 'Done.', model: { provider: 'codex' } });
  // Once for each model: codex does not take over claude's conversation, so its folder is prepared
  // again.
  expect(prepared()).toBe(2);
  const reason = 'claude · big has reached its usage limit.';
  expect(told('run.fallback')).toMatchObject([
    { from: { provider: 'claude' }, to: { provider: 'codex' }, reason },
  ]);
  await ask({ runId: 'T-2:2/a' });
  // The second task goes straight to codex, because the record that holds claude back is still
  // valid. That makes three orders, not four.
  expect(orders.map(({ providerId }) => providerId)).toEqual(['claude', 'codex', 'codex']);
  expect(await host.invoke(IPC.hq.poolStatus)).toMatchObject({
    providers: [
      { providerId: 'claude', usage: { fallbacksFrom: 1, fallbacksTo: 0 } },
      { providerId: 'codex', usage: { fallbacksFrom: 0, fallbacksTo: 1 } },
    ],
  });
});

test('without a model that can be had, the work waits for the first one that is back', async () => {
  const { ask, host } = startDeveloper([
    failed('rate-limit', ''),
    failed('auth-expired', 'Sign in.'),
  ]);
  // Turns the rejection into a value, so its class, message and time can all be looked at.
  const problem = await ask().catch((error) => error);
  expect(problem).toBeInstanceOf(NotNow);
  // The message quotes the last problem, which is that of codex.
  expect(problem.message).toBe('No model is left for Lena: Sign in.');
  expect(problem.until).toBeGreaterThan(Date.now());

  // The user has signed in again.
  host.events.emit(IPC.providerModels.changed, 'codex');
  // Only codex was reported as changed. Claude is still held back by its limit, so codex answers.
  expect(await ask()).toMatchObject({ reply: 'Done.', model: { provider: 'codex' } });
});

test('a connection that breaks off is tried again before another model is asked', async () => {
  const { ask, orders, told } = startDeveloper([failed('network', 'The line was cut.')]);
  await ask();
  // The second order goes to the same model. Had the failure gone back to `askAgent`, codex would
  // come next.
  expect(orders.map(({ providerId }) => providerId)).toEqual(['claude', 'claude']);
  expect(told('run.stalled')).toMatchObject([{ reason: 'The line was cut.', ticket: 'T-1' }]);
});

test('a paused run goes on in the same conversation and the same files', async () => {
  const { ask, log, orders, prepared, told } = startDeveloper(['wait']);
  const pause = new AbortController();
  const running = ask({ signal: pause.signal });
  // The pause must not come before the agent has its order, or there would be no conversation to
  // go on with.
  await expect.poll(() => orders.length).toBe(1);
  // `askAgent` looks for this phase to know a paused run. Without it the next call would start
  // over with a new conversation.
  log.write([{ kind: 'run.phase', agentId: 'lena', runId: 'T-1:2/a', phase: 'paused' }]);
  pause.abort();
  await expect(running).rejects.toThrow();

  await ask();
  expect(orders.at(-1)).toMatchObject({
    resume: 'talk-1',
    messages: [{ content: 'Build it.' }, { content: expect.stringContaining('Go on') }],
  });
  // Going on neither prepares the folder again nor starts a second run in the log.
  expect([prepared(), told('run.started').length]).toEqual([1, 1]);
});

test('a run ends when it has cost what one run may cost', async () => {
  // One event of $0.60 is above the limit of $0.50, so the order is aborted. This agent ignores
  // that and still succeeds.
  const usage = { kind: 'usage', promptTokens: 9, inputTokens: 9, outputTokens: 1 } as const;
  const answer: Said = [
    { ...usage, costUsd: 0.6 },
    { kind: 'text', text: 'Done.' },
  ];
  const { ask, told } = startDeveloper([answer]);
  expect(await ask()).toMatchObject({ reply: 'Done.' }); // it is paid for
  await expect(ask()).rejects.toThrow(
    new NeedsUser('Lena has spent the $0.50 that one run may cost.'),
  );
  // There is one usage event, because the second call was refused before any model was asked.
  expect(told('run.usage')).toMatchObject([{ tokens: 10, costUsd: 0.6, ticket: 'T-1' }]);
});
