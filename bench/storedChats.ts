/*
 * Measures how long it takes to load all stored chats of a project: in the page of the running
 * app, through a direct connection to its service, and by reading the database and parsing the
 * records. The last one is the bare cost that the other two are divided by. The chats are stored
 * before the app starts, and the app runs before the direct connection, which needs the port and
 * token files in the state folder. The three functions share only that folder and the path of the
 * project.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { WireClient } from '@brenvik/agent-server/test/wireClient';
import type { Bridge } from '@brenvik/shared-types';
import { saveChatSessions } from '@brenvik/state';
import Database from 'better-sqlite3';
import {
  connectApp,
  type Home,
  type launchApp,
  startApp,
  temporaryHome,
} from '../tests/support/runningApp';
import type { Measurement } from './measure';

const CHATS = 100;
const LONG_CHAT = 1000;
const MEASURED_MS = 12_000;
const TIMES = 25;

/** A turn as a page stores it: a question, and a reply with what the agent did. */
function storedTurn(turn: number): object[] {
  // One id ties the reply together: it is the id of the message, its request, and the beginning of
  // each step id.
  const requestId = crypto.randomUUID();
  const text = `In turn ${turn} the beans were watered, and the peas had to wait. `.repeat(20);
  const steps = Array.from({ length: 8 }, (_, at) => ({
    ...{ id: `${requestId}:${at}`, tool: 'Bash', callId: crypto.randomUUID(), done: true },
    ...{ detail: `npm test -- garden/${at}`, result: 'ok\n'.repeat(60) },
  }));
  // The segments name the steps by id, while the steps themselves lie in the trace, so both must
  // use the same eight ids.
  const stepIds = steps.map(({ id }) => id);
  const segments = [
    { kind: 'text', text },
    { kind: 'steps', stepIds },
  ];
  const trace = { startedAt: turn, endedAt: turn + 1, steps };
  return [
    { id: crypto.randomUUID(), role: 'user', content: 'Water the beans.', createdAt: turn },
    {
      id: requestId,
      role: 'assistant',
      content: text,
      createdAt: turn,
      requestId,
      segments,
      trace,
    },
  ];
}

/**
 * The measuring loop keeps its list on the global object of the page, where a later connection can
 * find it.
 */
type PageWindow = typeof globalThis & { platform: Bridge; times: number[] };

function storeChats(stateDir: string, project: string): void {
  // One chat is long and 99 are short: 1000 and 99 times 10 turns make 1990 turns, or 3980
  // messages.
  const chats = Array.from({ length: CHATS }, (_, at) => ({
    ...{ id: `chat-${at}`, title: 'Beans', providerId: 'local', modelId: 'clock' },
    ...{ worktreePath: project, permissionMode: 'ask-before-change', createdAt: 1, updatedAt: 1 },
    messages: Array.from({ length: at === 0 ? LONG_CHAT : 10 }, (_, turn) =>
      storedTurn(turn),
    ).flat(),
  }));
  saveChatSessions(project, { upsert: chats }, stateDir);
}

/**
 * Lets the page measure itself in three steps: start a loop in it, disconnect and wait, then
 * connect to the same process again and collect the times.
 */
async function timesInPage(home: Home, project: string): Promise<readonly number[]> {
  const running = await startApp(home, project);
  const { app } = await running.window();
  await app.getByRole('button', { name: 'Work on this computer' }).click();
  // Playwright copies whatever a page receives, so the page measures by itself while nobody watches it.
  await app.evaluate((path) => {
    const page = globalThis as unknown as PageWindow;
    page.times = [];
    // The timer lets `evaluate` return at once, and its delay leaves time to disconnect before the
    // first request. The loop has no end of its own and runs until the app quits.
    setTimeout(async () => {
      for (;;) {
        const askedAt = performance.now();
        const loaded = await page.platform.state.loadProject(path);
        // The function runs in the page and cannot see `CHATS`, so the number is written out and
        // must change together with it. Answers with another number of chats are not counted.
        if (loaded?.chats?.length === 100) page.times.push(performance.now() - askedAt);
        await new Promise((next) => setTimeout(next, 200));
      }
    }, 1000);
  }, project);
  // Only the connection is given up here. The process must go on, because its page holds the
  // times.
  await running.browser.close();
  // One second of this passes before the loop begins, so about 11 seconds are left for requests,
  // with 200 ms between them.
  await pause(MEASURED_MS);
  // Takes over the process started above instead of launching another one, whose page would have
  // no times.
  const watched = await connectApp(home, running.process as ReturnType<typeof launchApp>);
  const { app: again } = await watched.window();
  const times = await again.evaluate(() => (globalThis as unknown as PageWindow).times);
  await watched.quit();
  return times;
}

/** The service of the app goes on without it. */
async function timesFromService(stateDir: string, project: string): Promise<readonly number[]> {
  const read = (name: string) => readFileSync(join(stateDir, name), 'utf8');
  const address = { port: Number(read('daemon.port')), token: read('daemon.token') };
  const client = await WireClient.window(address as Parameters<typeof WireClient.window>[0]);
  const times: number[] = [];
  // One request at a time, with a pause after each, so that no request waits for another one.
  while (times.length < TIMES) {
    const askedAt = performance.now();
    await client.ask('state:loadProject', project);
    times.push(performance.now() - askedAt);
    await pause(100);
  }
  client.close();
  return times;
}

function timesAlone(stateDir: string, project: string): readonly number[] {
  const database = new Database(join(stateDir, 'state.db'), { readonly: true });
  // With `pluck` each result is the bare text of the column instead of a row object, so it can go
  // straight to the parser. Preparing the query is not part of the measured time.
  const query = database.prepare('SELECT session FROM chats WHERE project = ?').pluck();
  const times = Array.from({ length: TIMES }, () => {
    const startedAt = performance.now();
    const texts = query.all(project) as string[];
    // The parsed chats are dropped, as only the work of parsing them counts.
    for (const text of texts) JSON.parse(text);
    return performance.now() - startedAt;
  });
  database.close();
  return times;
}

/** The chats of a project, 12 MB, against reading and parsing the same records. */
async function compare(home: Home): Promise<Measurement[]> {
  const stateDir = home.env.BRENVIK_STATE_DIR ?? '';
  const project = join(home.folder, 'orchard');
  mkdirSync(project);
  storeChats(stateDir, project);
  // The fastest ones are those that no other program has disturbed.
  const page = Math.min(...(await timesInPage(home, project)));
  // By now the page has been measured and the app has quit, so its loop no longer sends requests
  // that would slow these down.
  const service = Math.min(...(await timesFromService(stateDir, project)));
  const bare = Math.min(...timesAlone(stateDir, project));
  const detail = (ms: number) => `${ms.toFixed(0)} ms, bare ${bare.toFixed(0)} ms`;
  return [
    {
      name: `${CHATS} chats from the service, parsed, against reading and parsing them`,
      ratio: service / bare,
      limit: 1.5,
      detail: detail(service),
    },
    {
      // A browser takes twice as long as the bare part for receiving a text of this size.
      name: 'the same in the page of the running app',
      ratio: page / bare,
      limit: 4,
      detail: detail(page),
    },
  ];
}

export async function measure(): Promise<Measurement[]> {
  const home = await temporaryHome();
  try {
    // Awaited here, so that the home is removed only after the measurements have ended.
    return await compare(home);
  } finally {
    await home.remove();
  }
}
