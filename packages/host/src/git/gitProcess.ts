import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { type FileHandle, open, unlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline, Readable } from 'node:stream';
import { messageOf } from '@brenvik/shared-types';
import { errorCodeOf, PRIVATE_FILE } from '@brenvik/state';

/** A setting for one command; the key may hold any character, "=" as well. */
export type Setting = readonly [key: string, value: string];

export interface ProcessOptions {
  readonly signal?: AbortSignal;
  readonly seconds?: number;
  /** Goes to git's standard input. Only a git that ends with this process can read a stream. */
  readonly input?: string | Uint8Array | Readable;
  readonly env?: Readonly<Record<string, string>>;
  readonly config?: readonly Setting[];
  /** More than this is no answer; it ends git. */
  readonly mostBytes?: number;
  /** Hears what git reports, as it comes, or at the end when git must outlive us. */
  readonly report?: (text: string) => void;
  /**
   * What changes a repository goes on when this process is killed: git would end at its next word to a reader who is
   * gone, halfway through a merge.
   */
  readonly outlivesUs?: boolean;
}
export interface ProcessOutcome {
  readonly end: 'done' | 'failed' | 'cancelled' | 'late' | 'too-long' | 'no-git' | 'no-folder';
  readonly code: number;
  readonly stdout: Buffer;
  readonly stderr: string;
}

const OUTPUT_BYTES = 256 * 1024 * 1024;
const STUBBORN_MS = 5000;

/** Variables by which a hook that started us would point git at its own repository. */
const FOREIGN =
  /^GIT_(DIR|WORK_TREE|INDEX_FILE|OBJECT_DIRECTORY|COMMON_DIR|PREFIX|CONFIG_PARAMETERS)$/;

function environment(env: ProcessOptions['env'], config: readonly Setting[]) {
  const inherited = Object.entries(process.env).filter(([name]) => !FOREIGN.test(name));
  const known = Number(process.env.GIT_CONFIG_COUNT) || 0; // settings that the user's own environment brings
  return {
    ...Object.fromEntries(inherited),
    ...env,
    // On the command line a setting ends its key at the first "=".
    GIT_CONFIG_COUNT: String(known + config.length),
    ...Object.fromEntries(
      config.flatMap(([key, value], index) => [
        [`GIT_CONFIG_KEY_${known + index}`, key],
        [`GIT_CONFIG_VALUE_${known + index}`, value],
      ]),
    ),
  };
}

/** A file without a name: it is gone with the last process that has it open. */
async function namelessFile(content: string | Uint8Array = ''): Promise<FileHandle> {
  const path = join(tmpdir(), `brenvik-git-${randomUUID()}`);
  const file = await open(path, 'wx+', PRIVATE_FILE);
  await unlink(path);
  const bytes = Buffer.from(content);
  // With a position given, the file still stands at its start for git.
  for (let written = 0; written < bytes.length; ) {
    const part = await file.write(bytes, written, bytes.length - written, written);
    written += part.bytesWritten;
  }
  return file;
}

async function contentOf(file: FileHandle): Promise<Buffer> {
  const { size } = await file.stat();
  const bytes = Buffer.alloc(Math.min(size, OUTPUT_BYTES));
  await file.read(bytes, 0, bytes.length, 0);
  return bytes;
}

/** Runs git and waits. It never throws; what went wrong stands in the outcome. */
export async function runProcess(
  cwd: string,
  args: readonly string[],
  options: ProcessOptions = {},
): Promise<ProcessOutcome> {
  if (options.signal?.aborted) return nothing('cancelled');
  const files: FileHandle[] = [];
  try {
    if (!options.outlivesUs) return await watch(cwd, args, options);
    const input = options.input instanceof Readable ? undefined : options.input;
    for (const content of [input, undefined, undefined]) {
      files.push(await namelessFile(content));
    }
    const [, stdout, stderr] = files as [FileHandle, FileHandle, FileHandle];
    const outcome = await watch(cwd, args, options, files);
    const told = (await contentOf(stderr)).toString();
    options.report?.(told);
    return { ...outcome, stdout: await contentOf(stdout), stderr: told };
  } catch (error) {
    return { ...nothing('failed'), stderr: messageOf(error) };
  } finally {
    await Promise.all(files.map((file) => file.close()));
  }
}

const nothing = (end: ProcessOutcome['end']): ProcessOutcome => ({
  end,
  code: -1,
  stdout: Buffer.alloc(0),
  stderr: '',
});

function watch(
  cwd: string,
  args: readonly string[],
  {
    signal,
    seconds = 60,
    input,
    env,
    config = [],
    mostBytes = OUTPUT_BYTES,
    report,
  }: ProcessOptions,
  files?: readonly FileHandle[],
): Promise<ProcessOutcome> {
  return new Promise((resolve) => {
    let stopped: ProcessOutcome['end'] | undefined;
    let killer: NodeJS.Timeout | undefined;
    const output: Buffer[] = [];
    const told: Buffer[] = [];
    let length = 0;

    const child: ChildProcess = spawn('git', args, {
      cwd,
      env: environment(env, config),
      stdio: files ? files.map(({ fd }) => fd) : 'pipe',
      // In a group of its own: it hears no Ctrl+C that is meant for us, and a hook ends with its git.
      detached: files !== undefined,
    });
    const send = (name: NodeJS.Signals) => {
      try {
        if (files && child.pid) process.kill(-child.pid, name);
        else child.kill(name);
      } catch {
        child.kill(name); // a system without process groups
      }
    };
    function stop(reason: ProcessOutcome['end']) {
      stopped ??= reason;
      send('SIGTERM'); // git takes its locks away first
      killer ??= setTimeout(() => send('SIGKILL'), STUBBORN_MS);
    }
    const cancel = () => stop('cancelled');
    const clock = setTimeout(() => stop('late'), seconds * 1000);
    signal?.addEventListener('abort', cancel);

    function finish(end: ProcessOutcome['end'], code = -1) {
      clearTimeout(clock);
      clearTimeout(killer);
      signal?.removeEventListener('abort', cancel);
      const stdout = Buffer.concat(output);
      resolve({ end: stopped ?? end, code, stdout, stderr: Buffer.concat(told).toString() });
    }
    child.stdout?.on('data', (part: Buffer) => {
      length += part.length;
      if (length > mostBytes) stop('too-long');
      else output.push(part);
    });
    child.stderr?.on('data', (part: Buffer) => {
      told.push(part);
      report?.(part.toString());
    });
    child.stdin?.on('error', () => {
      // git may end before it has read everything; its own outcome tells why.
    });
    if (!(input instanceof Readable)) child.stdin?.end(input);
    else if (child.stdin) pipeline(input, child.stdin, () => {});
    child.on('error', (error) => {
      told.push(Buffer.from(error.message));
      // The system reports a missing folder and a missing program alike.
      if (errorCodeOf(error) !== 'ENOENT') finish('failed');
      else finish(existsSync(cwd) ? 'no-git' : 'no-folder');
    });
    // What a hook leaves running may keep the pipes open, but never the files.
    child.on(files ? 'exit' : 'close', (code) =>
      finish(code === 0 ? 'done' : 'failed', code ?? -1),
    );
  });
}
