import type { Shells } from './useShellSurface';

/** What the shell of a row does: it asks the user, it prints, a program is open, it is at its prompt, it does not run. */
export type ShellRowState = 'asking' | 'working' | 'open' | 'idle' | 'off';

interface ShellFacts {
  /** What the shell asks the user, if it does. */
  readonly question: string | undefined;
  readonly isBusy: boolean;
  readonly isPrinting: boolean;
  readonly isAlive: boolean;
  readonly command: string | undefined;
}

export function shellFacts(
  { busyIds, activeIds, aliveIds, running }: Shells,
  questions: ReadonlyMap<string, string>,
  id: string,
): ShellFacts {
  return {
    question: questions.get(id),
    isBusy: busyIds.has(id),
    isPrinting: activeIds.has(id),
    isAlive: aliveIds.has(id),
    command: running.get(id)?.command,
  };
}

export function shellRowState({
  question,
  isBusy,
  isPrinting,
  isAlive,
}: ShellFacts): ShellRowState {
  if (question !== undefined) return 'asking';
  if (isBusy) return isPrinting ? 'working' : 'open';
  return isAlive ? 'idle' : 'off';
}

export function shellRowTip(
  { question, isBusy, isPrinting, isAlive, command }: ShellFacts,
  cwd: string,
) {
  if (question !== undefined) return `Waiting for you: ${question}`;
  if (isBusy && command) return `${isPrinting ? 'Working' : 'Open'}: ${command}`;
  return isAlive ? cwd : `${cwd}\nNot running — open it to start a new shell`;
}
