import { realpath } from 'node:fs/promises';
import { dirname, join, relative, resolve, sep } from 'node:path';
import type { AgentOrder, ToolQuestion } from './agentOrder';

export type AgentAction =
  | { readonly kind: 'edit'; readonly paths: readonly string[] }
  /** A command, or another tool with effects that nobody knows. */
  | { readonly kind: 'run'; readonly isSandboxed: boolean }
  | { readonly kind: 'network' };

export type Verdict =
  { readonly allowed: true } | { readonly allowed: false; readonly reason: string };

const ALLOWED = { allowed: true } as const;
const refused = (reason: string) => ({ allowed: false, reason }) as const;

/** The real path, also of a file that does not exist yet. */
async function realPathOf(path: string): Promise<string> {
  const parent = dirname(path);
  try {
    return await realpath(path);
  } catch {
    return parent === path ? path : join(await realPathOf(parent), relative(parent, path));
  }
}

/** Follows symbolic links, so that none leads out of the folder. */
export async function isInFolder(folder: string, path: string): Promise<boolean> {
  const [top, file] = await Promise.all([realPathOf(folder), realPathOf(resolve(folder, path))]);
  return file === top || file.startsWith(top.endsWith(sep) ? top : top + sep);
}

/** The one decision about what an agent does. The model reads the reason of a refusal. */
export async function mayAct(
  { may, folder, ask }: AgentOrder,
  action: AgentAction,
  question: ToolQuestion,
): Promise<Verdict> {
  if (action.kind === 'edit') {
    if (!may.edit) return refused('You may read files here, but not change them.');
    const inside = await Promise.all(action.paths.map((path) => isInFolder(folder, path)));
    if (inside.length > 0 && inside.every(Boolean)) return ALLOWED;
    if (may.run === 'never') return refused(`You may only change files inside ${folder}.`);
  } else {
    if (action.kind === 'network' && may.web) return ALLOWED;
    if (may.run === 'never') return refused('You may not run commands or use this tool here.');
    if (may.run === 'freely' && (action.kind === 'network' ? may.network : action.isSandboxed)) {
      return ALLOWED;
    }
  }
  if (may.isTrusted) return ALLOWED;
  const isAllowed = await ask(question).catch(() => false);
  return isAllowed ? ALLOWED : refused('The user refused this.');
}
