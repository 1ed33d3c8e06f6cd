/*
 * Plays a small company from its first ticket to its last, once undisturbed and then many times
 * with a service that is killed at random moments. In live, a simulated user looks at the state,
 * gets the next step from createUser and sends it to the service; when the service has died,
 * another one starts on the same state folder. The events and the project are then boiled down to
 * an outcome that must equal the undisturbed one, and the events are checked against fixed rules.
 * The calm life has to come first, because the others are compared with it.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import {
  type HqCompany,
  type HqSnapshot,
  IPC,
  isResting,
  type OfficeEvent,
  recordOf,
  STARTER_TEAM,
} from '@brenvik/shared-types';
import { answerChat } from '../../packages/host/src/test/chatModel.mjs';
import { startScriptedModel } from '../../packages/host/src/test/scriptedModel.mjs';
import { killAll, type Service, startedBy, startService } from './service';

/**
 * Companies whose service is killed again and again. Each must come out like one that was left in peace. Arguments: the
 * built service, the number of kills, the number of companies at a time, and "plain" for projects without git or "models"
 * for real agents, which ask a scripted model.
 */
const [program = '', kills = '100', atOnce = '3', kind = 'git'] = process.argv.slice(2);
const isPlain = kind === 'plain';
const model = kind === 'models' ? await startScriptedModel(answerChat) : undefined;
const bench = mkdtempSync(join(tmpdir(), 'brenvik-company-'));
/**
 * Kills are planned during a company's first minute only, so that it can finish afterwards. One
 * that is not over after 400 seconds counts as stuck.
 */
const KILLING_MS = 60_000;
const TOO_LONG_MS = 400_000;
const TIDY_MS = 5000;
/**
 * Also marks a limit that was not raised yet: next compares the company's budget with exactly this
 * number before it raises it to 100.
 */
const LIMIT_USD = 0.5;
const VISITORS = model ? 'visitors.js' : 'visitors';
/** What is asked, with the words that the scripted model knows. */
const ORDERS = {
  'Greet in the morning': 'slow, edit text.js, review finds',
  'Count the visitors': `edit ${VISITORS}, test finds`,
  'Paint it red': 'edit paint.js, hang',
};
/**
 * The order matters, since next takes the tickets apart by position as greeting, counter and
 * paint.
 */
const TITLES = Object.keys(ORDERS) as (keyof typeof ORDERS)[];
/** One developer for each area: with a choice, work would fall on whoever is free. */
const TEAM = STARTER_TEAM.filter(({ id }) => !/^(kai|noor|taro)$/.test(id)).map((agent) =>
  model ? { ...agent, model: { provider: 'local', model: 'loopback' } } : agent,
);

type Git = (...args: string[]) => string;
/**
 * A step that is decided but not yet sent. next picks it, and live chooses when to run it and
 * against which service.
 */
type Act = (service: Service) => Promise<unknown>;

/** A project without git is watched through a repository that lies elsewhere. */
function prepareProject(project: string): Git {
  mkdirSync(project, { recursive: true });
  // With these variables git finds its data beside the project, so the project folder itself gets
  // no .git.
  const env = isPlain
    ? { ...process.env, GIT_DIR: `${project}.git`, GIT_WORK_TREE: project }
    : process.env;
  // Without the line end, an empty answer is '' and can be compared as such.
  const git: Git = (...args) =>
    execFileSync('git', args, { cwd: project, encoding: 'utf8', env }).trimEnd();
  git('init', '--quiet', '--initial-branch=main');
  git('config', 'user.name', 'Ada');
  git('config', 'user.email', 'ada@example.com');
  // The test fails while the file visitors says "1 visitors" and passes with the "0 visitors" of
  // the start. A missing file passes too, as grep then finds nothing.
  const manifest = { scripts: { test: 'if grep -s "1 visitors" visitors; then exit 1; fi' } };
  writeFileSync(join(project, 'package.json'), JSON.stringify(manifest));
  writeFileSync(join(project, VISITORS), '0 visitors\n');
  git('add', '--all');
  git('commit', '--quiet', '-m', 'Begin');
  return git;
}

