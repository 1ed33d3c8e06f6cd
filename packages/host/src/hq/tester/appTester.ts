/*
 * Stands between a tester's model and the running app of a project. For each task, `begin` returns
 * three functions over shared state: `start` comes first, `goOn` takes each answer until it
 * returns undefined, and `end` stops the app and sums up. After the start and after each round of
 * steps, `see` keeps a picture and describes the page in words, while `show` sends live frames to
 * the host's listeners.
 */
import { type HistoryMessage, IPC, messageOf, type TicketQa } from '@brenvik/shared-types';
import type { HostCore } from '../../hostCore';
import type { AgentAnswer } from '../askAgent';
import { quoted, sections } from '../briefs/facts';
import type { RunLogs } from '../runLogs';
import { NoApp, type ProjectApp, startProjectApp } from './projectApp';
import { createShots } from './shots';
import { doSteps, STEP_EXAMPLE, stepsIn } from './steps';

/** After so many answers with steps, the verdict is due. */
const MOST_ROUNDS = 25;

interface AppTask {
  readonly agentId: string;
  readonly runId: string;
  /** The ticket's key. */
  readonly ticket: string;
  readonly projectPath: string;
  readonly folder: string;
  readonly sees: readonly string[];
  /** Why commands may not run, if they may not. */
  readonly refusal?: string;
  readonly signal: AbortSignal;
}
type Message = Pick<HistoryMessage, 'content' | 'attachments'>;

/** Lets a tester use the project's app, whatever model is behind it: it names steps, and is told what happened. */
export function createAppTester({ events, stateDir }: HostCore, company: string, runLogs: RunLogs) {
  const shots = createShots(company);

  return function begin(task: AppTask) {
    const { agentId, runId, ticket, refusal } = task;
    let app: ProjectApp | undefined;
    // Holds why the app cannot be used. A refusal fills it from the beginning, a failed start
    // later on, and `end` reports it as "unverified".
    let missing = refusal;
    let rounds = 0;
    // Numbers the view events of this run from 1, in the order they are sent.
    let seq = 0;
    const used = { clicked: 0, typed: 0 };
    const screenshots: string[] = [];

    function show(view: { readonly frame?: string; readonly url?: string; readonly ended?: true }) {
      seq += 1;
      const event = { kind: 'run.view', agentId, runId, seq, ts: Date.now(), ...view } as const;
      events.emit(IPC.hq.view, [event]);
    }
    // The name of each picture is also collected for the summary in `end`, so the list follows the
    // order of the run.
    async function see({ page }: ProjectApp, what: string): Promise<Message> {
      const name = await shots.keep(ticket, what, await page.picture());
      screenshots.push(name);
      const problems = page.problems();
      const content = sections(
        quoted('page', `${await page.url()}\n${await page.look()}`),
        problems.length > 0 && quoted('errors-in-the-page', problems.join('\n')),
      );
      const path = shots.pathOf(name);
      const picture = { id: name, name, path, mimeType: 'image/png', kind: 'image', size: 0 };
      return { content, attachments: [{ ...picture, provenance: 'clipboard' }] };
    }

    return {
      /** What the tester is told about the app at the beginning. */
      async start(): Promise<Message> {
        try {
          // Thrown, so that a refusal takes the same way as an app that fails to start.
          if (missing) throw new NoApp(missing);
          app = await startProjectApp({ ...task, stateDir });
          // `missing` stays empty here, so `end` returns nothing about an app: a project without
          // one is not reported as unverified.
          if (!app) return { content: 'The project has no app that could be started.' };
          await app.page.watch(({ data, url }) => show({ frame: data, url }));
          const first = await see(app, 'open');
          const how = `The project's app runs, and its first page is below. Use it as a person would: to do something there, answer with steps in place of a verdict. You then hear what happened, and see the page. Controls are found by their names.\n\n${JSON.stringify(STEP_EXAMPLE)}`;
          return { ...first, content: sections(how, first.content) };
        } catch (error) {
          // A cancelled run has to end as cancelled, and must not be told to the tester as an app
          // that fails.
          task.signal.throwIfAborted();
          missing = messageOf(error);
          return {
            content: `The app cannot be tried: ${missing}\nTest what can be tested without it, and name the rest in "unverified".`,
          };
        }
      },
      /** Does what an answer asks for. Undefined when it is the last word. */
      async goOn(answer: AgentAnswer): Promise<Message | undefined> {
        const steps = stepsIn(answer);
        if (steps.length === 0 || !app) return undefined;
        rounds += 1;
        // Steps are carried out for 25 answers. Those of the 26th are dropped, and the tester is
        // asked for a verdict instead.
        if (rounds > MOST_ROUNDS) return { content: 'That is enough. Give your verdict now.' };
        const current = app;
        // Counts and logs the steps as `doSteps` reports them, and returns its account of what
        // happened.
        const told = await doSteps(current.page, steps, current.address, async ({ type }, line) => {
          if (type === 'click') used.clicked += 1;
          if (type === 'type') used.typed += 1;
          runLogs.add(agentId, runId, { k: 'tool', tool: 'App', text: line });
        });
        // The picture is named after the last step asked for, even if a failure before it left
        // that step out.
        const last = steps.at(-1)?.type ?? 'look';
        // The page is looked at after a failed step too, so the tester can go on from what is
        // really there.
        const seen = await see(current, last);
        return { ...seen, content: sections(told, seen.content) };
      },
      async end(): Promise<Pick<TicketQa, 'app' | 'unverified'>> {
        await app?.end();
        // Sent after the app has stopped, and only if one was started, so that viewers know no
        // more frames follow.
        if (app) show({ ended: true });
        if (!app) return missing ? { app: { started: false }, unverified: missing } : {};
        return { app: { started: true, actions: used, screenshots } };
      },
    };
  };
}
export type AppTester = ReturnType<typeof createAppTester>;
