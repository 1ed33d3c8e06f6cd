import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { type HqShell, loadHqShells, saveHqShells } from './terminalsWall';

/** The shells of the user on the wall. They run on while it is closed, and end with their tile. */
export function useOwnShells() {
  const [shells, setShells] = useState(loadHqShells);

  /** Another window may have changed the list meanwhile. */
  function change(next: (stored: readonly HqShell[]) => readonly HqShell[]) {
    const changed = next(loadHqShells());
    saveHqShells(changed);
    setShells(changed);
  }
  return {
    shells,
    open(cwd: string, label: string): string {
      const id = `hq-shell-${Date.now().toString(36)}`;
      change((stored) => [...stored, { id, cwd, label }]);
      return id;
    },
    close(id: string) {
      change((stored) => stored.filter((shell) => shell.id !== id));
      // One that has ended by itself is not there any more.
      bridge.terminal?.kill?.(id).catch(() => undefined);
    },
  };
}
