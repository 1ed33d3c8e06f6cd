/*
 * Moves projects and the agents' setup between computers over the router's channels. A sender
 * packs a project into a file under the `moving` folder, named by a random id, and hands it out
 * slice by slice. A receiver begins a package with a name and a size, writes slices at their
 * offsets and unpacks the file once it has that size. The `arriving` map remembers what was
 * announced, so a package must be begun before it is written or unpacked. Project values and the
 * policy for preview ports are served here too.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import {
  done,
  failure,
  fieldsOf,
  IPC,
  messageOf,
  type PortAccessPolicy,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { loadRecord, projectPath, resolveProject, updateRecord } from '@brenvik/state';
import type { HostCore } from '../hostCore';
import { freeFolder } from '../projects/freeFolder';
import { exportAgentSetup, importAgentSetup } from './agentSetup';
import { packProject, unpackProject } from './packProject';
import { missingValues, setValues, valueNames } from './projectValues';

/** The ports that this computer shows its owner while no app is open. The background service reads them. */
const PREVIEW_PORTS = 'previewPorts';
/**
 * Answers for a computer that has stored no policy yet: a whitelist that names no port.
 */
const CLOSED: PortAccessPolicy = { mode: 'whitelist', allowedPorts: [] };

/**
 * The most that one read answers with. A package of 2.5 MiB takes three reads, at offsets 0, 1 MiB
 * and 2 MiB, and base64 makes each answer about a third longer.
 */
const SLICE_BYTES = 1024 * 1024;
const MOST_BYTES = 20 * 1024 ** 3;
/**
 * Fits what `randomUUID` makes. No dot or slash gets through, so a path joined from an id stays
 * directly in the folder.
 */
const ID = /^[0-9a-f-]{36}$/;

/**
 * Turns an error into a failure answer with its message. The handlers pass async functions, so a
 * plain throw inside them, as from `pathOf` or `fileOf`, arrives here as a rejection too.
 */
const attempt = <T extends object>(work: () => Promise<T>): Promise<Result<T>> =>
  work().then(
    (answer) => ({ ...done, ...answer }),
    (error) => failure(messageOf(error)),
  );

/** For the owner's other computers and devices: projects, their settings and the agents' setup move between them. */
export function startMoving({ router, stateDir }: HostCore): Stop {
  const folder = join(stateDir, 'moving');
  // Kept in memory only, and filled by `begin` alone. The id of a package that was packed here has
  // no entry, so `unpack` refuses it.
  const arriving = new Map<string, { readonly name: string; readonly bytes: number }>();

  function fileOf(id: string): string {
    if (!ID.test(id)) throw new Error('There is no such package.');
    return join(folder, id);
  }
  function newFile(): { id: string; file: string } {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const id = randomUUID();
    return { id, file: fileOf(id) };
  }
  function pathOf(projectId: string): string {
    const path = projectPath(stateDir, projectId);
    if (!path) throw new Error('This computer does not know that project.');
    return path;
  }

  return stopAll([
    // What had only half arrived is sent again.
    () => rmSync(folder, { recursive: true, force: true }),
    router.register(
      IPC.preview.get,
      () => loadRecord<PortAccessPolicy>(stateDir, PREVIEW_PORTS) ?? CLOSED,
    ),
    router.register(IPC.preview.set, (_, asked) => {
      const { mode, allowedPorts } = fieldsOf(asked);
      // Drops every entry that is not a whole number: of `[3000, "80", 1.5]` only 3000 stays.
      // Anything but an array becomes an empty list.
      const ports = Array.isArray(allowedPorts) ? allowedPorts.filter(Number.isInteger) : [];
      // Any mode other than exactly `full` falls back to the narrower whitelist.
      const policy = { mode: mode === 'full' ? 'full' : 'whitelist', allowedPorts: ports } as const;
      return updateRecord<PortAccessPolicy>(stateDir, PREVIEW_PORTS, () => policy);
    }),

    router.register(IPC.projectEnv.keys, (_, id) => valueNames(pathOf(id))),
    router.register(IPC.projectEnv.check, (_, id) => ({ missing: missingValues(pathOf(id)) })),
    router.register(IPC.projectEnv.set, (_, id, values) => setValues(pathOf(id), values)),

    router.register(IPC.agentProfile.export, async () => ({
      ...(await exportAgentSetup(homedir())),
    })),
    router.register(IPC.agentProfile.import, (_, profile) =>
      attempt(async () => {
        await importAgentSetup(homedir(), profile);
        return {};
      }),
    ),

    router.register(IPC.handoff.pack, (_, projectId) =>
      attempt(async () => {
        const path = pathOf(projectId);
        const { id, file } = newFile();
        await packProject(path, file);
        return { id, bytes: (await stat(file)).size, name: basename(path) };
      }),
    ),
    router.register(IPC.handoff.read, (_, id, offset) =>
      attempt(async () => {
        const file = await open(fileOf(id));
        try {
          // A read can bring fewer bytes than the buffer holds, so the rest is cut off below. At
          // or past the end of the file, the answer is an empty string.
          const { buffer, bytesRead } = await file.read({
            ...{ buffer: Buffer.alloc(SLICE_BYTES), position: offset },
          });
          return { base64: buffer.subarray(0, bytesRead).toString('base64') };
        } finally {
          await file.close();
        }
      }),
    ),
    router.register(IPC.handoff.begin, (_, name, bytes) =>
      attempt(async () => {
        // Written as a negated range so that NaN or a missing size fails as well.
        if (!(bytes > 0 && bytes <= MOST_BYTES)) throw new Error('That is no size of a package.');
        const { id, file } = newFile();
        // The flag `wx` refuses a file that exists already. The empty file has to be there before
        // the first piece, because `r+` in `write` does not create one.
        await (await open(file, 'wx', 0o600)).close();
        arriving.set(id, { name, bytes });
        return { id };
      }),
    ),
    router.register(IPC.handoff.write, (_, id, offset, base64) =>
      attempt(async () => {
        const slice = Buffer.from(base64, 'base64');
        // An unknown id counts as 0 bytes, so no piece with content fits it. Of 100 announced
        // bytes, a piece of 40 fits at offset 60 but not at 61.
        const { bytes = 0 } = arriving.get(id) ?? {};
        if (offset < 0 || offset + slice.length > bytes) {
          throw new Error('This piece does not belong to the package.');
        }
        const file = await open(fileOf(id), 'r+');
        try {
          await file.write(slice, 0, slice.length, offset);
        } finally {
          await file.close();
        }
        return {};
      }),
    ),
    router.register(IPC.handoff.unpack, (_, id) =>
      attempt(async () => {
        const { name, bytes } = arriving.get(id) ?? {};
        const file = fileOf(id);
        if (!name || (await stat(file)).size !== bytes) {
          throw new Error('The package has not arrived whole.');
        }
        const path = freeFolder(name);
        await unpackProject(file, path);
        // Cleared only after unpacking went through. When it throws, the entry and the file stay,
        // and the same id can be unpacked again.
        arriving.delete(id);
        rmSync(file, { force: true });
        return { path, projectId: resolveProject(stateDir, path) };
      }),
    ),
    router.register(IPC.handoff.discard, (_, id) => {
      arriving.delete(id);
      rmSync(fileOf(id), { force: true });
    }),
  ]);
}
