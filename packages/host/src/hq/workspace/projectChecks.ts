/*
 * Finds the one command by which a project tests itself and runs it in a working tree, inside the
 * sandbox and with a time limit. The project's own test script comes first, then a list of
 * well-known files. Where nothing can run, the answer is a note that says why, so a caller must
 * tell a note from a result with `ok`.
 */
import { randomUUID } from 'node:crypto';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProjectGrant, TicketTests } from '@brenvik/shared-types';
import { clipMiddle } from '../../agents/ownLoop/clipMiddle';
import { runCommand } from '../../agents/ownLoop/runCommand';
import { endProcessesOf, newRun } from '../../agents/program/runProcesses';
import { hasSandbox, sandboxedCommand } from '../../agents/sandbox';
import { readPlainFile } from '../../files/readPlainFile';
import { readProjectScripts } from '../../runner/projectScripts';
import { projectFolders } from '../rights';

/**
 * The note "Stopped after 15 minutes." below spells this out, so the two change together.
 */
const LONGEST_MS = 15 * 60_000;
const KEPT_CHARS = 20_000;

/** Files that tell how a project is checked. The first one that is there counts. */
const KNOWN: readonly (readonly [file: string, command: string, holds?: RegExp])[] = [
  ['Cargo.toml', 'cargo test'],
  ['go.mod', 'go test ./...'],
  ['pytest.ini', 'python3 -m pytest -q'],
  ['pyproject.toml', 'python3 -m pytest -q', /pytest/],
  ['Makefile', 'make test', /^test:/m],
  ['Makefile', 'make check', /^check:/m],
];

/** The command by which a project checks itself. */
async function checkCommand(folder: string): Promise<string | undefined> {
  const { scripts, packageManager = 'npm' } = await readProjectScripts(folder);
  // npm writes this line into each new project.
  if (scripts.test && !/no test specified/.test(scripts.test)) return `${packageManager} run test`;
  // With both "Cargo.toml" and "go.mod" there, "cargo test" is taken. A file that cannot be read
  // counts as empty and matches no pattern. A Makefile with only "check:" fails the "test:" entry
  // and is taken by the next.
  for (const [file, command, holds] of KNOWN) {
    const path = join(folder, file);
    const isThere = holds
      ? holds.test(String(await readPlainFile(path, 1024 * 1024).catch(() => '')))
      : await access(path).then(
          () => true,
          () => false,
        );
    if (isThere) return command;
  }
  return undefined;
}

/** Runs the project's own checks in a working tree. They run as an agent wrote them, so only in the sandbox. */
export async function runChecks(
  folder: string,
  grant: Pick<ProjectGrant, 'scope' | 'installs' | 'path' | 'projectId'>,
  signal: AbortSignal,
): Promise<TicketTests> {
  const command = await checkCommand(folder);
  if (!command) return { note: 'This project has no checks that Brenvik knows.' };
  if (grant.scope !== 'run') return { note: 'The company may not run commands in this project.' };
  if (!(await hasSandbox())) return { note: 'Checks need a sandbox, and this computer has none.' };
  const sees = await projectFolders(grant);
  const registries = grant.installs ? true : undefined;
  const line = await sandboxedCommand(command, {
    ...{ folder, edit: true, network: false, registries, sees },
  });
  const run = `${newRun()}/${randomUUID()}`;
  const clock = AbortSignal.timeout(LONGEST_MS);
  // Either signal ends the run, but the clock is kept by itself, so that the code below can tell
  // which one it was.
  const running = runCommand(line, folder, run, AbortSignal.any([signal, clock]));
  try {
    for (;;) {
      const { done, value } = await running.next();
      // What comes while the command runs is dropped; the output and the exit code are in the
      // generator's last value.
      if (!done) continue;
      // A stop by the caller throws and leaves no result, while running out of time counts as
      // failed checks.
      signal.throwIfAborted();
      const output = clipMiddle(value.output.trimEnd(), KEPT_CHARS);
      if (!clock.aborted) return { command, ok: value.code === 0, output };
      return { command, ok: false, output: `${output}\nStopped after 15 minutes.` };
    }
  } finally {
    await endProcessesOf(run); // servers that the checks have left behind
  }
}
