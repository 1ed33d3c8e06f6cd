/*
 * Takes tickets through a whole company, with scripted people working on git repositories. Each
 * test starts a company of its own, files a ticket, waits for a stage or an inbox item, and then
 * decides as the user would through the IPC calls. What counts is checked from outside: the
 * ticket's history, the inbox, and the files, commits and branches of the project. The fixed keys
 * such as T-1 rely on the fresh company, where the first ticket filed gets that key.
 */
import { existsSync, readdirSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { done, IPC } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import type { Script } from '../test/scriptedPeople';
import { grantOf, startCompany } from '../test/testCompany';

/**
 * For the one poll that waits until a conflict has been solved, which takes several runs of the
 * developer.
 */
const SLOW = { timeout: 55_000 };
/**
 * The item's id is built from the ticket's, so this fits the first change offered for T-1.
 */
const APPLY = { itemId: 'inbox-hq#T-1', decision: 'applied' } as const;
/** Straight to one person, without a plan and checks. */
const AT_ONCE = { direct: 'arda', picked: { reviewer: 'none', tester: 'none' } };
/**
 * The string is a shell script for the developer. It adds the line only if it is missing, so a
 * repeated run still leaves exactly one added line.
 */
const plantPeas: Script = (role) =>
  role === 'developer' ? 'grep -s peas notes.md || echo peas >> notes.md' : undefined;

test('a sentence becomes a change that waits for the user, and is in the project after "Apply"', async () => {
  const { path, git, commit } = repository();
  commit({ 'notes.md': 'beans\n' });
  const company = startCompany(grantOf(path), plantPeas);
  expect(await company.file('Plant peas')).toEqual({ success: true });

  const { detail } = await company.reaches('T-1', 'awaiting-approval');
  expect(detail).toMatchObject({
    files: [{ path: 'notes.md', added: 1, removed: 0 }],
    signOff: { verdict: 'approve' },
    inboxItemId: 'inbox-hq#T-1',
  });
  // Until the user decides, their own working tree must stay untouched.
  expect(git('status', '--short')).toBe('');

  expect(await company.invoke(IPC.hq.decide, APPLY)).toEqual({ success: true });
  expect((await company.ticket('T-1')).stage).toBe('done');
  expect(readFileSync(join(path, 'notes.md'), 'utf8')).toBe('beans\npeas\n');
  // The empty status shows that files, index and new commit agree after the change was applied.
  expect([git('log', '-1', '--format=%s'), git('status', '--short')]).toEqual([
    'T-1 · Plant peas',
    '',
  ]);
  // Polled, because the tidying may still be under way when the ticket is already done.
  await expect.poll(() => git('branch', '--list', 'hq/*')).toBe('');
  await expect.poll(() => existsSync(join(path, '.git/worktrees'))).toBe(false);
});

test('work goes on by itself when the disk was full', async () => {
  const { path, commit } = repository();
  commit({ 'notes.md': 'beans\n' });
  const stateDir = temporaryFolder();
  let disk: Database.Database | undefined;
  // Stands in for a full disk: the database refuses every new event except the start of a run.
  // Runs can therefore begin, but nothing that follows them can be recorded. It may be called
  // twice, hence the reused connection and IF NOT EXISTS.
  const fillDisk = () => {
    disk ??= new Database(join(stateDir, 'hq/company.db'));
    disk.exec(`CREATE TRIGGER IF NOT EXISTS full BEFORE INSERT ON events WHEN NEW.kind <> 'run.started'
      BEGIN SELECT RAISE(ABORT, 'disk is full'); END`);
  };
  let builds = 0;
  const company = startCompany(
    grantOf(path),
    (role, task) => {
      // Builds 1 and 2 fill the disk before they do their work; from the third on, nothing does.
      if (role === 'developer' && ++builds < 3) fillDisk();
      return plantPeas(role, task);
    },
    stateDir,
  );
  await company.file('Plant peas', AT_ONCE);
  await expect.poll(() => builds).toBeGreaterThan(0);
  // Leaves the company some time with the full disk before there is room again.
  await pause(200);
  disk?.exec('DROP TRIGGER full');
  disk?.close();
  // The ticket got through by itself, and its last entry carries no note of trouble.
  expect((await company.reaches('T-1', 'awaiting-approval')).history.at(-1)?.note).toBe(undefined);
});

test('a part comes back with what reviewer, tester and lead say, until they are content', async () => {
  const { path, commit } = repository();
  commit({ 'app.js': '' });
  const notes: (string | undefined)[] = [];
  // Holds as long as this role's "no" has not reached the developer. Once the notes contain
  // "reviewer says no", the reviewer is content and the tester is the next to object.
  const back = (role: string, text = '') => !notes.includes(`${role} says no`) && text;
  const company = startCompany(grantOf(path), async (role, { brief }) => {
    if (role === 'developer') {
      // The reviewer's and the tester's words are read from the came-back block. The lead's are
      // looked for after a "·" elsewhere in the brief.
      const came = /<came-back>\n(.*)\n<\/came-back>/.exec(brief)?.[1];
      const asked = /· (lead says no)/.exec(brief)?.[1];
      notes.push(came ?? asked);
      // Adds a line at every run, so each round brings a real change to check.
      return `echo 'work();' >> app.js` as never;
    }
    const isBack = role !== 'planner' && back(role, brief);
    return isBack
      ? [{ type: 'verdict', verdict: 'changes', comments: [`${role} says no`] }]
      : (undefined as never);
  });
  await company.file('Work');
  const { history, reviewRounds } = await company.reaches('T-1', 'awaiting-approval');
  // Four builds: the first without any remark, then one for each "no", in the order in which the
  // work is checked.
  expect(notes).toEqual([undefined, 'reviewer says no', 'tester says no', 'lead says no']);
  // Only the lead's "no" shows in the whole ticket, so it counts one round. The other two belong
  // to the history of the part.
  expect([history.map(({ stage }) => stage), reviewRounds]).toEqual([
    ['planning', 'in-progress', 'changes-requested', 'in-progress', 'awaiting-approval'],
    1,
  ]);
  const part = await company.ticket('T-1.1');
  expect(part.history.map(({ stage }) => stage)).toEqual([
    ...['ready', 'in-progress', 'in-review', 'changes-requested', 'in-review', 'in-qa'],
    ...['qa-failed', 'in-review', 'in-qa', 'done'],
  ]);
});

/**
 * Gives only the path; a test that also needs git or commits calls `repository` with it again.
 */
function committed(): string {
  const { path, commit } = repository();
  commit({ 'notes.md': 'beans\n' });
  return path;
}

test('a change that no longer fits is brought up to date by the team', async () => {
  const path = committed();
  const { git, commit } = repository(path);
  // Who forgets the marks of the conflict gets the work back.
  const company = startCompany(grantOf(path), (role, { brief }) => {
    if (role !== 'developer') return undefined;
    // Only a brief that complains about leftover marks gets the script that deletes them. Every
    // other run of the developer, also the first one on the conflict, just appends "peas".
    const solves = brief.includes('Marks of a conflict are left in notes.md.');
    return solves ? 'sed -i "/^[<=>]/d" notes.md' : 'echo peas >> notes.md';
  });
  await company.file('Plant peas');
  await company.reaches('T-1', 'awaiting-approval');
  // Adds "corn" where the waiting change adds "peas", so the two conflict.
  commit({ 'notes.md': 'beans\ncorn\n' });
  await company.invoke(IPC.hq.decide, APPLY);
  // The decision did not put the change in; the office names the file that is in the way.
  expect((await company.office())?.unapplied).toMatchObject({
    [APPLY.itemId]: { files: ['notes.md'] },
  });

  const ticketId = 'hq#T-1';
  expect(await company.invoke(IPC.hq.requestChanges, { ticketId, sync: true })).toEqual(done);
  // The second item is the change offered anew, and its id ends in "-r2".
  await expect.poll(async () => (await company.office())?.inbox.length, SLOW).toBe(2);
  const again = { ...APPLY, itemId: 'inbox-hq#T-1-r2' };
  expect(await company.invoke(IPC.hq.decide, again)).toEqual(done);
  // Sorted, because only the lines matter here and not how the conflict was ordered. The empty
  // string comes from the line break at the end.
  expect(readFileSync(join(path, 'notes.md'), 'utf8').split('\n').sort()).toEqual(
    ['', 'beans', 'corn', 'peas', 'peas'], // the second one is the scripted developer's
  );
  // The newest comes first: one commit for the ticket on top of the two made by the test, and no
  // merge commit.
  expect(git('log', '--format=%s')).toBe('T-1 · Plant peas\nnotes.md\nnotes.md');
});

test('a stopped ticket leaves nothing behind, and starts again under a new key', async () => {
  const path = committed();
  const { git } = repository(path);
  // Leaves a file behind and then sleeps, so the stop hits a run in the middle of its work.
  const company = startCompany(grantOf(path), (role) =>
    role === 'developer' ? 'touch half; sleep 30' : undefined,
  );
  await company.file('Plant peas', { urgent: true, ...AT_ONCE });
  const phase = async () => (await company.office())?.agents.arda?.phase;
  await expect.poll(phase).toBe('waking');
  expect(await company.invoke(IPC.hq.stopAgent, 'arda')).toEqual(done);
  // The actor tells a stop by the user from one by the company, which is recorded as "system".
  expect([await phase(), (await company.ticket('T-1')).history.at(-1)?.actor]).toEqual([
    'idle',
    'user',
  ]);
  await expect.poll(() => git('branch', '--list', 'hq/*')).toBe('');
  expect(await company.invoke(IPC.hq.retryTicket, 'hq#T-1')).toEqual(done);
  // The old ticket stays and points to its successor, which takes over the person and the urgency.
  expect(await company.ticket('T-1')).toMatchObject({ startedAgainAs: 'T-2' });
  expect(await company.reaches('T-2', 'in-progress')).toMatchObject({
    assignee: 'arda',
    detail: { urgent: true },
  });
});

test('a change comes from whoever built it, and not from the last who checked it', async () => {
  const company = startCompany(grantOf(committed()), plantPeas);
  // Unlike `AT_ONCE`, this does not turn off reviewer and tester, so others may have worked on the
  // ticket after arda.
  await company.file('Plant peas', { direct: 'arda' });
  await company.reaches('T-1', 'awaiting-approval');
  const { inbox = [] } = (await company.office()) ?? {};
  expect(inbox[0]).toMatchObject({ kind: 'patch', agentId: 'arda' });
});

test('a paused company goes on where it stopped', async () => {
  const company = startCompany(grantOf(committed()), (role) =>
    role === 'developer' ? 'sleep 0.5; echo peas >> notes.md' : undefined,
  );
  await company.file('Plant peas', AT_ONCE);
  const arda = async () => (await company.office())?.agents.arda;
  await expect.poll(async () => (await arda())?.phase).toBe('waking');
  const { runId } = (await arda()) ?? {};
  await company.invoke(IPC.hq.setPaused, true);
  // Outlasts the script's half second, so a run that was not held would be over by now.
  await pause(700);
  expect(await arda()).toMatchObject({ phase: 'paused', runId });
  await company.invoke(IPC.hq.setPaused, false);
  const { detail } = await company.reaches('T-1', 'awaiting-approval');
  expect(detail.files).toEqual([{ path: 'notes.md', added: 1, removed: 0 }]);
  // The same run id before, during and after the pause shows that the run was continued and not
  // begun anew.
  expect(await arda()).toMatchObject({ phase: 'done', runId });
});

test('a question holds the ticket until the user has answered', async () => {
  // Asks as long as there is no reply, and does nothing more once there is one.
  const company = startCompany(grantOf(committed()), async (_, { userReply }) =>
    userReply ? [] : [{ type: 'ask_user', question: 'Which peas?' }],
  );
  await company.file('Plant peas', AT_ONCE);
  const question = async () => (await company.office())?.inbox[0];
  await expect.poll(question).toMatchObject({ kind: 'question', title: 'T-1 · Which peas?' });
  const itemId = (await question())?.id ?? '';
  // An open question does not move the ticket to another stage.
  expect((await company.ticket('T-1')).stage).toBe('in-progress');
  expect(await company.invoke(IPC.hq.answer, { itemId, text: 'Sweet ones' })).toEqual(done);
  // Nothing was changed, so there is only a report.
  await company.reaches('T-1', 'awaiting-approval');
  const report = { itemId: 'inbox-hq#T-1', decision: 'applied' } as const;
  // The answered question keeps its place in the inbox, so the report is the second item.
  expect((await company.office())?.inbox[1]).toMatchObject({ id: report.itemId, kind: 'report' });
  expect(await company.invoke(IPC.hq.decide, report)).toEqual(done);
  expect((await company.ticket('T-1')).stage).toBe('done');
});

test.each([
  ['what fails again and again', {}, 'false', /^Needs you — The script failed/],
  [
    'the limit of a project',
    { budgetUsdPerDay: 0.01 },
    'true',
    /^Needs you — .* daily spending limit$/,
  ],
])('%s stops a ticket, and the note says so', async (_, grant, script, note) => {
  // `false` makes each of the developer's runs fail. `true` succeeds, so in the second case it is
  // the budget that ends the ticket.
  const company = startCompany(grantOf(committed(), grant), (role) =>
    role === 'developer' ? script : undefined,
  );
  await company.file('Plant peas');
  const { history } = await company.reaches('T-1', 'stopped');
  expect(history.at(-1)).toMatchObject({ actor: 'system', note: expect.stringMatching(note) });
});

test('while something is tried again, its person says why it stands still', async () => {
  const company = startCompany(grantOf(committed()), (role) =>
    role === 'developer' ? 'false' : undefined,
  );
  await company.file('Plant peas');
  await company.reaches('T-1', 'stopped');
  const { events } = await company.invoke(IPC.hq.getState);
  // The stopped ticket alone would not show this: the reason has to be told already with the first
  // stalled run.
  const stalled = events.filter(({ kind }) => kind === 'run.stalled');
  expect(stalled[0]).toMatchObject({ reason: expect.stringContaining('The script failed') });
});

test('a project whose folder has vanished stops its tickets', async () => {
  const path = committed();
  const company = startCompany(grantOf(path), plantPeas);
  await company.file('Plant peas', AT_ONCE);
  await company.reaches('T-1', 'awaiting-approval');
  // Moved only after the change is waiting, so both an old ticket and a new one meet the missing
  // folder.
  renameSync(path, `${path}-moved`);
  const error = `The folder "${path}" does not exist any more.`;
  expect(await company.invoke(IPC.hq.decide, APPLY)).toEqual({ success: false, error });
  await company.file('Plant corn');
  const { history } = await company.reaches('T-2', 'stopped');
  expect(history.at(-1)?.note).toBe(`Needs you — ${error}`);

  const trees = () => readdirSync(join(company.stateDir, 'hq/worktrees'));
  // T-2 was stopped before a working tree was made for it, while T-1 still has its own.
  expect(trees()).toEqual(['hq-T-1']);
  await company.invoke(IPC.hq.cancelTicket, (await company.ticket('T-1')).ref.id);
  // Cancelling clears the tree away although the project's folder is gone.
  await expect.poll(trees).toEqual([]);
});

test('a reset leaves the projects alone, and nothing of the company in them', async () => {
  const { path, git, commit } = repository();
  commit({ 'notes.md': 'beans\n' });
  // A branch of the user's own under the same prefix, which the reset must not take for one of the
  // company's.
  git('branch', 'hq/mine');
  // The long sleep keeps a run going while the reset takes place.
  const company = startCompany(grantOf(path), (role) =>
    role === 'developer' ? 'echo peas >> notes.md; sleep 60' : undefined,
  );
  await company.file('Plant peas');
  await company.reaches('T-1.1', 'in-progress');
  // Waits until the company has left something in the project, or the checks below would prove
  // nothing.
  await expect.poll(() => git('branch', '--list', 'hq/T-*')).toContain('hq/T-1');
  expect(await company.invoke(IPC.hq.reset)).toEqual(done);
  expect(await company.invoke(IPC.hq.getState)).toMatchObject({ agents: [], lastSeq: 0 });
  expect(git('branch', '--list', 'hq/*').trim()).toBe('hq/mine');
  // One line is the project's own working tree, so none of the company's is left.
  expect(git('worktree', 'list').split('\n')).toHaveLength(1);
});

test.each([
  ['ines', 'reads'],
  ['arda', 'builds'],
])('a question to %s, who %s, is answered with a report and needs no review', async (direct) => {
  const { path, commit } = repository();
  commit({ 'notes.md': 'beans\n' });
  // No script is passed, so the people give their default answers.
  const company = startCompany(grantOf(path));
  await company.file('Which beans?', { direct });
  const { history } = await company.reaches('T-1', 'awaiting-approval');
  // Neither planning nor a review or test appears between the work and the report.
  expect(history.map(({ stage }) => stage)).toEqual(['in-progress', 'awaiting-approval']);
  const item = (await company.office())?.inbox.at(-1);
  expect(item).toMatchObject({
    kind: 'report',
    agentId: direct,
    body: expect.stringMatching(/ is done/),
  });
  // A report is closed with the same decision as a change.
  await company.invoke(IPC.hq.decide, APPLY);
  expect((await company.ticket('T-1')).stage).toBe('done');
});
