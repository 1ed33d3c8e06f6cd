import type { TerminalInfo } from '@brenvik/shared-types';
import { basename } from '../../app/format';
import { readStoredJson } from '../../app/storage';

/** The entry of a shell in a project's list. The host runs its process. */
export interface TerminalSession {
  readonly id: string;
  readonly title: string;
  readonly cwd: string;
  readonly createdAt: number;
  /** The user chose the title, so the names of tasks no longer replace it. */
  readonly named?: boolean;
  /** The last name that an agent in the shell gave its task. */
  readonly task?: string;
}

/** The stored list of a project's shells. `seq` is the last number that a shell got. */
export interface StoredShells {
  readonly sessions: readonly TerminalSession[];
  readonly activeId: string | null;
  readonly seq: number;
}

export const storageKeyOf = (projectPath: string) => `brenvik-terminals:${projectPath}`;

export function hashString36(text: string): string {
  let hash = 5381;
  for (let at = 0; at < text.length; at += 1) hash = (hash * 33 + text.charCodeAt(at)) >>> 0;
  return hash.toString(36);
}

export function terminalIdFor(projectPath: string, seq: number): string {
  const random = Array.from({ length: 5 }, () => Math.floor(Math.random() * 36).toString(36));
  return `term-${hashString36(projectPath)}-${seq}-${random.join('')}`;
}

export const terminalSeqOf = (id: string) =>
  Number(/^term-[a-z\d]+-(\d+)(?:-|$)/i.exec(id)?.[1] ?? 0);

/** Shells of the side panel are not in the list. */
export const isPanelTerminalId = (id: string) => id.startsWith('term:');

export function isStoredTerminalSession(value: unknown): value is TerminalSession {
  if (typeof value !== 'object' || value === null) return false;
  const { id, title, cwd, createdAt } = value as Record<string, unknown>;
  return (
    [id, title, cwd].every((text) => typeof text === 'string') && typeof createdAt === 'number'
  );
}

/** A list that cannot be read counts as empty: the host knows the shells that still run. */
export function loadTerminalSessions(projectPath: string): StoredShells {
  const stored: Record<string, unknown> = Object(readStoredJson(storageKeyOf(projectPath)));
  const { sessions: list, activeId, seq } = stored;
  const sessions = Array.isArray(list) ? list.filter(isStoredTerminalSession) : [];
  const greatest = Math.max(0, ...sessions.map(({ id }) => terminalSeqOf(id)));
  return {
    sessions,
    activeId: sessions.some(({ id }) => id === activeId) ? String(activeId) : null,
    seq: typeof seq === 'number' && seq >= greatest ? seq : greatest,
  };
}

/** Adds shells that run and are not listed yet at the end, in the order of their start. */
export function adoptLiveTerminals(
  shells: StoredShells,
  live: readonly TerminalInfo[],
  projectPath: string,
): StoredShells {
  const listed = new Set(shells.sessions.map(({ id }) => id));
  const missing = live.filter(({ id }) => !listed.has(id));
  if (missing.length === 0) return shells;
  const adopted = missing.map(({ id, cwd }, index) => ({
    id,
    title: `Terminal ${shells.seq + index + 1}`,
    cwd: cwd || projectPath,
    createdAt: Date.now(),
  }));
  return {
    ...shells,
    sessions: [...shells.sessions, ...adopted],
    seq: shells.seq + adopted.length,
  };
}

export function createShell(
  shells: StoredShells,
  projectPath: string,
  folder?: string,
): StoredShells & { readonly activeId: string } {
  const seq = shells.seq + 1;
  const id = terminalIdFor(projectPath, seq);
  const cwd = folder || projectPath;
  const title = cwd === projectPath ? `Terminal ${seq}` : `${basename(cwd)} ${seq}`;
  const shell = { id, title, cwd, createdAt: Date.now() };
  return { sessions: [...shells.sessions, shell], activeId: id, seq };
}

/** Removes a shell. When it was selected, the next running one below it is selected, or else the nearest above. */
export function forgetShell(
  shells: StoredShells,
  id: string,
  aliveIds: ReadonlySet<string>,
): StoredShells {
  const { sessions, activeId } = shells;
  const at = sessions.findIndex((shell) => shell.id === id);
  if (at < 0) return shells;
  const left = sessions.filter((shell) => shell.id !== id);
  if (activeId !== id) return { ...shells, sessions: left };
  const order = [...sessions.slice(at + 1), ...sessions.slice(0, at).reverse()];
  const next = order.find((shell) => aliveIds.has(shell.id)) ?? order[0];
  return { ...shells, sessions: left, activeId: next?.id ?? null };
}

function changeShell(
  sessions: readonly TerminalSession[],
  id: string,
  change: (shell: TerminalSession) => TerminalSession,
): readonly TerminalSession[] {
  const next = sessions.map((shell) => (shell.id === id ? change(shell) : shell));
  return next.every((shell, index) => shell === sessions[index]) ? sessions : next;
}

/** With an empty name, the shell has the title of its task again. */
export const renameShell = (sessions: readonly TerminalSession[], id: string, text: string) =>
  changeShell(sessions, id, (shell) => {
    const title = text.trim();
    if (title) return title === shell.title ? shell : { ...shell, title, named: true };
    if (!shell.task) return shell;
    const { named: _named, ...rest } = shell;
    return { ...rest, title: shell.task };
  });

export const applyTaskTitle = (sessions: readonly TerminalSession[], id: string, task: string) =>
  changeShell(sessions, id, (shell) => {
    const title = shell.named ? shell.title : task;
    return shell.task === task && shell.title === title ? shell : { ...shell, task, title };
  });

export function reorderSessions(
  sessions: readonly TerminalSession[],
  draggedId: string,
  targetId: string,
  before: boolean,
): readonly TerminalSession[] {
  const dragged = sessions.find(({ id }) => id === draggedId);
  const rest = sessions.filter(({ id }) => id !== draggedId);
  const target = rest.findIndex(({ id }) => id === targetId);
  if (!dragged || target < 0) return sessions;
  const next = rest.toSpliced(before ? target : target + 1, 0, dragged);
  return next.every((shell, index) => shell === sessions[index]) ? sessions : next;
}
