/*
 * Tests what brings an errand about and what comes of it, on a company from startErrandCompany.
 * Its agents answer through `says`, and what they are asked is collected in `tasks`. An errand is
 * caused by the clock, a commit, a changed file, a finished command, a call from the page or a
 * record written directly. The tests then wait with `quiet`, `event` or a poll before they
 * compare, because the engine begins steps only some time after a write.
 */
import { IPC, type StandingDuty } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { recordFeedEvent } from '../../recordFeedEvent';
import { ASSISTANT, GARDEN, person, startErrandCompany } from '../../test/errandCompany';
import { repository } from '../../test/repository';
import { lookAtClock } from '../calls/startSchedules';
import { lookAtCommits } from '../calls/startTriggers';
import { recordAs } from '../records';

const duty = (kind: StandingDuty['kind'], when: StandingDuty['when']): StandingDuty => ({
  ...{ id: `duty-${kind}`, kind, when, on: true },
});
const TEAM = ['deniz', 'ines'];
const roster = [ASSISTANT, ...TEAM.map((id) => person(id))];
/**
 * Local time, one second past the minute, by default on the fourth. Months count from 0, and a day
 * beyond the end of the month runs on into the next.
 */
const at = (hour: number, minute = 0, day = 4) => new Date(2030, 5, day, hour, minute, 1).getTime();

test('a schedule calls once for each time, once for a night without the service, and not in a pause', () => {
  const report = { kind: 'cron', spec: '0 * * * *', task: 'Check the links' } as const;
  const kai = person('kai', { triggers: [report] });
  const { log } = startErrandCompany({ roster: [kai] });
  log().write([], { schedules: {} });
  /** The minutes for which someone is called. The errands are done at once. */
  function look(now: number) {
    const { news = [], records = {} } = lookAtClock(log(), now);
    const called = Object.keys(records).filter((name) => name.startsWith('errand:'));
    // The errands are removed in the same write that stores the rest, so the engine never finds
    // them due and no run begins. The other records stay, and the next look builds on them.
    log().write(news, {
      ...records,
      ...Object.assign({}, ...called.map((name) => ({ [name]: undefined }))),
    });
    // The last part of the name is the minute since the epoch: 31000000 stands for 1860000000000
    // milliseconds. The hour is read in local time, just as `at` sets it.
    return called.map((name) => new Date(Number(name.split('-').at(-1)) * 60_000).getHours());
  }
  // The first look calls nobody for the hour already past. At 9:00 the call for 9 is due, and a
  // minute later it is not made again.
  expect([look(at(8, 30)), look(at(8, 59)), look(at(9)), look(at(9, 1))]).toEqual([
    [],
    [],
    [9],
    [],
  ]);
  // Since 9:01 the day before, 22 full hours have passed, from 10 to 7. They give one call, for
  // the first of them.
  expect(look(at(7, 30, 5))).toEqual([10]);
  // The computer's clock was a month ahead for a moment.
  look(at(7, 31, 35));
  // Once the clock is right again, the times count from there. 6:30 calls nobody, and 7:00 calls
  // for 7, although later times were seen before.
  expect([look(at(6, 30, 5)), look(at(7, 0, 5))]).toEqual([[], [7]]);
  log().write([], { paused: true });
  // The call for 8 falls into the pause and is not made up for: 8:30 gives nothing, and the next
  // call is for 9.
  expect(look(at(8, 0, 5))).toEqual([]);
  log().write([], { paused: false });
  expect([look(at(8, 30, 5)), look(at(9, 0, 5))]).toEqual([[], [9]]);
});

