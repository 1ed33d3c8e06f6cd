import type { OpenProjectTab } from '@brenvik/shared-types';
import { createTurns } from '@brenvik/shared-types/in-turn';
import { openWorkspace } from '../../workspace/openWorkspace';

/** What the window offers, as it was last drawn. */
export interface WindowHands {
  readonly tabs: readonly OpenProjectTab[];
  readonly activePath: string | undefined;
  /** Goes to an open project. Settings and launcher no longer cover it. */
  readonly select: (path: string) => void;
}

const LONGEST_WAIT_MS = 3000;
const LOOK_MS = 50;

export const pause = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** False: it did not come true in time. */
export async function waitUntil(
  test: () => boolean | Promise<boolean>,
  ms = LONGEST_WAIT_MS,
): Promise<boolean> {
  for (const end = performance.now() + ms; ; await pause(LOOK_MS)) {
    if (await test()) return true;
    if (performance.now() >= end) return false;
  }
}

/** Acts that change what the window shows come one after the other. Two at once would land in each other's project. */
export const inTurn = createTurns();

/** "/code/garden/" and "/code/garden" are one folder. */
const withoutEnd = (path: string) => path.replace(/(?<=.)[/\\]+$/, '');

/** The path of the open project in that folder. */
export const openProjectAt = ({ tabs }: WindowHands, folder: string | undefined) =>
  folder === undefined
    ? undefined
    : tabs.find(({ path }) => withoutEnd(path) === withoutEnd(folder))?.path;

/** Brings the workspace to the front, with the project in that folder if it is open, or else with the one that is there. */
export async function reachWorkspace(hands: () => WindowHands, folder?: string) {
  const path = openProjectAt(hands(), folder) ?? hands().activePath;
  if (path === undefined) throw new Error('No project is open in this window. Open one first.');
  hands().select(path);
  const isThere = await waitUntil(() => openWorkspace()?.projectPath === path);
  const workspace = openWorkspace();
  if (!isThere || !workspace) throw new Error('The target project did not open in time.');
  return workspace;
}
