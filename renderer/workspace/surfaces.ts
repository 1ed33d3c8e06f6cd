import { useState } from 'react';
import { type AppMode, setAppMode, useAppMode } from '../app/appMode';
import { readStorage, writeStorage } from '../app/storage';

/** What the main area shows. Agents have the whole window, whichever project is open. */
export type WorkspaceSurface = EditorSurface | 'agents';
type EditorSurface = 'chat' | 'terminal' | 'memory';

const EDITOR_SURFACES: readonly EditorSurface[] = ['chat', 'terminal', 'memory'];
const keyOf = (projectPath: string) => `brenvik-surface:${projectPath}`;

/** A project opens where it was left; a new one with a shell. */
const initialSurfaceFor = (projectPath: string): EditorSurface =>
  EDITOR_SURFACES.find((surface) => surface === readStorage(keyOf(projectPath))) ?? 'terminal';

/** There is nothing to go to by name. */
export const surfaceHasNoSearch = (surface: WorkspaceSurface) =>
  surface === 'memory' || surface === 'agents';

const shownSurface = (mode: AppMode, surface: EditorSurface): WorkspaceSurface =>
  mode === 'agents' ? 'agents' : surface;

export function useSurface(projectPath: string) {
  const mode = useAppMode();
  const [editor, setEditor] = useState({
    projectPath,
    surface: initialSurfaceFor(projectPath),
  });
  const now =
    editor.projectPath === projectPath
      ? editor
      : { projectPath, surface: initialSurfaceFor(projectPath) };
  if (now !== editor) setEditor(now);

  const surface = shownSurface(mode, now.surface);
  /** Where the way back from the memory leads. */
  const [lastWork, setLastWork] = useState<WorkspaceSurface>('chat');
  if (surface !== 'memory' && surface !== lastWork) setLastWork(surface);

  function setSurface(next: WorkspaceSurface): void {
    setAppMode(next === 'agents' ? 'agents' : 'editor');
    if (next === 'agents') return;
    setEditor({ projectPath, surface: next });
    writeStorage(keyOf(projectPath), next);
  }
  return {
    surface,
    setSurface,
    toggleMemory: () => setSurface(surface === 'memory' ? lastWork : 'memory'),
  };
}
