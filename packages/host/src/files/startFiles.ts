/*
 * Answers clients' requests to read, write, move, delete and upload files, by registering one
 * handler for each on the router. Most handlers run inside `answer` or its variant `done`, so that
 * a thrown error reaches the client as a failure result; listing a folder answers null instead,
 * and resolving attachments goes without that wrapper. Pictures and attachments also pass
 * `checkReach`, which depends on the kind of client that asks. The returned `Stop` covers all the
 * registrations together.
 */
import { lstat, mkdir, realpath, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, resolve } from 'node:path';
import type { RequestContext } from '@brenvik/host-core';
import {
  failure,
  IPC,
  isWithinFolder,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { loadGlobalState, PRIVATE_FOLDER, storageError, uploadDir } from '@brenvik/state';
import type { HostCore } from '../hostCore';
import { resolveChatAttachments } from './chatAttachments';
import { copyPath, movePath } from './movePath';
import { pictureTypeOf } from './pictureType';
import { readPlainFile } from './readPlainFile';
import { readTree } from './readTree';
import { readTextFile, writeTextFile } from './textFile';
import { throwAway } from './throwAway';
import { plainFileName, writeNewFile } from './writeNewFile';

/**
 * In base64 this grows by a third: 30 MiB of picture becomes 40 MiB of text in the data URL.
 */
const LARGEST_PICTURE = 30 * 1024 * 1024;

/** Any failure becomes an answer in words about the path in question. */
async function answer<T extends object>(
  path: string,
  act: () => Promise<Result<T>>,
): Promise<Result<T>> {
  // A relative path would be resolved against the host process's own working directory, so it is
  // turned down before `act` runs.
  if (!isAbsolute(path)) return failure(`"${path}" is not a full path.`);
  try {
    // The `await` matters: if the promise were returned as it is, its rejection would pass by the
    // `catch`.
    return await act();
  } catch (error) {
    return failure(storageError(error, path).message);
  }
}

const done = (path: string, act: () => Promise<void>): Promise<Result> =>
  answer(path, async () => {
    await act();
    return { success: true };
  });

/** The home folder and those above it: nobody means to delete them from a list of files. */
const holdsHome = (path: string) => isWithinFolder(homedir(), resolve(path));

/**
 * The type comes from the bytes, not from the extension, so a text file named "a.png" gets the
 * failure.
 */
async function readPicture(path: string): Promise<Result<{ readonly dataUrl: string }>> {
  const bytes = await readPlainFile(path, LARGEST_PICTURE);
  const type = pictureTypeOf(bytes);
  if (!type) return failure(`"${basename(path)}" is not a picture.`);
  return { success: true, dataUrl: `data:${type};base64,${bytes.toString('base64')}` };
}

/** The project's files, for the tree, the editor and whoever works from another device. */
export function startFiles({ router, desktop, stateDir }: HostCore): Stop {
  async function deletePath(path: string) {
    if (holdsHome(path)) throw new Error(`Brenvik does not delete "${path}".`);
    // Fails early when nothing is there. Unlike `stat` it does not follow links, so a link that
    // leads nowhere can still be deleted.
    await lstat(path);
    await throwAway({ desktop, stateDir }, resolve(path));
  }

  /** Another device gets the pictures that were sent or pasted, and those of the open projects. */
  async function checkReach({ kind }: RequestContext, path: string) {
    if (kind === 'window') return;
    const open = loadGlobalState(stateDir)?.openProjectPaths ?? [];
    const folders = [uploadDir(stateDir), desktop.clipboardImageDir()];
    // Links are resolved on both sides: a link inside a project counts as the place it leads to,
    // and a project opened through a link still matches.
    const realPath = await realpath(path);
    for (const folder of [...folders, ...open]) {
      // A folder that cannot be resolved is compared as written, so one missing project does not
      // fail the check for the others.
      if (isWithinFolder(realPath, await realpath(folder).catch(() => folder))) return;
    }
    throw new Error(`"${basename(path)}" is in none of the open projects.`);
  }

  return stopAll([
    router.register(IPC.fs.readDirectory, (_, path, depth = 0) =>
      // No answer means that the folder cannot be read.
      readTree(path, depth).catch(() => null),
    ),
    router.register(IPC.fs.readFile, (_, path) => answer(path, () => readTextFile(path))),
    router.register(IPC.fs.readFileAsDataUrl, (context, path) =>
      answer(path, async () => {
        await checkReach(context, path);
        return readPicture(path);
      }),
    ),
    router.register(IPC.fs.writeFile, (_, path, content) =>
      done(path, () => writeTextFile(path, content)),
    ),
    router.register(IPC.fs.createFile, (_, path, content) =>
      done(path, async () => {
        await mkdir(dirname(path), { recursive: true });
        // With `wx` a taken name is an error, and the file that has it stays as it is.
        await writeFile(path, content ?? '', { flag: 'wx' });
      }),
    ),
    router.register(IPC.fs.createDirectory, (_, path) =>
      done(path, async () => {
        await mkdir(dirname(path), { recursive: true });
        // Without `recursive`, a folder that exists already is reported as a failure and not
        // passed off as newly made.
        await mkdir(path);
      }),
    ),
    router.register(IPC.fs.rename, (_, from, to) => done(from, () => movePath(from, to))),
    router.register(IPC.fs.copyEntry, (_, from, to) => done(from, () => copyPath(from, to))),
    router.register(IPC.fs.delete, (_, path) => done(path, () => deletePath(path))),
    router.register(IPC.fs.resolveAttachments, (context, { paths, worktreePath }) =>
      resolveChatAttachments(paths, worktreePath, desktop.clipboardImageDir(), (path) =>
        checkReach(context, path),
      ),
    ),
    router.register(IPC.fs.upload, (_, name, base64) => {
      const folder = uploadDir(stateDir);
      return answer(folder, async () => {
        await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER });
        const data = Buffer.from(base64, 'base64');
        // The name may have changed on the way: when "shot.png" is taken, the file becomes
        // "shot-2.png". The client therefore needs the returned path.
        const { path } = await writeNewFile(folder, plainFileName(name), data);
        return { success: true, path };
      });
    }),
  ]);
}
