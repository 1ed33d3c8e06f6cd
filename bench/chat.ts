/*
 * Runs chats from a small local HTTP server, which plays the model, through the started app to its
 * page, and times what arrives there. The slow pieces of text carry their time of sending, so the
 * page can subtract that from its own clock. The steady chats are load: `streaming` takes key and
 * frame times first without them and then beside them, round after round, and compares the two
 * groups. The server's address is added under the same `Home` before the app starts with it, and
 * `measure` closes the server before it removes that home.
 */
import { mkdirSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Bridge, ChatTurnRequest } from '@brenvik/shared-types';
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

type PageWindow = typeof globalThis & { platform: Bridge };
/**
 * Milliseconds since the epoch, with fractions. `performance.now()` alone counts from the start of
 * its own process or document, so the server's times and the page's could not be subtracted from
 * each other.
 */
const now = () => performance.timeOrigin + performance.now();

/** A model whose pieces of text hold the time at which they were sent: "slow" ones after a pause, "steady" ones as real models write. */
async function startClockModel() {
  const server = createServer(async (request, response) => {
    // Any GET gets the list of models, whatever its path. Its one id must stay equal to the
    // `modelId` in `requestFor`.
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
    // A slow reply ends after 40 pieces, about four seconds. A steady one has no end of its own
    // and goes on until its response is destroyed, so that is looked at after each pause, before
    // the next write.
    for (let piece = 0; isSteady || piece < FIRST_PIECES; piece += 1) {
      await pause(isSteady ? 12 : 100);
      if (response.destroyed) return;
      send({ delta: { content: isSteady ? ' and more beans' : `${now()} ` } });
    }
    send({ delta: {}, finish_reason: 'stop' });
    response.end('data: [DONE]\n\n');
  });
  // Port 0 lets the system choose a free one. The address is known only once the server listens,
  // hence the wait before it is read.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;
  const close = () => {
    // Steady replies would keep their connections open, so these are cut first. That also destroys
    // the responses and thereby ends their loops.
    server.closeAllConnections();
    server.close();
  };
  return { url: `http://127.0.0.1:${port}`, close };
}

/**
 * Each call makes a new `requestId`, while the session keeps the given id: two calls with `first`
 * are two requests in one session.
 */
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
          // The text must be exactly one piece, such as `1700000000000.5 `. `Number` ignores the
          // space at its end, but two pieces joined in one event would give NaN.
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
  // Built once and used for both starting and cancelling: a second call of `requestFor` would make
  // other request ids, which match no running chat.
  const requests = Array.from({ length: CHATS }, (_, at) =>
    requestFor(project, `c${at}`, 'steady'),
  );
  await app.evaluate((asked) => {
    const { providers } = (globalThis as unknown as PageWindow).platform;
    for (const request of asked) void providers.chat(request);
  }, requests);
  // The chats are started without waiting for them, as they do not end by themselves. Two seconds
  // pass before the caller measures beside them. With at least 12 ms between pieces, 50 chats send
  // at most some 4,200 a second.
  await pause(2000);
  return () =>
    app.evaluate(async (asked) => {
      const { providers } = (globalThis as unknown as PageWindow).platform;
      await Promise.all(asked.map(({ requestId }) => providers.cancelChat(requestId)));
    }, requests);
}

const eventsPerSecond = (app: Frame) =>
  app.evaluate(async () => {
    // Counts events of all kinds and all chats that the page hears within one second.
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
    // 120 frames take about two seconds at 60 a second. The first time runs from the call to the
    // next frame, so it can be shorter than a whole one.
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
    // Quiet and busy times are taken in turns, so that a slow change of the machine meets both
    // groups.
    keys.quiet.push(...(await typeKeys(page, app)));
    drawn.quiet.push(...(await frames(app)));
    const stop = await stream(app, project);
    keys.beside.push(...(await typeKeys(page, app)));
    drawn.beside.push(...(await frames(app)));
    told.push(await eventsPerSecond(app));
    // The chats must be cancelled, and get a second to fade, before the next round takes its quiet
    // times.
    await stop();
    await pause(1000);
  }
  await running.quit();
  const ms = (times: readonly number[]) => `${median(times).toFixed(1)} ms`;
  // The time that 19 of 20 do not exceed: four rounds of 120 frames give 480 times, and index 456
  // leaves 23 after it.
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

/** The whole way through the running app: model, service, desktop process, page. */
export async function measure(): Promise<Measurement[]> {
  const home = await temporaryHome();
  const model = await startClockModel();
  try {
    // Without `await` here, `finally` would close the model and remove the home while the app
    // still runs.
    return await streaming(home, model.url);
  } finally {
    model.close();
    await home.remove();
  }
}