/** Looks at the office and does the next thing that is still to be done, like a person who was interrupted. */
function createUser(git: Git, project: string) {
  // Lives as long as the user does and not the service, so it survives the kills.
  let hasPaused = false;
  /** The number of the last event before the limit was raised. */
  let raisedAt = Number.POSITIVE_INFINITY;
  const grant: HqCompany['grants'][number] = {
    ...{ projectId: project, path: project, name: 'Garden', scope: 'run', budgetUsdPerDay: 0 },
    ...{ team: TEAM.map(({ id }) => id), branches: [], grantedAt: 1 },
  };

  // Derives the step from the snapshot alone wherever it can, and returns the first one that is
  // still open. If a kill swallowed a request, the next snapshot lacks its effect and the same
  // step comes up again. Undefined means that there is nothing to do now.
  function next({ office, paused, company, agents, lastSeq = 0 }: HqSnapshot): Act | undefined {
    if (!office || !company) return undefined;
    const save =
      (dailyBudgetUsd: number): Act =>
      ({ invoke }) =>
        invoke(IPC.hq.saveCompany, { ...company, grants: [grant], dailyBudgetUsd });
    const hired = TEAM.find(({ id }) => !agents.some((agent) => agent.id === id));
    if (hired) return ({ invoke }) => invoke(IPC.hq.saveAgent, hired);
    // The scripted model costs nothing.
    if (!company.dailyBudgetUsd) return save(model ? 100 : LIMIT_USD);

    // Noted when a snapshot shows the pause, not when it was asked for. A pause lost with the
    // service is therefore asked for again.
    hasPaused ||= paused;
    if (paused) return ({ invoke }) => invoke(IPC.hq.setPaused, false);
    // Tickets are recognised by title, so one that was stored just before a kill is not created
    // twice.
    const missing = TITLES.find((title) => !office.tickets.some(({ ref }) => ref.title === title));
    if (missing) {
      const description = model ? ORDERS[missing] : '';
      const ticket = { projectId: project, title: missing, description };
      return ({ invoke }) => invoke(IPC.hq.createTicket, ticket);
    }

    const [greeting, counter, paint] = TITLES.map((title) =>
      office.tickets.find(({ ref }) => ref.title === title),
    );
    const spent = office.usage.reduce((sum, { usd }) => sum + usd, 0);
    const atWork = Object.values(office.agents).filter(
      ({ phase }) => !isResting(phase) && phase !== 'failed',
    );
    // The dot ends the key: "A-1." does not match a reason that starts with "A-10.".
    const isPainting = atWork.some(({ reason }) => reason?.startsWith(`${paint?.ref.key}.`));
    // The limit is raised once it is used up and nobody but the painter is still at work. With two
    // at work, one of them painting, 2 is not 1 and the user waits.
    if (
      company.dailyBudgetUsd === LIMIT_USD &&
      spent >= LIMIT_USD &&
      atWork.length === Number(isPainting)
    ) {
      // The raise may have to be sent again after a kill. The smallest number is kept, so
      // brokenRules stops checking the limit from the first attempt on.
      raisedAt = Math.min(raisedAt, lastSeq);
      return save(100);
    }
    if (!hasPaused && atWork.length > 0) return ({ invoke }) => invoke(IPC.hq.setPaused, true);
    // The paint order is cancelled after the pause was seen and while somebody works on it, so a
    // running job is interrupted.
    if (hasPaused && isPainting)
      return ({ invoke }) => invoke(IPC.hq.cancelTicket, paint?.ref.id ?? '');

    const apply =
      (itemId = ''): Act =>
      ({ invoke }) =>
        invoke(IPC.hq.decide, { itemId, decision: 'applied' });
    if (greeting?.stage === 'awaiting-approval') return apply(greeting.detail.inboxItemId);
    // The counter's work waits until the greeting is done. This fixes the order in which the two
    // reach the project.
    if (greeting?.stage !== 'done' || counter?.stage !== 'awaiting-approval') return undefined;
    const itemId = counter.detail.inboxItemId ?? '';
    // An entry here means that the work could not be applied, so the ticket goes back with a
    // request instead of being applied again.
    if (office.unapplied[itemId])
      return ({ invoke }) =>
        invoke(IPC.hq.requestChanges, {
          ticketId: counter.ref.id,
          ...(model ? { text: `Keep both: edit ${VISITORS}` } : { sync: true }),
        });
    // The user changes the same file by hand just before applying the counter's work, which
    // provokes the conflict. It happens at once and not in the returned step, and the look into
    // the log keeps it to one commit however often this point is reached.
    if (!git('log', '--format=%s').includes('Many visitors')) {
      writeFileSync(join(project, VISITORS), 'many visitors\n');
      git('commit', '--quiet', '--all', '-m', 'Many visitors');
    }
    return apply(itemId);
  }
  // Handed out as a function, because a plain number would be copied here while it is still
  // infinite.
  return { next, raisedAt: () => raisedAt };
}

