import { basename } from 'node:path';
import { openVault, type Vault, vaultFolders } from '@brenvik/memory';
import { IPC, messageOf, type Stop, stopAll } from '@brenvik/shared-types';
import { loadSettings } from '@brenvik/state';
import { watchFolder } from '../files/watchFolder';
import type { HostCore } from '../hostCore';

interface OpenVault {
  readonly vault: Vault;
  readonly isInProject: boolean;
  readonly ready: Promise<unknown>;
  readonly stop: Stop;
}

/** What lies beside the notes: the access log, the suggestions and the locks. */
const OWN_FILES = /^(access\.db|cleanup\.json|vault\.lock)/;

/** The vaults of the projects that someone has asked for. Each is watched from then on. */
function openVaults({ events, stateDir }: Pick<HostCore, 'events' | 'stateDir'>) {
  const open = new Map<string, OpenVault>();

  const changed = (projectPath: string) => events.emit(IPC.memory.changed, projectPath);

  function start(projectPath: string, isInProject: boolean): OpenVault {
    const folders = vaultFolders(stateDir, projectPath);
    const vault = openVault(folders);
    const look = (paths: ReadonlySet<string>) => {
      // Every look writes the index.
      const files = [...paths].filter((path) => !basename(path).startsWith('index.db'));
      const notes = files.filter((path) => !OWN_FILES.test(basename(path)));
      if (files.length > 0) void lookAgain(true, notes);
    };
    async function lookAgain(isChanged: boolean, files?: readonly string[]) {
      try {
        const isNew = await vault.refresh(files);
        if ((isNew || isChanged) && open.get(projectPath)?.vault === vault) changed(projectPath);
      } catch (error) {
        console.error(`[memory] ${messageOf(error)}`);
      }
    }
    const started = () => void lookAgain(false);
    const watches = [watchFolder(folders.data, look, { started })];
    if (isInProject) watches.push(watchFolder(folders.notes, look, { started }));
    // What is being read meanwhile ends before the index is closed.
    const close = () =>
      void vault
        .refresh()
        .finally(vault.close)
        .catch(() => {});
    return { vault, isInProject, ready: vault.refresh(), stop: stopAll([close, ...watches]) };
  }
  function close(projectPath: string): void {
    open.get(projectPath)?.stop();
    open.delete(projectPath);
  }

  return {
    changed,
    async of(projectPath: string): Promise<Vault> {
      const isInProject = loadSettings(stateDir).memory?.storeInProject === true;
      let known = open.get(projectPath);
      if (known?.isInProject !== isInProject) {
        close(projectPath);
        known = start(projectPath, isInProject);
        open.set(projectPath, known);
      }
      await known.ready;
      return known.vault;
    },
    /** The notes lie elsewhere from now on. */
    closeAll(): void {
      const paths = [...open.keys()];
      paths.forEach(close);
      paths.forEach(changed);
    },
    stop: () => [...open.keys()].forEach(close),
  };
}
type Vaults = ReturnType<typeof openVaults>;

const vaultsOfHosts = new WeakMap<HostCore['events'], Vaults>();

/** The vaults of this host, which several services use. */
export function vaultsOf(core: Pick<HostCore, 'events' | 'stateDir'>): Vaults {
  const vaults = vaultsOfHosts.get(core.events) ?? openVaults(core);
  vaultsOfHosts.set(core.events, vaults);
  return vaults;
}
