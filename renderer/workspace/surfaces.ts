import { useState } from 'react';
import { setAppMode, useAppMode } from '../app/appMode';
import type { Surface } from '../app/features/feature';
import { byOrder, FEATURE_SURFACES } from '../app/features/features';
import { readStorage, writeStorage } from '../app/storage';
import { TERMINAL_SURFACE } from './shells/terminalSurface';

export const SURFACES: readonly Surface[] = [TERMINAL_SURFACE, ...FEATURE_SURFACES].toSorted(
  byOrder,
);
const isMode = ({ chosenIn }: Surface) => chosenIn === 'mode switch';
const AGENTS = SURFACES.find(isMode);

const keyOf = (projectPath: string) => `brenvik-surface:${projectPath}`;

/** A project opens with the surface that it showed last, a new one with the terminal. */
function initialSurfaceFor(projectPath: string): Surface {
  const id = readStorage(keyOf(projectPath));
  return SURFACES.find((surface) => surface.id === id && !isMode(surface)) ?? TERMINAL_SURFACE;
}

/** Which surface the main area shows. The company of agents is shown for all projects together. */
export function useSurface(projectPath: string) {
  const mode = useAppMode();
  const [editor, setEditor] = useState(() => ({
    projectPath,
    surface: initialSurfaceFor(projectPath),
  }));
  const now =
    editor.projectPath === projectPath
      ? editor
      : { projectPath, surface: initialSurfaceFor(projectPath) };
  if (now !== editor) setEditor(now);

  const surface = mode === 'agents' && AGENTS ? AGENTS : now.surface;
  /** The surface that comes back when one of the top bar is closed. */
  const [lastWorkId, setLastWorkId] = useState('chat');
  if (surface.chosenIn !== 'top bar' && surface.id !== lastWorkId) setLastWorkId(surface.id);

  function setSurface(id: string): void {
    const next = SURFACES.find((known) => known.id === id);
    if (!next) return;
    setAppMode(isMode(next) ? 'agents' : 'editor');
    if (isMode(next)) return;
    setEditor({ projectPath, surface: next });
    writeStorage(keyOf(projectPath), id);
  }
  return { surface, setSurface, lastWorkId };
}
