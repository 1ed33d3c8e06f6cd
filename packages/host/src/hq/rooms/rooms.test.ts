/*
 * Runs the room's steps in a test company whose agents are played by `says`, with real files in
 * temporary folders. The tests file a ticket, wait for news or for a change on disk, and then look
 * at the folder. They cover the whole way to a delivered report, the two ways of undoing a
 * ticket's work, and a run that begins again after a restart.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { IPC, type OfficeTicket, type ProjectGrant } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { GARDEN, person, startErrandCompany } from '../../test/errandCompany';
import { fileTickets } from '../acts/fileTickets';
import type { AgentTask } from '../askAgent';
import type { CompanyLog } from '../companyLog';
import { recordAs } from '../records';
import { moved } from '../steps/ticketStep';

const NEWS: ProjectGrant = {
  ...{ ...GARDEN, projectId: 'space-news-1', name: 'News', kind: 'space' },
  team: ['wim', 'eva'],
};
/**
 * Only eva is set to review, so wim makes the files and she looks them over.
 */
const roster = [person('wim', { mode: 'edit' }), person('eva', { mode: 'edit', reviews: true })];
const SLOW = { timeout: 20_000 };
const approve = { type: 'verdict', verdict: 'approve' };

const file = (log: CompanyLog, title: string) => {
  const { news, records } = fileTickets(log, [
    { projectId: NEWS.projectId, title, description: 'Short', prefer: ['wim'] },
  ]);
  log.write(news, records);
};
const ticketOf = (log: CompanyLog, key: string) =>
  log.office().tickets.find(({ ref }) => ref.key === key) as OfficeTicket;
/**
 * Relies on the reason that lookOver passes, such as `T-1 review`; the doer's turn has the bare
 * key.
 */
const isReview = ({ reason }: AgentTask) => reason.endsWith('review');

test('the doer makes files in the room, somebody else reads them, and the user gets a report with the files', async () => {
  const [path, folder] = [temporaryFolder(), temporaryFolder()];
  writeFileSync(join(path, 'style.md'), 'Short sentences');
  writeFileSync(join(folder, 'may.md'), 'Mine');
  // The first review asks for changes and the second approves, which gives the four tasks expected
  // below.
  let reviews = 0;
  const { log, event, tasks, invoke } = startErrandCompany({
    ...{ roster, grants: [{ ...NEWS, path, folders: [{ path: folder, write: true }] }] },
    says(task) {
      if (isReview(task)) {
        reviews += 1;
        const back = { type: 'verdict', verdict: 'changes', comments: ['Too long'] };
        return { actions: [reviews === 1 ? back : approve] };
      }
      mkdirSync(join(task.folder, 'drafts'), { recursive: true });
      writeFileSync(join(task.folder, 'drafts/1.txt'), 'x');
      writeFileSync(join(task.folder, 'extra.md'), 'x');
      writeFileSync(join(task.folder, 'may.md'), `News ${tasks.length}`);
      return { reply: 'It is ready.\n\nTwo pages.' };
    },
  });
  file(log(), 'News of May');
  const { item } = await event('inbox.added');
  expect(tasks.map(({ agent, reason }) => `${agent.id}: ${reason}`)).toEqual([
    ...['wim: T-1', 'eva: T-1 review', 'wim: T-1', 'eva: T-1 review'],
  ]);
  expect(tasks[2]?.brief).toContain('Too long');
  expect(item).toMatchObject({
    ...{ id: 'inbox-space-hq#T-1', kind: 'report', agentId: 'wim', projectId: NEWS.projectId },
    ...{ title: 'T-1 · News of May', summary: 'It is ready.', task: { title: 'News of May' } },
  });
  // The size of `may.md` is 6 because its text is `News ` and a one-digit count. `style.md` is
  // missing from the list, since it was there before the ticket.
  expect(item.attachments).toEqual([
    { name: 'drafts/1.txt', path: join(path, 'drafts/1.txt'), bytes: 1 },
    { name: 'extra.md', path: join(path, 'extra.md'), bytes: 1 },
    { name: 'may.md', path: join(path, 'may.md'), bytes: 6 },
  ]);
  const { stage, detail } = ticketOf(log(), 'T-1');
  expect([stage, detail.inboxItemId]).toEqual(['awaiting-approval', item.id]);

  // Whoever works there later could put a link in the place of a file.
  const secret = join(temporaryFolder(), 'key');
  // The link is put there after the offer, when `extra.md` is already among the attachments, so
  // only the check at delivery can keep it out.
  writeFileSync(secret, 'secret');
  rmSync(join(path, 'extra.md'));
  symlinkSync(secret, join(path, 'extra.md'));
  log().write([moved(ticketOf(log(), 'T-1'), 'done', { actor: 'user' })]);
  // One entry is the user's own `may.md`, and the other is the copy, which gets another name so
  // that `Mine` survives. The draft lies in a subfolder and is not delivered.
  await expect.poll(() => readdirSync(folder).length).toBe(2);
  expect(readFileSync(join(folder, 'may.md'), 'utf8')).toBe('Mine');
  expect(readdirSync(folder)).not.toContain('extra.md');
  expect(await invoke(IPC.hq.endChat, 'wim')).toEqual({ success: true });
});

