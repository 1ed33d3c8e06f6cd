import { createHash, randomBytes } from 'node:crypto';
import { linkSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { InstanceLock, Launch, TakeInstanceLock } from './contract';

/** The system does not support longer socket paths. */
const LONGEST_PATH = 100;
const ANSWER_WAIT_MS = 5000;
/** Longer than an app takes to start or to quit. */
const BUSY_WAIT_MS = 60_000;
const ASK_AGAIN_MS = 50;
const NO_ANSWER = 'Brenvik is running already but does not answer. End it and start again.';
const NAME = /^instance-(\d+)\.sock$/;

function socketFolder(dataDir: string): string {
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  if (join(dataDir, 'instance-99999999.sock').length <= LONGEST_PATH) return dataDir;
  const name = createHash('sha256').update(dataDir).digest('hex').slice(0, 16);
  // The name begins with a dot, because old folders named "brenvik-" are deleted as leftovers.
  const folder = join(process.env.XDG_RUNTIME_DIR ?? tmpdir(), `.brenvik-${name}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const { uid, mode } = statSync(folder);
  if (uid !== process.getuid?.() || (mode & 0o077) !== 0) {
    throw new Error(`${folder} belongs to someone else. Remove it and start Brenvik again.`);
  }
  return folder;
}

const newestIn = (folder: string) =>
  Math.max(0, ...readdirSync(folder).map((name) => Number(NAME.exec(name)?.[1] ?? 0)));

/**
 * The running instance listens on the socket "instance-N.sock" with the highest N. If nobody answers there, the next
 * instance creates N + 1. Only one process can create a name, so two starts at the same moment never both succeed.
 *
 * An instance that is still starting, or already quitting, answers with an empty text. The other start then asks again, until
 * it is taken over or the instance has ended.
 */
export const takeInstanceLock: TakeInstanceLock = async (dataDir, launch) => {
  const folder = socketFolder(dataDir);
  const pathOf = (number: number) => join(folder, `instance-${number}.sock`);
  const receiver: Receiver = { receive: undefined };
  const busyUntil = Date.now() + BUSY_WAIT_MS;

  for (;;) {
    const newest = newestIn(folder);
    const answer = newest > 0 ? await handOver(pathOf(newest), launch) : undefined;
    if (answer) return answer;
    if (answer === '') {
      if (Date.now() > busyUntil) throw new Error(NO_ANSWER);
      await pause(ASK_AGAIN_MS);
      continue;
    }
    const unnamed = join(folder, `${randomBytes(6).toString('hex')}.sock`);
    const server = await listen(unnamed, receiver);
    const own = newest + 1;
    try {
      linkSync(unnamed, pathOf(own));
    } catch (error) {
      server.close();
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      throw error;
    }
    rmSync(unnamed, { force: true });
    if (newestIn(folder) > own) {
      // Other instances came and went between the look at the folder and the link.
      server.close();
      rmSync(pathOf(own), { force: true });
      continue;
    }
    for (let number = own - 1; number > 0 && number > own - 5; number -= 1) {
      rmSync(pathOf(number), { force: true });
    }
    return lockOf(server, receiver);
  }
};

/** Answers other starts. Undefined while this instance starts or quits. */
interface Receiver {
  receive: ((launch: Launch) => string) | undefined;
}

function lockOf(server: Server, receiver: Receiver): InstanceLock {
  return {
    onLaunch(listener) {
      receiver.receive = listener;
    },
    holdLaunches() {
      receiver.receive = undefined;
    },
    // The file stays. The next start finds that nobody answers there, and creates the next number.
    release: () => new Promise((resolve) => server.close(() => resolve())),
  };
}

function listen(path: string, receiver: Receiver): Promise<Server> {
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('error', () => socket.destroy());
    socket.on('data', (part) => {
      text += part;
    });
    socket.on('end', () => {
      const launch = launchOf(text);
      socket.end((launch && receiver.receive?.(launch)) ?? '');
    });
  });
  server.unref();
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(path, () => resolve(server));
  });
}

function launchOf(text: string): Launch | undefined {
  try {
    const { argv, cwd } = JSON.parse(text);
    if (Array.isArray(argv) && typeof cwd === 'string') return { argv: argv.map(String), cwd };
  } catch {
    // The other start ended in the middle of its message.
  }
  return undefined;
}

/** The answer of the instance that listens there; nothing when it has ended. */
function handOver(path: string, { argv, cwd }: Launch): Promise<string | undefined> {
  return new Promise((resolve, reject) => {
    const socket: Socket = connect(path);
    let answer = '';
    socket.setTimeout(ANSWER_WAIT_MS, () => {
      socket.destroy();
      reject(new Error(NO_ANSWER));
    });
    socket.on('connect', () => socket.end(JSON.stringify({ argv, cwd })));
    socket.setEncoding('utf8').on('data', (part) => {
      answer += part;
    });
    socket.on('end', () => resolve(answer));
    socket.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ECONNREFUSED' || error.code === 'ENOENT') resolve(undefined);
      // The instance has ended just now.
      else if (error.code === 'ECONNRESET' || error.code === 'EPIPE') resolve('');
      else reject(error);
    });
  });
}