// The same `look` is repeated after each change to the repository, and the number of tasks so far
// shows whether that change called anyone.
test('a commit calls those who have a duty, but no checkout does, and no change that nobody has asked for', async () => {
  const { path, commit, git } = repository();
  commit({ 'notes.md': 'one' });
  const grant = {
    ...GARDEN,
    projectId: path,
    path,
    team: TEAM,
    duties: [duty('inspect', 'change')],
  };
  const { log, tasks, quiet } = startErrandCompany({ roster, grants: [grant] });
  const look = async () => {
    await lookAtCommits(log(), path);
    await quiet();
    return tasks.length;
  };
  // The first look only learns where the repository stands. Commits that were there before call
  // nobody.
  expect(await look()).toBe(0);
  commit({ 'notes.md': 'two' });
  expect(await look()).toBe(1);
  expect(tasks[0]).toMatchObject({ agent: { id: 'ines' }, projectId: path, folder: path });
  // The new branch starts at the first commit, so HEAD moves although nothing was committed.
  git('checkout', '--quiet', '-b', 'other', 'HEAD~1');
  expect(await look()).toBe(1);

  const applied = commit({ 'notes.md': 'three' });
  // This has to be stored before the next look, which tells by it that the commit came from a
  // ticket that was the team's own idea.
  log().write([], recordAs('ticket:hq#T-1', { isOwnIdea: true, applied }));
  expect(await look()).toBe(1);
  // A commit that belongs to no such ticket calls again, so the one before was passed over without
  // stopping the duty.
  commit({ 'notes.md': 'four' });
  expect(await look()).toBe(2);
});

test('the lead turns findings into tickets and into one report of ideas at a time', async () => {
  const grant = { ...GARDEN, team: TEAM, duties: [duty('inspect', 'weekly')] };
  const finding = { type: 'finding', text: 'src/a.ts:1' };
  const { log, event, written, quiet, invoke, tasks } = startErrandCompany({
    ...{ roster, grants: [grant] },
    // Ines finds three things, and the lead decides only on the second, counted from 1. "Search
    // fails" gets no decision and still becomes a ticket, so a bug is one unless the lead drops
    // it.
    says: ({ agent }) =>
      agent.id === 'ines'
        ? {
            actions: [
              { ...finding, kind: 'bug', title: 'Search fails' },
              { ...finding, kind: 'bug', title: 'Blue is ugly' },
              { ...finding, kind: 'idea', title: 'Remind me' },
            ],
          }
        : { actions: [{ type: 'decide', finding: 2, decision: 'drop' }] },
  });
  // Writes the errand straight into the log, so the test need not wait for the weekly time of the
  // duty.
  const inspect = (id: string) => {
    const errand = { id, agentId: 'ines', projectId: grant.projectId, why: 'Look', text: 'Look' };
    log().write([], recordAs(`errand:${id}`, { kind: 'duty', duty: 'inspect', ...errand }));
    return quiet();
  };
  await inspect('one');
  const { item } = await event('inbox.added');
  expect(item).toMatchObject({ kind: 'report', agentId: 'deniz', ideas: [{ title: 'Remind me' }] });
  const told = written().flatMap((one) =>
    one.kind === 'duty.finding' ? [[one.by, one.title, one.decision, one.ticket]] : [],
  );
  expect(told).toEqual([
    ['ines', 'Search fails', 'ticket', 'T-1'],
    ['ines', 'Blue is ugly', 'drop', undefined],
    ['ines', 'Remind me', 'idea', undefined],
  ]);
  expect(
    log()
      .office()
      .tickets.map(({ ref }) => ref.title),
  ).toEqual(['Search fails']);

  // The same is not found again, and another idea waits for the user's word on the first report.
  await inspect('two');
  // The first errand took two tasks, the finding and the lead's decision. The second took only
  // one: its findings were all known, so nothing was left to decide.
  expect(tasks).toHaveLength(3);
  const idea = { id: 'i', title: 'Dark mode', detail: '' };
  log().write([], recordAs(`ideas:${grant.projectId}`, [idea]));
  // Nothing signals that a report does not come, so a wrong second one gets a moment to appear.
  await new Promise((resolve) => setTimeout(resolve, 50));
  const reports = () => written().filter(({ kind }) => kind === 'inbox.added').length;
  expect(reports()).toBe(1);
  // The decision on the first report makes room for the idea that waits, and its report is the
  // second.
  await invoke(IPC.hq.decide, { itemId: item.id, decision: 'applied' });
  await expect.poll(reports).toBe(2);
});