test('work that is stopped leaves the room as it was, and so does a ticket that the user takes back', async () => {
  const path = temporaryFolder();
  writeFileSync(join(path, 'list.md'), 'old');
  let hangs = true;
  const { log, event, tasks } = startErrandCompany({
    ...{ roster, grants: [{ ...NEWS, path }] },
    says(task) {
      const { folder, signal } = task;
      if (isReview(task)) {
        if (!hangs) return { actions: [approve] };
        // The review hangs until it is aborted, so the ticket is still in work, with no report
        // offered, when the user stops it.
        return new Promise((_, reject) => signal.addEventListener('abort', reject));
      }
      writeFileSync(join(folder, 'list.md'), 'new');
      writeFileSync(join(folder, 'more.md'), 'new');
      return { reply: 'Ready.' };
    },
  });
  const list = () => readFileSync(join(path, 'list.md'), 'utf8');
  file(log(), 'A list');
  // Two tasks mean that wim has finished and eva's review has begun, so both files are written by
  // now.
  await expect.poll(() => tasks.length, SLOW).toBe(2);
  log().write([moved(ticketOf(log(), 'T-1'), 'stopped', { actor: 'user' })]);
  await expect.poll(list, SLOW).toBe('old');
  // `more.md` did not exist in the first snapshot, so going back means removing it.
  expect(existsSync(join(path, 'more.md'))).toBe(false);

  hangs = false;
  file(log(), 'Another list');
  await event('inbox.added');
  expect(list()).toBe('new');
  // This change comes after the ticket's last snapshot. Taking back must leave this file alone,
  // while `list.md`, which nobody has touched since, becomes `old` again.
  writeFileSync(join(path, 'more.md'), 'changed by the user');
  const name = 'ticket:hq#T-2' as const;
  const stored = log().record(name);
  // The stored room is spread in because taking back needs its `first` and `after`; the flag alone
  // would undo nothing.
  log().write([], recordAs(name, { ...stored, room: { ...stored?.room, isUnwanted: true } }));
  await expect.poll(list, SLOW).toBe('old');
  expect(readFileSync(join(path, 'more.md'), 'utf8')).toBe('changed by the user');
});

test('after a killed service, a run begins again in the room as it was, before anybody else works there', async () => {
  const [path, stateDir] = [temporaryFolder(), temporaryFolder()];
  const grants = [{ ...NEWS, path, team: ['wim', 'zoe'] }];
  const people = [...roster.slice(0, 1), person('zoe')];
  const found: string[][] = [];
  const first = startErrandCompany({
    ...{ roster: people, grants, stateDir },
    says({ folder }) {
      writeFileSync(join(folder, 'half.md'), 'ha');
      // A promise that never settles keeps the run open until the service stops, with `half.md`
      // left in the folder.
      return new Promise(() => {});
    },
  });
  file(first.log(), 'One');
  await expect.poll(() => existsSync(join(path, 'half.md'))).toBe(true);
  first.stop();
  // Only the state folder is handed over, so the people, the grant and the unfinished ticket have
  // to come from what the first company stored.
  const second = startErrandCompany({
    ...{ stateDir },
    async says({ folder, prepare }) {
      // Here this is the `clear` of the doer's turn, which goes back to the snapshot noted before
      // the first run.
      await prepare?.();
      found.push(readdirSync(folder));
      return { reply: 'Ready.' };
    },
  });
  await second.event('inbox.added');
  // One run, which found an empty folder: `half.md` was gone before the work began again.
  expect(found).toEqual([[]]);
});
