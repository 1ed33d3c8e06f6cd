import { createHash } from 'node:crypto';
import { relative, sep } from 'node:path';
import {
  createTurns,
  dutyTrigger,
  feedEventId,
  globToRegExp,
  isSpaceRoom,
  isWithinFolder,
  matchFeed,
  messageOf,
  type ProjectGrant,
  type StaffAgent,
  type Stop,
  stopAll,
  type WorkspaceFeedEvent,
} from '@brenvik/shared-types';
import { watchFolder } from '../../files/watchFolder';
import { watchRepository } from '../../git/watchRepository';
import type { HostCore } from '../../hostCore';
import type { CompanyLog } from '../companyLog';
import type { Outcome } from '../engine';
import { gather } from '../gather';
import { companyOf, folderOf, homeOf, rosterOf } from '../people';
import { callAgent, callForDuty } from './callAgent';
import { commitsSince, headMoves } from './commits';

/** Files that the company has just put into a project are not news to it. */
const OWN_CHANGE_MS = 10_000;

const short = (...parts: readonly unknown[]) =>
  createHash('sha256').update(JSON.stringify(parts)).digest('hex').slice(0, 16);

const worksIn = (log: CompanyLog, agent: StaffAgent, { projectId, team }: ProjectGrant) =>
  team.includes(agent.id) || homeOf(log, agent)?.projectId === projectId;

const projects = (log: CompanyLog) =>
  companyOf(log).grants.filter((grant) => !isSpaceRoom(grant) && folderOf(grant));

/** Someone who is called already gets no second call. Nobody is called while the company is paused. */
function call(log: CompanyLog, agent: StaffAgent, grant: ProjectGrant, cause: string, why: string) {
  const id = `event-${short(agent.id, grant.projectId, cause)}`;
  if (log.record('paused') || log.record(`errand:${id}`)) return;
  const text = [agent.description, why].filter(Boolean).join('\n\n');
  const { news = [], records } = callAgent(log, agent, { id, why, text }, grant);
  log.write(news, records);
}

/** The tickets that the company puts into a project now, or has just put there. */
function ownChanges(log: CompanyLog, { projectId }: ProjectGrant) {
  const now = Date.now() - log.origin();
  return log.office().tickets.filter(({ ref, stage, history, updatedAt }) => {
    if (ref.projectId !== projectId || ref.parentId) return false;
    if (stage === 'done') return now - updatedAt < OWN_CHANGE_MS;
    return log.record(`ticket:${ref.id}`)?.accepted === `${ref.id}:${history.length}`;
  });
}

/** What happened in the user's workspace. Agents work elsewhere, so their own failures call nobody. */
function hearFeed(log: CompanyLog, event: WorkspaceFeedEvent) {
  for (const agent of rosterOf(log)) {
    for (const trigger of agent.triggers) {
      const found =
        trigger.kind === 'feed'
          ? matchFeed(feedEventId(trigger.match) ?? '', event)
          : trigger.kind === 'git'
            ? matchGit(trigger.event, event)
            : undefined;
      const grant =
        found &&
        projects(log).find(
          (one) => isWithinFolder(found.dir, folderOf(one) ?? '') && worksIn(log, agent, one),
        );
      if (!grant || (event.kind === 'git-op' && ownChanges(log, grant).length > 0)) continue;
      call(log, agent, grant, JSON.stringify(trigger), found.reason);
    }
  }
}

/** A commit shows in the repository, whoever makes it. The other operations are heard of. */
function matchGit(name: string, event: WorkspaceFeedEvent) {
  const isIt =
    event.kind === 'git-op' && event.success && event.label.startsWith(`${name} `.trim());
  return isIt && name !== 'commit'
    ? { dir: event.projectPath, reason: `git ${event.label}` }
    : undefined;
}

interface CommitCause {
  readonly id: string;
  readonly wake: (log: CompanyLog, cause: string, words: string) => Outcome;
}

/** Who is called when a project has a new commit. */
function commitCauses(log: CompanyLog, grant: ProjectGrant): readonly CommitCause[] {
  const { projectId, duties = [] } = grant;
  return [
    ...duties
      .filter((duty) => duty.on && dutyTrigger(duty).kind === 'git')
      .map((duty) => ({
        id: `change-${short(projectId, duty.id)}`,
        wake: (now: CompanyLog, cause: string) => callForDuty(now, grant, duty, cause),
      })),
    ...rosterOf(log)
      .filter(
        (agent) =>
          worksIn(log, agent, grant) &&
          agent.triggers.some(
            ({ kind, ...rest }) => kind === 'git' && 'event' in rest && rest.event === 'commit',
          ),
      )
      .map((agent) => ({
        id: `change-${short(projectId, agent.id)}`,
        wake(now: CompanyLog, id: string, words: string) {
          const text = `${agent.description}\n\nThere is a new commit: ${words}`.trim();
          return callAgent(now, agent, { id, why: 'A new commit', text }, grant);
        },
      })),
  ];
}