/** What must come out the same however often the service died: every record's story, the project, and nothing left over. */
function outcomeOf(events: readonly OfficeEvent[], git: Git, stateDir: string, project: string) {
  // Grouped by record, so the order between records may differ from life to life, while the order
  // within one record has to be the same.
  const stories: Record<string, string[]> = {};
  for (const event of events) {
    // How many runs there are depends on the kills, so their events stay out of the comparison.
    // brokenRules looks at the runs instead.
    if (/^(run\.|duties\.changed|agent\.(updated|learned))/.test(event.kind)) continue;
    // Time, number and run differ between lives that are otherwise equal, and are left out of the
    // story.
    const { ts, seq, runId, ...story } = event;
    const record =
      event.kind === 'crew.message'
        ? event.message.id
        : event.kind === 'agent.feedback'
          ? `feedback on ${event.tickets}`
          : recordOf(event)?.id;
    const told = stories[record ?? event.kind] ?? [];
    // Paths and commit hashes differ too. A text with "3f9c2ab" becomes one with "a commit", so
    // two lives can be compared word for word.
    const text = JSON.stringify(story)
      .replaceAll(stateDir, '')
      .replaceAll(project, '')
      .replace(/\b[0-9a-f]{7,40}\b/g, 'a commit');
    // Who presses "Apply" again before hearing of the conflict hears of it twice, and rightly so.
    if (text.includes('Your project has changed') && told.includes(text)) continue;
    stories[record ?? event.kind] = [...told, text];
  }
  // Commit titles are sorted, as their order may differ. ls-tree lists the hash of each entry, so
  // equal lists mean equal contents.
  return {
    stories,
    commits: git('log', '--format=%s').split('\n').sort(),
    files: git('ls-tree', 'HEAD'),
    left: leftOvers(stateDir, project),
    status: git('status', '--short', '--branch'),
  };
}

const listed = (folder: string) => (existsSync(folder) ? readdirSync(folder) : []);
/**
 * Without git in the project the last two lists are empty, since a missing folder counts as an
 * empty one.
 */
const leftOvers = (stateDir: string, project: string) => [
  ...listed(join(stateDir, 'hq/worktrees')),
  ...listed(join(project, '.git/worktrees')),
  ...listed(join(project, '.git')).filter((name) => /lock$|brenvik/.test(name)),
];

/**
 * Gathers the hq branches of the project and of the repositories in the state folder. live takes
 * '' to mean that no such branch is left in any of them.
 */
