/*
 * Takes one request through the whole company, once per agent program, with a scripted model
 * giving the answers. The test commits a small project, starts a host with an account and the HQ,
 * and saves the agents and a company whose grant covers the project. Only then does it create the
 * ticket, wait until that awaits approval and apply the change. The file, the reported costs, the
 * click in the app and the pictures sent to the model are checked at the end.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { IPC, type OfficeEvent, STARTER_TEAM, type Stop, stopAll } from '@brenvik/shared-types';
import { expect, onTestFinished, test } from 'vitest';
import { runAgent } from '../../packages/host/src/agents/runAgent';
import type { HostCore } from '../../packages/host/src/hostCore';
import { startHq } from '../../packages/host/src/hq/startHq';
import { answerCompany } from '../../packages/host/src/test/companyModel.mjs';
import { startScriptedModel } from '../../packages/host/src/test/scriptedModel.mjs';
import { startTestHost } from '../../packages/host/src/test/testHost';

/** An account with one model, which does not exist. */
const startAccount =
  (providerId: string) =>
  ({ router }: HostCore): Stop =>
    stopAll([
      router.register(IPC.providers.quota, () => ({ windows: [] })),
      router.register(IPC.providers.listConnectedModels, () => [
        { providerId, providerLabel: '', model: { id: 'usual', label: 'Usual' } },
      ]),
    ]);

test.each([
  { name: 'Claude Code', providerId: 'anthropic', path: '', tellsCost: true },
  { name: 'Codex', providerId: 'openai', path: '/v1', tellsCost: false },
])(
  '$name works for everyone of the company, from a sentence to the change',
  async ({ providerId, path, tellsCost }) => {
    // A request for which `answerCompany` has no answer still gets a plain text, so the program is
    // not left waiting.
    const model = await startScriptedModel((body) => answerCompany(body) ?? { text: 'ok' });
    onTestFinished(() => model.close());
    const access = { url: model.url + path, apiKey: 'made-up' };
    const project = mkdtempSync(join(process.env.HOME ?? '', 'garden-'));
    writeFileSync(join(project, 'garden.js'), 'beans\n');
    writeFileSync(join(project, 'index.html'), '<h1>Garden</h1><button>Add</button>');
    const git = (...args: string[]) => execFileSync('git', args, { cwd: project });
    git('init', '-q');
    git('add', '.');
    // The identity is given on the command line, so the commit works on a machine where git has
    // none configured.
    git('-c', 'user.name=Me', '-c', 'user.email=me@example.com', 'commit', '-qm', 'Begin');

    // `access` and `modelId` come after the order's own values and replace them, since the model
    // 'usual' that the agents are saved with does not exist.
    const work = (order: Parameters<typeof runAgent>[0]) =>
      runAgent({ ...order, access, modelId: '' });
    const host = startTestHost({
      services: [startAccount(providerId), (core) => startHq(core, { work })],
    });
    for (const person of STARTER_TEAM)
      await host.invoke(IPC.hq.saveAgent, {
        ...{ ...person, model: { provider: providerId, model: 'usual' } },
      });
    const grant = {
      ...{ projectId: project, path: project, name: 'Garden', scope: 'run' as const },
      ...{ team: STARTER_TEAM.map(({ id }) => id), budgetUsdPerDay: 0, branches: [], grantedAt: 0 },
      allowPartialSandbox: true,
    };
    const company = { name: 'HQ', departments: [], connections: [], grants: [grant] };
    await host.invoke(IPC.hq.saveCompany, company);
    // Asks for the state anew on each call, and gives undefined as long as there is no such
    // ticket, which the poll below tolerates.
    const ticket = async (key: string) =>
      (await host.invoke(IPC.hq.getState)).office?.tickets.find(({ ref }) => ref.key === key);

    const request = 'edit garden.js, run cat garden.js; ls ~, review finds, click Add';
    const order = { projectId: project, title: 'Grow peas', description: request };
    expect(await host.invoke(IPC.hq.createTicket, order)).toEqual({ success: true });
    // The poll may take 180 of the test's 200 seconds, which leaves 20 for the rest.
    await expect
      .poll(async () => (await ticket('T-1'))?.stage, { timeout: 180_000, interval: 200 })
      .toBe('awaiting-approval');

    const itemId = (await ticket('T-1'))?.detail.inboxItemId ?? '';
    await host.invoke(IPC.hq.decide, { itemId, decision: 'applied' });
    // The pattern is tied to the start of the file but not to its end, so the old line must
    // survive and further lines may follow.
    expect(readFileSync(join(project, 'garden.js'), 'utf8')).toMatch(/^beans\n- Grow peas\n/);
    const { events } = await host.invoke(IPC.hq.getState);
    // A run without a cost counts as 0, which is just what the Codex row expects.
    const costs = events.flatMap((event: OfficeEvent) =>
      event.kind === 'run.usage' ? [event.costUsd ?? 0] : [],
    );
    expect(costs.every((usd) => (tellsCost ? usd > 0 && usd < 0.1 : usd === 0))).toBe(true);
    expect((await ticket('T-1.1'))?.detail.qa?.app).toMatchObject({ actions: { clicked: 1 } });
    const sawPictures = model.requests.some(({ body }) =>
      JSON.stringify(body).includes('image/png'),
    );
    expect(sawPictures).toBe(true);
  },
  200_000,
);
