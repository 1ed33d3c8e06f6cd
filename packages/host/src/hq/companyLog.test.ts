/*
 * Checks that a company's log survives closing, a full disk and damage to its file. The tests fill
 * a log with invented tickets, close it, open it again and compare the office and the numbers of
 * the events. For what `CompanyLog` does not offer, they change `company.db` themselves, over a
 * second connection or by writing bytes into it. The last test goes through a test host, to see
 * what pages are told when the folder cannot be made.
 */
import {
  closeSync,
  openSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import { IPC, STARTER_TEAM } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { startTestHost } from '../test/testHost';
import { type CompanyLog, companyFolder, type News, openCompanyLog } from './companyLog';
import { startHq } from './startHq';

const agentId = 'arda';
const [{ model }] = STARTER_TEAM as [(typeof STARTER_TEAM)[number]];
/** What happens on the way of one ticket. */
const story = (number: number): News[] => [
  {
    kind: 'ticket.created',
    ticket: { id: `t${number}`, key: `T-${number}`, title: `${number}`, projectId: 'p' },
  },
  {
    kind: 'run.started',
    agentId,
    runId: `r${number}`,
    reason: `T-${number}`,
    projectId: 'p',
    model,
  },
  ...Array.from(
    { length: 20 },
    (_, file): News => ({
      ...{
        kind: 'run.phase',
        agentId,
        runId: `r${number}`,
        phase: 'editing',
        detail: `${file}.ts`,
      },
    }),
  ),
  { kind: 'run.usage', agentId, runId: `r${number}`, tokens: 10, costUsd: 0.1, projectId: 'p' },
  {
    kind: 'crew.message',
    message: { id: `m${number}`, from: agentId, to: 'all', kind: 'status', body: 'Done' },
  },
  {
    kind: 'inbox.added',
    item: { id: `i${number}`, kind: 'patch', agentId, title: 'Done', body: 'diff'.repeat(50) },
  },
  { kind: 'ticket.moved', ticketId: `t${number}`, stage: 'done', actor: agentId },
];
/**
 * The roster comes first, so the office knows the people before their events arrive. Each story is
 * 26 events in one write, so 150 of them make 3900, more than the 3000 that a live office keeps.
 */
function fill(log: CompanyLog, from: number, to: number) {
  log.write([], { roster: STARTER_TEAM });
  for (let number = from; number <= to; number += 1) log.write(story(number));
}
/**
 * A copy by way of JSON, which later writes cannot change.
 */
const plain = (value: unknown) => JSON.parse(JSON.stringify(value));

test('a company opens as it was closed, and like one that is read from its first event', () => {
  const stateDir = temporaryFolder();
  let log = openCompanyLog(stateDir);
  fill(log, 1, 150);
  const before = plain(log.office());
  log.close();
  log = openCompanyLog(stateDir);
  expect(plain(log.office())).toEqual(before);
  fill(log, 151, 160);
  const after = plain(log.office());
  log.close();

  const database = new Database(join(companyFolder(stateDir), 'company.db'));
  // Without a stored office, the next opening has to fold the whole log from its first event.
  database.exec('DELETE FROM office');
  database.close();
  log = openCompanyLog(stateDir);
  expect(plain(log.office())).toEqual(after);
  log.close();
});

test('what a full disk has refused has not happened, and is complete as soon as there is room', () => {
  const stateDir = temporaryFolder();
  let log = openCompanyLog(stateDir);
  fill(log, 1, 60);
  const disk = new Database(join(companyFolder(stateDir), 'company.db'));
  // Each write fails half way.
  for (const [table, last] of [
    ['records', 'skills'],
    ['office', 'summary'],
  ]) {
    // `write` stores the events, then `paused`, then `skills`. The refusal comes at the last of
    // them, so everything before it has to be rolled back.
    disk.exec(`CREATE TRIGGER full_${table} BEFORE INSERT ON ${table} WHEN NEW.name = '${last}'
      BEGIN SELECT RAISE(ABORT, 'disk is full'); END`);
  }
  const before = plain([log.office(), log.lastSeq()]);
  expect(() => log.write(story(61), { paused: true, skills: [] })).toThrow('disk is full');
  // Memory must not run ahead of the disk either, so `paused` is still unknown here.
  expect([plain([log.office(), log.lastSeq()]), log.record('paused')]).toEqual([before, undefined]);
  log.close();

  log = openCompanyLog(stateDir);
  disk.exec('DROP TRIGGER full_records; DROP TRIGGER full_office');
  disk.close();
  // The same story again. It takes the numbers that the refused write would have had, so a row
  // left over from that one would collide with it.
  log.write(story(61), { paused: true, skills: [] });
  const after = plain(log.office());
  log.close();
  log = openCompanyLog(stateDir);
  expect([plain(log.office()), log.record('paused')]).toEqual([after, true]);
  log.close();
});

test('of a damaged log, the rest is kept and has no gaps in its numbers', () => {
  const stateDir = temporaryFolder();
  let log = openCompanyLog(stateDir);
  fill(log, 1, 400);
  const lastSeq = log.lastSeq();
  log.close();
  const path = join(companyFolder(stateDir), 'company.db');
  const file = openSync(path, 'r+');
  const middle = Math.floor(statSync(path).size / 2);
  // The beginning and the end of the file stay whole, so there are rows to save on both sides of
  // the damage.
  writeSync(file, Buffer.alloc(200_000, 'damage'), 0, 200_000, middle);
  closeSync(file);

  log = openCompanyLog(stateDir);
  // A count of -1 means no limit. Reading stops at the damage and leaves a mark beside the
  // database, which makes the next opening save the rest into a new one.
  expect(log.eventsAfter(0, -1).length).toBeLessThan(lastSeq);
  log.close();
  log = openCompanyLog(stateDir);
  expect(log.recoveryError).toMatch(/^The company's records were damaged/);
  // Events that were lost have blank ones in their places, so the numbers run from 1 to 10400 as
  // before.
  expect(log.eventsAfter(0, -1).map(({ seq }) => seq)).toEqual(
    Array.from({ length: lastSeq }, (_, index) => index + 1),
  );
  expect(log.office().tickets.length).toBeGreaterThan(200);
  expect(readdirSync(companyFolder(stateDir)).join()).toContain('company.db.unreadable');
  log.close();
});

test('a company that cannot be opened says why, and opens as soon as it can', async () => {
  const stateDir = temporaryFolder();
  // A file stands where the folder should be, so `mkdirSync` throws.
  writeFileSync(companyFolder(stateDir), 'in the way');
  const { invoke } = startTestHost({ stateDir, services: [(core) => startHq(core)] });
  expect(await invoke(IPC.hq.getState)).toMatchObject({ backendError: expect.any(String) });
  rmSync(companyFolder(stateDir));
  // The host is still the same one, so the company is opened by a later request and needs no
  // restart.
  expect(await invoke(IPC.hq.getState)).toMatchObject({ lastSeq: 0, agents: [] });
});