function branchesOf(git: Git, stateDir: string): string {
  const hidden = join(stateDir, 'hq/repositories');
  const made = listed(hidden).filter((name) => !name.endsWith('.new'));
  const own = made.map((name) =>
    execFileSync('git', ['branch', '--list', 'hq/*'], {
      cwd: join(hidden, name),
      encoding: 'utf8',
    }),
  );
  return git('branch', '--list', 'hq/*') + own.join('');
}

/** No gap in the numbers, one run at a time for each person, one end for each run, none begun over the limit. */
function brokenRules(events: readonly OfficeEvent[], raisedAt: number): string[] {
  // The run that is open for each agent, by agent id.
  const open = new Map<string, string>();
  // Needs the events from the very first one. After 1, 2, 4 the number 4 is reported, because 3
  // belongs in its place.
  const broken = events.flatMap(({ seq }, index) => (seq === index + 1 ? [] : [`number ${seq}`]));
  let spent = 0;
  for (const event of events) {
    if (event.kind === 'run.usage') spent += event.costUsd ?? 0;
    if (event.kind === 'run.started') {
      // spent holds the costs of the events before this start. After 0.3 and 0.2 it is 0.5, and a
      // further start is reported unless it comes after the raise.
      if (event.seq <= raisedAt && spent >= LIMIT_USD)
        broken.push(`${event.runId} began over the limit`);
      if (open.has(event.agentId)) broken.push(`${event.runId} began too early`);
      open.set(event.agentId, event.runId);
    } else if (event.kind === 'run.phase' && /^(done|failed)$/.test(event.phase)) {
      // An end counts only for the run that is open for its agent. A second end finds nothing open
      // and is reported.
      if (open.get(event.agentId) !== event.runId) broken.push(`${event.runId} ended twice`);
      open.delete(event.agentId);
    }
  }
  // Runs that are still open had no end and are reported by their id. An empty list means that the
  // rules were kept.
  return [...broken, ...open.values()];
}