/**
 * Calls those who wait for a commit. Each of them has its own mark in the history, so what came while it was busy is
 * found afterwards. What the company has built without a request calls nobody, or it would keep itself at work.
 */
export async function lookAtCommits(log: CompanyLog, projectId: string): Promise<void> {
  const find = () => projects(log).find((grant) => grant.projectId === projectId);
  const folder = folderOf(find());
  const moves = folder ? await headMoves(folder) : [];
  const grant = find();
  const newest = moves[0];
  if (!grant || !newest) return;

  const own = new Set(
    log.names('ticket:').flatMap((name) => {
      const file = log.record(name);
      return file?.isOwnIdea && file.applied ? [file.applied] : [];
    }),
  );
  const marks = log.record(`commits:${projectId}`) ?? {};
  const acts = gather(log);
  const next: Record<string, string> = {};
  for (const { id, wake } of commitCauses(log, grant)) {
    const mark = marks[id];
    const isWaiting = log.names('errand:').some((name) => name.startsWith(`errand:${id}-`));
    next[id] = mark && isWaiting ? mark : newest.id;
    if (!mark || isWaiting || log.record('paused')) continue;
    const [commit] = commitsSince(moves, mark).filter((move) => !own.has(move.commit));
    if (commit) acts.add(wake(acts.log, `${id}-${commit.commit.slice(0, 12)}`, commit.words));
  }
  const { news = [], records } = acts.outcome();
  if (JSON.stringify(next) === JSON.stringify(marks)) return;
  log.write(news, { ...records, [`commits:${projectId}`]: next });
}

function lookAtFiles(log: CompanyLog, grant: ProjectGrant, changed: ReadonlySet<string>) {
  const folder = folderOf(grant) ?? '';
  const own = new Set(
    ownChanges(log, grant).flatMap(({ detail }) => (detail.files ?? []).map(({ path }) => path)),
  );
  const paths = [...changed]
    .map((path) => relative(folder, path).split(sep).join('/'))
    .filter((path) => path && !own.has(path));
  for (const agent of rosterOf(log)) {
    if (!worksIn(log, agent, grant)) continue;
    for (const trigger of agent.triggers) {
      if (trigger.kind !== 'file') continue;
      const glob = globToRegExp(trigger.glob);
      const hits = paths.filter((path) => glob.test(path));
      if (hits.length > 0)
        call(log, agent, grant, trigger.glob, `Changed: ${hits.slice(0, 5).join(', ')}`);
    }
  }
}

/** Follows the workspace for everyone whose work begins with something that happens there. */
export function startTriggers({ events }: Pick<HostCore, 'events'>, log: CompanyLog): Stop {
  const watches = new Map<string, Stop>();
  const inTurn = createTurns();
  const look = (projectId: string) =>
    void inTurn(() => lookAtCommits(log, projectId)).catch((error) =>
      console.error(`[hq] ${messageOf(error)}`),
    );

  /** A folder is watched only while somebody waits for something in it. */
  function arm() {
    const wanted = new Map<string, () => Stop>();
    for (const grant of projects(log)) {
      const { projectId } = grant;
      const folder = folderOf(grant) ?? '';
      if (commitCauses(log, grant).length > 0) {
        // Someone who is new here waits for the commits from now on.
        look(projectId);
        wanted.set(`commits ${folder}`, () =>
          watchRepository(folder, (kinds) => {
            if (kinds.includes('head')) look(projectId);
          }),
        );
      }
      const waits = rosterOf(log).some(
        (agent) => worksIn(log, agent, grant) && agent.triggers.some(({ kind }) => kind === 'file'),
      );
      if (waits) {
        wanted.set(`files ${folder}`, () =>
          watchFolder(folder, (paths) => {
            const current = projects(log).find((one) => one.projectId === projectId);
            if (current) lookAtFiles(log, current, paths);
          }),
        );
      }
    }
    for (const [name, stop] of watches) {
      if (wanted.has(name)) continue;
      watches.delete(name);
      stop();
    }
    for (const [name, start] of wanted) if (!watches.has(name)) watches.set(name, start());
  }

  arm();
  return stopAll([
    () => {
      for (const stop of watches.values()) stop();
    },
    events.subscribe(({ channel, args }) => {
      if (channel === 'assistant:feedEvent') hearFeed(log, args[0] as WorkspaceFeedEvent);
    }),
    log.onWrite(({ records }) => {
      if (records.includes('company') || records.includes('roster')) arm();
      // Whoever is done with one commit may have missed another.
      const isDone = records.some((name) => name.startsWith('errand:change-') && !log.record(name));
      if (isDone) for (const { projectId } of projects(log)) look(projectId);
    }),
  ]);
}
