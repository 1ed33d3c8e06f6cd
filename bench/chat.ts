import { mkdirSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Bridge, ChatTurnRequest } from '@brenvik/shared-types';
import { saveChatSessions } from '@brenvik/state';
import Database from 'better-sqlite3';
import type { Frame } from 'playwright';
import { localProvider } from '../packages/host/src/providers/localServers';
import { type Home, startApp, temporaryHome } from '../tests/support/runningApp';
import type { Measurement } from './measure';
import { median } from './support/median';
import { openShells, paneIn, typeKeys } from './typing';

const FIRST_PIECES = 40;
const CHATS = 50;
const ROUNDS = 4;
const ENOUGH_MS = 10;

type PageWindow = typeof globalThis & { platform: Bridge; delays: number[] };
const now = () => performance.timeOrigin + performance.now();

/** A model whose pieces of text hold the time at which they were sent: "slow" ones after a pause, "steady" ones as real models write. */
async function startClockModel() {
  const server = createServer(async (request, response) => {
    if (request.method === 'GET') {
      response.end(JSON.stringify({ data: [{ id: 'clock' }] }));
      return;
    }
    let body = '';
    for await (const part of request) body += part;
    const isSteady = body.includes('steady');
    const send = (choice: object) =>
      response.write(`data: ${JSON.stringify({ choices: [{ index: 0, ...choice }] })}\n\n`);
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    for (let piece = 0; isSteady || piece < FIRST_PIECES; piece += 1) {
      await pause(isSteady ? 12 : 100);
      if (response.destroyed) return;
      send({ delta: { content: isSteady ? ' and more beans' : `${now()} ` } });
    }
    send({ delta: {}, finish_reason: 'stop' });
    response.end('data: [DONE]\n\n');
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;
  const close = () => {
    server.closeAllConnections();
    server.close();
  };
  return { url: `http://127.0.0.1:${port}`, close };
}

const requestFor = (project: string, id: string, text: string): ChatTurnRequest => ({
  ...{ requestId: `${id}-${crypto.randomUUID()}`, sessionId: id, providerId: 'local' },
  ...{ modelId: 'clock', cwd: project, projectPath: project, permissionMode: 'suggestion-only' },
  messages: [{ role: 'user', content: text }],
});

/** From the model's piece of text to the page that hears of it. */
async function firstPieces(app: Frame, project: string): Promise<number> {
  return median(
    await app.evaluate(
      async (request) => {
        const { providers } = (globalThis as unknown as PageWindow).platform;
        const delays: number[] = [];
        const stop = providers.onChatEvent((event) => {
          const heardAt = performance.timeOrigin + performance.now();
          if (event.kind === 'text' && event.requestId === request.requestId)
            delays.push(heardAt - Number(event.text));
        });
        await providers.chat(request);
        stop();
        return delays;
      },
      requestFor(project, 'first', 'slow'),
    ),
  );
}

async function stream(app: Frame, project: string): Promise<() => Promise<void>> {
  const requests = Array.from({ length: CHATS }, (_, at) =>
    requestFor(project, `c${at}`, 'steady'),
  );
  await app.evaluate((asked) => {
    const { providers } = (globalThis as unknown as PageWindow).platform;
    for (const request of asked) void providers.chat(request);
  }, requests);
  await pause(2000);
  return () =>
    app.evaluate(async (asked) => {
      const { providers } = (globalThis as unknown as PageWindow).platform;
      await Promise.all(asked.map(({ requestId }) => providers.cancelChat(requestId)));
    }, requests);
}

const eventsPerSecond = (app: Frame) =>
  app.evaluate(async () => {
    let events = 0;
    const stop = (globalThis as unknown as PageWindow).platform.providers.onChatEvent(() => {
      events += 1;
    });
    await new Promise((done) => setTimeout(done, 1000));
    stop();
    return events;
  });

/** The time from one frame to the next, and the longest. */
const frames = (app: Frame) =>
  app.evaluate(async () => {
    const times: number[] = [];
    let last = performance.now();
    while (times.length < 120) {
      await new Promise(requestAnimationFrame);
      times.push(performance.now() - last);
      last = performance.now();
    }
    return times;
  });

async function streaming(home: Home, url: string): Promise<Measurement[]> {
  const project = join(home.folder, 'garden');
  mkdirSync(project);
  await localProvider(home.env.BRENVIK_STATE_DIR ?? '').addServer?.(url);
  const running = await startApp(home, project);
  const { page, app } = await running.window();
  await openShells(page, app);
  await firstPieces(app, project); // what loads with the first turn
  const firstMs = await firstPieces(app, project);

  await paneIn(app, 'Terminal 2').click();
  const keys = { quiet: [] as number[], beside: [] as number[] };
  const told: number[] = [];
  const drawn = { quiet: [] as number[], beside: [] as number[] };
  for (let round = 0; round < ROUNDS; round += 1) {
    keys.quiet.push(...(await typeKeys(page, app)));
    drawn.quiet.push(...(await frames(app)));
    const stop = await stream(app, project);
    keys.beside.push(...(await typeKeys(page, app)));
    drawn.beside.push(...(await frames(app)));
    told.push(await eventsPerSecond(app));
    await stop();
    await pause(1000);
  }
  await running.quit();
  const ms = (times: readonly number[]) => `${median(times).toFixed(1)} ms`;
  const late = (times: readonly number[]) =>
    times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? 0;
  return [
    {
      name: "from a model's first piece of text to the page",
      ratio: firstMs / ENOUGH_MS,
      limit: 1,
      detail: `${firstMs.toFixed(2)} ms`,
    },
    {
      name: `a key in a shell beside ${CHATS} chats that stream, against the quiet key`,
      ratio: median(keys.beside) / median(keys.quiet),
      limit: 1.2,
      detail: `${ms(keys.beside)}, quiet ${ms(keys.quiet)}, ${median(told)} events a second`,
    },
    {
      name: 'the frames of the page meanwhile, 19 of 20',
      ratio: late(drawn.beside) / late(drawn.quiet),
      limit: 1.2,
      detail: `${late(drawn.beside).toFixed(1)} ms, quiet ${late(drawn.quiet).toFixed(1)} ms`,
    },
  ];
}

const CHATS_STORED = 100;
const LONG_CHAT = 1000;

/** A turn as a page stores it: a question, and a reply with what the agent did. */
export function storedTurn(turn: number): object[] {
  const requestId = crypto.randomUUID();
  const text = `In turn ${turn} the beans were watered, and the peas had to wait. `.repeat(20);
  const steps = Array.from({ length: 8 }, (_, at) => ({
    ...{ id: `${requestId}:${at}`, tool: 'Bash', callId: crypto.randomUUID(), done: true },
    ...{ detail: `npm test -- garden/${at}`, result: 'ok\n'.repeat(60) },
  }));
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

/** Reading the chats of a project, against reading and parsing the same records. */
async function loading(home: Home): Promise<Measurement> {
  const stateDir = home.env.BRENVIK_STATE_DIR ?? '';
  const project = join(home.folder, 'orchard');
  mkdirSync(project);
  const chats = Array.from({ length: CHATS_STORED }, (_, at) => ({
    ...{ id: `chat-${at}`, title: 'Beans', providerId: 'local', modelId: 'clock' },
    ...{ worktreePath: project, permissionMode: 'ask-before-change', createdAt: 1, updatedAt: 1 },
    messages: Array.from({ length: at === 0 ? LONG_CHAT : 10 }, (_, turn) =>
      storedTurn(turn),
    ).flat(),
  }));
  saveChatSessions(project, { upsert: chats }, stateDir);
  const running = await startApp(home, project);
  const { app } = await running.window();
  await app.getByRole('button', { name: 'Work on this computer' }).click();

  const database = new Database(join(stateDir, 'state.db'), { readonly: true });
  const query = database.prepare('SELECT session FROM chats WHERE project = ?').pluck();
  const times = { bare: [] as number[], page: [] as number[] };
  let bytes = 0;
  for (let round = 0; round < 12; round += 1) {
    const startedAt = performance.now();
    const texts = query.all(project) as string[];
    const read = texts.map((text) => JSON.parse(text));
    times.bare.push(performance.now() - startedAt);
    bytes = texts.join('').length * (read.length === CHATS_STORED ? 1 : Number.NaN);
    times.page.push(
      await app.evaluate(async (path) => {
        const { state } = (globalThis as unknown as PageWindow).platform;
        const askedAt = performance.now();
        const loaded = await state.loadProject(path);
        return loaded?.chats?.length === 100 ? performance.now() - askedAt : Number.NaN;
      }, project),
    );
  }
  database.close();
  await running.quit();
  const [bare, page] = [median(times.bare), median(times.page)];
  return {
    name: `the ${CHATS_STORED} chats of a project in the page, against reading and parsing them`,
    ratio: page / bare,
    limit: 1.5,
    detail: `${page.toFixed(0)} ms, bare ${bare.toFixed(0)} ms, ${(bytes / 1e6).toFixed(1)} MB`,
  };
}

/** The whole way through the running app: model, service, desktop process, page. */
export async function measure(): Promise<Measurement[]> {
  const home = await temporaryHome();
  const model = await startClockModel();
  try {
    return [...(await streaming(home, model.url)), await loading(home)];
  } finally {
    model.close();
    await home.remove();
  }
}