/** One company from its first ticket to its last. */
async function live(name: string, isDisturbed: boolean) {
  const [project, stateDir] = [join(bench, name, 'project'), join(bench, name, 'state')];
  const git = prepareProject(project);
  mkdirSync(stateDir, { recursive: true });
  const user = createUser(git, project);
  // Process ids of the dead services are kept as well, so that what they started can still be
  // found, waited for and killed.
  const services = new Set<number | undefined>();
  const began = Date.now();
  let deaths = 0;
  // Set after the call has succeeded. A kill during the call leaves it false, and the next service
  // is asked to connect again.
  let isConnected = false;
  let doneAt: number | undefined;

  for (;;) {
    const service = startService(program, stateDir, kind);
    services.add(service.process.pid);
    // Plans a kill of the service of this round at a random moment within the given time. In the
    // calm life, or after the first minute, it does nothing.
    function killWithin(ms: number) {
      if (!isDisturbed || Date.now() - began > KILLING_MS) return;
      setTimeout(() => {
        // kill returns false when the process is already gone, so two timers for one service count
        // as one death.
        if (!service.process.kill('SIGKILL')) return;
        deaths += 1;
        // Every other time all that it started dies too, as when the machine loses its power.
        if (deaths % 2) killAll(startedBy(services));
      }, Math.random() * ms);
    }
    killWithin(4000);
    try {
      if (model && !isConnected) {
        await service.invoke('providers:connect', 'local', { url: model.url });
        isConnected = true;
      }
      for (;;) {
        const state = await service.invoke(IPC.hq.getState);
        const act = user.next(state);
        const tickets = state.office?.tickets ?? [];
        // The check for a ticket is needed because every is true for an empty list, and a company
        // that has just begun would pass as done.
        const isDone =
          !act &&
          tickets.length > 0 &&
          tickets.every(({ stage }) => /done|stopped/.test(stage)) &&
          branchesOf(git, stateDir) === '' &&
          startedBy(services).length === 0;
        // The time is kept from the first look that found the work done, and forgotten as soon as
        // something is open again.
        if (!isDone) doneAt = undefined;
        else doneAt ??= Date.now();
        // What is still being tidied at this moment is nothing left over.
        const isTidy = leftOvers(stateDir, project).length === 0;
        // Leftovers get five seconds to go away. Those that stay longer end the wait too, but then
        // appear in the outcome under "left" and make it differ from a clean one.
        const isOver = doneAt !== undefined && (isTidy || Date.now() - doneAt > TIDY_MS);
        const isTooLong = Date.now() - began > TOO_LONG_MS;
        if (isOver || isTooLong) {
          // The events are fetched while the service can still answer. Then it is killed and its
          // end awaited, so that it no longer writes while git is being read.
          const { events } = await service.invoke(IPC.hq.eventsSince, 0, 5000);
          service.process.kill('SIGKILL');
          await service.ended;
          const runs = events.filter(({ kind }) => kind === 'run.started').length;
          const broken = isOver ? brokenRules(events, user.raisedAt()) : ['waits for ever'];
          // Without git in the project nothing has been committed since the start. This puts the
          // applied files into HEAD, where outcomeOf looks, and --allow-empty keeps git from
          // failing when nothing changed.
          if (isPlain) {
            git('add', '--all');
            git('commit', '--quiet', '--allow-empty', '-m', 'All that was applied');
          }
          const outcome = outcomeOf(events, git, stateDir, project);
          return { deaths, runs, broken, outcome, seconds: (Date.now() - began) / 1000, events };
        }
        if (act === undefined) await pause(50);
        else {
          // A second, shorter timer aims at the time around the decision, in addition to the one
          // from the start of the service.
          if (state.office?.tickets.some(({ stage }) => stage === 'awaiting-approval'))
            killWithin(1000); // the most delicate moment
          await act(service);
        }
      }
    } catch (error) {
      // After a signal exitCode stays null and signalCode is set. If both are null the service
      // still runs, so the error is a real one; otherwise the loop starts the next service on the
      // same state.
      if (service.process.exitCode === null && service.process.signalCode === null) throw error;
    }
  }
}

const calm = await live('calm', false);
console.log(`Undisturbed: ${calm.runs} runs in ${Math.round(calm.seconds)} s`, calm.broken);
console.log({ ...calm.outcome, stories: Object.keys(calm.outcome.stories) });
const total = { lives: 0, kills: 0, runs: 0, different: 0 };
async function liveOn(): Promise<void> {
  // Checked before a life begins, so the total may end above the goal: at 98 of 100 another life
  // starts, and with 4 deaths it makes 102.
  if (total.kills >= Number(kills)) return;
  // Counted up before the first await, so lives that run side by side get different names and
  // folders.
  const name = `life-${++total.lives}`;
  const life = await live(name, true);
  const isSame = isDeepStrictEqual(life.outcome, calm.outcome) && life.broken.length === 0;
  total.kills += life.deaths;
  total.runs += life.runs;
  // A life that came out the same is deleted. One that differs keeps its folder and is written
  // down together with the calm one for comparison.
  if (isSame) rmSync(join(bench, name), { recursive: true, force: true });
  else {
    total.different += 1;
    writeFileSync(join(bench, `${name}.json`), JSON.stringify({ life, calm }, undefined, 1));
  }
  console.log(
    `${name}: ${life.deaths} kills, ${life.runs} runs, ${isSame ? 'the same' : 'DIFFERENT'}`,
  );
  return liveOn();
}
// Starts this many chains side by side. Each begins its next life when the last one is over, and
// they share the count in total.
await Promise.all(Array.from({ length: Number(atOnce) }, liveOn));
console.log(total);
if (total.different > 0) {
  console.log(`What was different lies in ${bench}`);
  process.exit(1);
}
rmSync(bench, { recursive: true, force: true });
// Ends the process at once, even if a planned kill is still waiting in its timer.
process.exit();
