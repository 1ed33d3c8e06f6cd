/*
 * Runs whole turns of one person against a scripted model and checks the answer, the files in a
 * temporary folder and what was logged. `startPerson` sets up the model, the host, the log and a
 * roster of one, and returns helpers that ask and that read events and terminal lines back. The
 * ticket's description steers the scripted model, so words such as `limit` or `malformed` select
 * its behaviour.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  type OfficeEvent,
  type OfficeTicket,
  type ProjectGrant,
  STARTER_TEAM,
  type StaffAgent,
} from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test } from 'vitest';
import { startProviders } from '../providers/startProviders';
import { startState } from '../state/startState';
import { answerCompany } from '../test/companyModel.mjs';
import { startScriptedModel } from '../test/scriptedModel.mjs';
import { startTestHost } from '../test/testHost';
import { type AgentTask, NeedsUser, NotNow } from './askAgent';
import { buildBrief } from './briefs/build';
import { planBrief, planOf } from './briefs/plan';
import { openCompanyLog } from './companyLog';
import { EMPTY_COMPANY } from './delivery';
import { startTurns } from './startTurns';

/**
 * Both parts come back in the record name `away:local/loopback`, which the test of the limit
 * reads.
 */
const MODEL = { provider: 'local', model: 'loopback' };
/**
 * Has no path of its own: `startPerson` adds the temporary folder. The id has to match the one
 * that `ask` and `ticket` use.
 */
const PROJECT: ProjectGrant = {
  ...{ projectId: 'garden', name: 'Garden', scope: 'run', team: [], branches: [] },
  ...{ budgetUsdPerDay: 0, grantedAt: 0 },
};

/** One person of a company whose model is scripted. */
async function startPerson(id: string, given: Partial<StaffAgent> = {}, grant = PROJECT) {
  const model = await startScriptedModel((body) => answerCompany(body) ?? { text: 'ok' });
  onTestFinished(() => model.close());
  const host = startTestHost({ services: [startState, startProviders] });
  // Repeated until the provider is connected, because the turns below need its model.
  await expect
    .poll(() => host.invoke('providers:connect', 'local', { url: model.url }))
    .toEqual({ success: true });
  const log = openCompanyLog(host.stateDir);
  const { askAgent, stop } = startTurns(host, log);
  // The turns end before the log that they were given is closed.
  onTestFinished(() => {
    stop();
    log.close();
  });
  const starter = STARTER_TEAM.find((one) => one.id === id);
  if (!starter) throw new Error(`Nobody is called ${id}.`);
  // `given` comes last, so a test can replace the mode or the tools of the starter.
  const agent: StaffAgent = { ...starter, model: MODEL, ...given };
  const folder = temporaryFolder();
  const grants = [{ ...grant, path: folder }];
  log.write([], { roster: [agent], company: { ...EMPTY_COMPANY, grants } });

  let runs = 0;
  const ask = (task: Partial<AgentTask> & Pick<AgentTask, 'brief' | 'may'>) => {
    // Numbers the runs of one person: `T-1:2/1`, then `T-1:2/2`. The task is spread last and may
    // replace any of these defaults.
    runs += 1;
    const { signal } = new AbortController();
    const of = { runId: `T-1:2/${runs}`, reason: 'T-1', ticket: 'T-1', projectId: 'garden' };
    return askAgent({ agent, ...of, folder, signal, ...task });
  };
  // Turns each event into one string and drops the parts it lacks, so a phase reads `run.phase
  // editing notes.md` and an event without phase, detail or reason is its kind alone.
  const steps = () =>
    log.eventsAfter(0, 1000).map((event) => {
      const { kind, phase, detail, reason } = event as OfficeEvent & Record<string, unknown>;
      return [kind, phase, detail ?? reason].filter(Boolean).join(' ');
    });
  const lines = async () => {
    const told = await host.invoke('hq:terminal', id);
    return told.map(({ k, text }) => `${k} ${text.split('\n')[0]}`);
  };
  return { agent, ask, folder, host, log, lines, steps };
}

const ticket = (title: string, description = ''): OfficeTicket => ({
  ref: { id: 'garden#T-1', key: 'T-1', title, description, projectId: 'garden' },
  ...{ stage: 'in-progress', reviewRounds: 0, qaRounds: 0, history: [], updatedAt: 0, detail: {} },
});

