import { createContext, useContext } from 'react';
import type { useShellsHere } from './useShellsHere';

interface ShellsHere extends ReturnType<typeof useShellsHere> {
  /** The title of a busy shell that the user has asked to close once. */
  readonly busyHint: string | undefined;
}
const Context = createContext<ShellsHere | undefined>(undefined);

/** Hands the shells of the project in front to the parts of the workspace that show them. */
export const ShellsProvider = Context.Provider;

export function useProjectShells(): ShellsHere {
  const shells = useContext(Context);
  if (!shells) throw new Error('Shells are shown inside the workspace only.');
  return shells;
}
