/*
 * Turns a list of checks into one verdict with a result for each. Commands go through `runCommand`
 * and browser checks to the desktop, both with the caller's signal. What either of them throws
 * becomes a failed result, so a check that cannot run counts like one that fails.
 */
import { stripVTControlCharacters } from 'node:util';
import { messageOf, type TrackedWork, type VerificationCheck } from '@brenvik/shared-types';
import { runCommand } from '../../agents/ownLoop/runCommand';
import { endProcessesOf, newRun } from '../../agents/program/runProcesses';
import type { DesktopServices } from '../../desktopServices';

type Verification = NonNullable<TrackedWork['verification']>;
type CheckResult = Verification['results'][number];

const MOST_MS = 10 * 60_000;
/** The end of an output says what went wrong. */
const KEPT_CHARS = 1500;

/** A command is a program with its arguments. No shell reads them. */
async function runProgram(
  { executable, args }: Extract<VerificationCheck, { kind: 'command' }>,
  folder: string,
  signal: AbortSignal,
): Promise<Omit<CheckResult, 'title'>> {
  const run = newRun();
  // Started per command and not for the whole list, so three slow commands can take about 30
  // minutes together.
  const clock = AbortSignal.timeout(MOST_MS);
  try {
    const work = runCommand([executable, ...args], folder, run, AbortSignal.any([signal, clock]));
    for (;;) {
      const { done, value } = await work.next();
      // Values yielded on the way are passed over. The exit code and the output come with the
      // returned one.
      if (!done) continue;
      const output = stripVTControlCharacters(value.output).trim().slice(-KEPT_CHARS);
      if (value.code === 0) return { passed: true, detail: output };
      const reason = clock.aborted ? 'It took over 10 minutes.' : `Exit code ${value.code}.`;
      return { passed: false, detail: [reason, output].filter(Boolean).join('\n') };
    }
  } finally {
    await endProcessesOf(run);
  }
}

/** Runs the checks one after the other, all of them, so that the user learns everything at once. */
export async function runChecks(
  checks: readonly VerificationCheck[],
  folder: string,
  desktop: Pick<DesktopServices, 'verifyBrowserCheck'>,
  signal: AbortSignal,
): Promise<Verification> {
  const results: CheckResult[] = [];
  for (const check of checks) {
    const { title } = check;
    try {
      // Thrown inside the `try`, so after an abort the remaining checks are still listed, as
      // failed, and do not start.
      signal.throwIfAborted();
      const found =
        check.kind === 'command'
          ? await runProgram(check, folder, signal)
          : { passed: true, detail: await desktop.verifyBrowserCheck(check, signal) };
      results.push({ title, ...found });
    } catch (error) {
      results.push({ title, passed: false, detail: messageOf(error) });
    }
  }
  // No checks at all give `passed`, because `every` is true for an empty list.
  return { status: results.every(({ passed }) => passed) ? 'passed' : 'failed', results };
}