test('research sees what the project is for, and nothing else of it', async () => {
  const { path, commit } = repository();
  commit({ 'secret.ts': 'x' });
  const grant = { ...GARDEN, projectId: path, path, team: TEAM, purpose: 'A diary for gardeners' };
  const { log, tasks, quiet } = startErrandCompany({ roster, grants: [grant] });
  const errand = { id: 'r', agentId: 'deniz', projectId: path, why: 'Research', text: 'Research' };
  log().write([], recordAs('errand:r', { kind: 'duty', duty: 'research', ...errand }));
  await quiet();
  const [task] = tasks;
  expect(task).toMatchObject({ isOutsider: true, projectId: path });
  // The grant has a folder of its own, but an outsider is given the empty desk instead. The
  // project's path must not show in the brief either.
  expect(task?.folder).toBe(`${log().folder}/desk`);
  expect(task?.brief).toContain('A diary for gardeners');
  expect(task?.brief).not.toContain(path);
});

test('a failed test run in a project calls whoever waits for one there', async () => {
  const kai = person('kai', { triggers: [{ kind: 'feed', match: 'when the tests break' }] });
  const grant = { ...GARDEN, team: ['kai'] };
  const host = startErrandCompany({ roster: [kai], grants: [grant] });
  const run = {
    kind: 'command-finished',
    terminalId: 't',
    command: 'npm test',
    durationMs: 1,
  } as const;
  const hear = (cwd: string, exitCode: number) =>
    recordFeedEvent({ events: host.events, desktop: host.desktop }, { ...run, cwd, exitCode });
  // The first folder only begins with the same letters as the project's and lies outside it, and
  // the second run succeeded. Only the third, a failure inside the project, may call.
  hear('/code/garden-2', 1);
  hear('/code/garden/app', 0);
  hear('/code/garden/app', 1);
  await host.quiet();
  expect(host.tasks.map(({ reason }) => reason)).toEqual(['`npm test` failed (exit 1)']);
});

test('a changed file calls whoever waits for it', async () => {
  const { path, write } = repository();
  const kai = person('kai', { triggers: [{ kind: 'file', glob: 'docs/**/*.md' }] });
  const grant = { ...GARDEN, projectId: path, path, team: ['kai'] };
  const { tasks, quiet } = startErrandCompany({ roster: [kai], grants: [grant] });
  await expect
    .poll(
      () => {
        // Writes again at each poll, since the watcher may not be listening yet at the first. The
        // random content makes each write a real change. The .txt file does not match the pattern,
        // and the reason must not name it.
        write({ 'docs/a/one.md': String(Math.random()), 'docs/two.txt': '2' });
        return tasks.length;
      },
      { timeout: 20_000, interval: 300 },
    )
    .toBeGreaterThan(0);
  await quiet();
  expect(tasks[0]?.reason).toBe('Changed: docs/a/one.md');
});

test('an errand that needs the user ends, and goes on with the answer', async () => {
  const { log, tasks, event, invoke, quiet } = startErrandCompany({
    ...{ roster, grants: [{ ...GARDEN, team: TEAM, duties: [duty('tests', 'weekly')] }] },
    // Without an answer from the user the agent asks, and with one it finishes, so each of the two
    // runs is told apart by what it gets.
    says: ({ userReply }) =>
      userReply
        ? { reply: `Done: ${userReply}` }
        : { actions: [{ type: 'ask_user', question: 'Which links?\nAll?' }] },
  });
  await invoke(IPC.hq.runAgent, { agentId: 'ines', projectId: GARDEN.projectId });
  const { item } = await event('inbox.added');
  // The title is the first line of the question, and the body keeps all of it.
  expect(item).toMatchObject({
    kind: 'question',
    title: 'Which links?',
    body: 'Which links?\nAll?',
  });
  expect(item.id).toMatch(/^inbox-auto-/);
  // The run has ended while the question is open, so nobody is kept busy by waiting.
  expect(log().office().agents.ines?.phase).toBe('done');
  await invoke(IPC.hq.answer, { itemId: item.id, text: 'Those of the blog' });
  await quiet();
  // The answer makes the same errand due again, which takes a second run.
  expect(tasks).toHaveLength(2);
  expect((await event('inbox.added')).item).toMatchObject({ body: 'Done: Those of the blog' });
  // The exchange with the user is removed together with the errand it belonged to.
  expect(log().names('questions:')).toEqual([]);
});
