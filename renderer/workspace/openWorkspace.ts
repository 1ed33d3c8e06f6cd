import { useLayoutEffect } from 'react';
import type { ShellActions, Shells } from './shells/useShellSurface';

/** The workspace as others in the window may use it, such as the assistant. */
export interface OpenWorkspace {
  readonly projectPath: string;
  readonly shells: Shells;
  readonly actions: ShellActions;
  /** Brings one of its surfaces to the front. */
  readonly show: (surfaceId: string) => void;
}

let inWindow: OpenWorkspace | undefined;

/** The workspace of the project in front, as it was last drawn. Undefined while no project is open. */
export const openWorkspace = (): OpenWorkspace | undefined => inWindow;

export function useOpenWorkspace(workspace: OpenWorkspace): void {
  useLayoutEffect(() => {
    inWindow = workspace;
    return () => {
      inWindow = undefined;
    };
  });
}