test('a developer changes files, and the log and the terminal tell how', async () => {
  const { ask, folder, lines, steps, log } = await startPerson('lena');

  const answer = await ask(buildBrief(ticket('Water the beans', 'run cat notes.md'), undefined));

  expect(answer).toEqual({ reply: 'I have done it: Water the beans.', actions: [], model: MODEL });
  expect(readFileSync(join(folder, 'notes.md'), 'utf8')).toBe('- Water the beans\n');
  expect(steps()).toEqual([
    'run.started T-1',
    'run.phase reading notes.md',
    'run.phase editing notes.md',
    'run.phase running-cmd cat notes.md',
    'run.usage',
  ]);
  expect(log.office().agents.lena).toMatchObject({ tokens: 3760, projectId: 'garden' });
  // The folder starts empty, so the first read finds no file. The edit creates it, and `cat` then
  // prints its line.
  expect(await lines()).toEqual([
    'start T-1',
    expect.stringMatching(/^prompt Build this/),
    'tool notes.md',
    expect.stringMatching(/^out There is no file/),
    'tool notes.md',
    expect.stringMatching(/^edit /),
    'tool cat notes.md',
    'out - Water the beans',
    'say I have done it: Water the beans.',
    'end Done',
  ]);
});

test('an answer that cannot be read is asked for once more, and then told', async () => {
  const { ask } = await startPerson('maya');

  // `malformed` spoils only the first answer, and asking again brings the two parts. With
  // `malformed always` the second answer is spoiled too, and the turn fails.
  const answer = await ask(planBrief(ticket('Grow peas', 'parts 2, malformed')));
  expect(planOf(answer).map(({ title }) => title)).toEqual([
    ...['Grow peas, part 1', 'Grow peas, part 2'],
  ]);
  await expect(ask(planBrief(ticket('Grow peas', 'malformed always')))).rejects.toThrow(
    'The answer could not be used: Its record is not valid JSON.',
  );
});

test('a model at its limit is left alone until it is back, and the run ends', async () => {
  const { ask, log } = await startPerson('lena');
  const build = () => ask(buildBrief(ticket('Grow peas', 'limit'), undefined));

  // The first call meets the limit itself. The second finds the model already marked as away and
  // names the person who has none left.
  await expect(build()).rejects.toThrow(NotNow);
  await expect(build()).rejects.toThrow(
    /No model is left for Lena: .* has reached its usage limit/,
  );
  // A precision of -5 accepts a difference below 50,000 ms, so `until` has to lie about five
  // minutes ahead, however long the calls took within that margin.
  expect(log.record('away:local/loopback')).toMatchObject({
    until: expect.closeTo(Date.now() + 300_000, -5),
  });
});

// Each row takes away one of the three things that a change depends on: the project's scope, the
// person's mode or a tool that edits.
test.each<[string, Partial<StaffAgent>, Partial<ProjectGrant>]>([
  ['a project that may only be read', {}, { scope: 'read' }],
  ['someone who only reads', { mode: 'plan' }, {}],
  ['someone without a tool for it', { tools: ['Read', 'Bash'] }, {}],
])('%s is never changed', async (_, agent, grant) => {
  const { ask, folder } = await startPerson('lena', agent, { ...PROJECT, ...grant });
  await expect(ask(buildBrief(ticket('Grow peas'), undefined))).rejects.toThrow(NeedsUser);
  expect(existsSync(join(folder, 'notes.md'))).toBe(false);
});

test('someone who asks first changes files only after a yes, in the same conversation', async () => {
  const { ask, folder } = await startPerson('lena', { mode: 'ask' });
  const task = buildBrief(ticket('Grow peas'), undefined);
  const isChanged = () => existsSync(join(folder, 'notes.md'));

  // The words that end a finished build elsewhere come back here as a question. A no brings the
  // same question again, and the file must still be missing then; only the yes lets it appear.
  const question = { type: 'ask_user', question: 'I have done it: Grow peas.' };
  expect(await ask(task)).toMatchObject({ actions: [question] });
  expect(await ask({ ...task, userReply: 'No, not yet.' })).toMatchObject({ actions: [question] });
  expect(isChanged()).toBe(false);
  await ask({ ...task, userReply: 'Yes, please.' });
  expect(isChanged()).toBe(true);
});
