/*
 * Starts everything that belongs to memory and connects it to the router's channels. Most handlers
 * fetch the project's vault by its path and then read from it or change it; simple changes go
 * through `change`, which tells that the notes have changed and turns errors into failures.
 * Finished work from terminal sessions is passed on to the mining, which may write notes about it.
 * The returned function stops all of this together.
 */
import { homedir } from 'node:os';
import { moveVaults, type Vault } from '@brenvik/memory';
import {
  done,
  failure,
  IPC,
  messageOf,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { updateSettings } from '@brenvik/state';
import { throwAway } from '../files/throwAway';
import type { HostCore } from '../hostCore';
import { createLearning } from './learnProject';
import { createMaintenance } from './maintenance';
import { createMining } from './mineWork';
import { changeRegistration, registrationStatus } from './registration';
import { createTerminalSessions } from './terminalSessions';
import { toolServerCall } from './toolServer';
import { vaultsOf } from './vaults';

/** What agents and people have learned about each project, as notes. */
export function startMemory(core: HostCore): Stop {
  const { router, stateDir } = core;
  const vaults = vaultsOf(core);
  const learning = createLearning(core);
  const mining = createMining(core);
  const maintenance = createMaintenance(core);
  // Runs one change on a vault. What `act` returns becomes part of the answer: `{ slug: 'beans' }`
  // arrives as `{ success: true, slug: 'beans' }`. If it throws, the caller gets the message as a
  // failure, and no change is told.
  async function change<T extends object>(
    projectPath: string,
    act: (vault: Vault) => T | Promise<T>,
  ): Promise<Result<T>> {
    try {
      const vault = await vaults.of(projectPath);
      const answer = await act(vault);
      vaults.changed(projectPath);
      return { success: true, ...answer };
    } catch (error) {
      return failure(messageOf(error));
    }
  }
  /** Only one of the two programs may be registered when it fails, so the status is told in every case. */
  function register(isWanted: boolean) {
    try {
      // `undefined` has a meaning of its own for `changeRegistration`: it takes the entries out. A
      // missing tool server must therefore be caught here, or the wish to register would remove
      // them.
      const call = isWanted ? toolServerCall(stateDir) : undefined;
      if (isWanted && !call) throw new Error('The tool server is missing. Build Brenvik first.');
      changeRegistration(homedir(), call);
      return { success: true as const, status: registrationStatus(homedir()) };
    } catch (error) {
      return { ...failure(messageOf(error)), status: registrationStatus(homedir()) };
    }
  }
  // The types promise strings, but they are not checked when the program runs, and these lists
  // come in through the router.
  const textsOf = (list: readonly string[]) => list.filter((one) => typeof one === 'string');

  // The list does the starting, too: the terminal sessions start and the channels are registered
  // while it is built.
  return stopAll([
    vaults.stop,
    mining.stop,
    createTerminalSessions(core, homedir(), mining.add).start(),
    learning.stop,
    maintenance.stop,
    router.register(IPC.memory.list, async (_, path) => (await vaults.of(path)).list()),
    router.register(IPC.memory.graph, async (_, path) => (await vaults.of(path)).graph()),
    router.register(IPC.memory.archived, async (_, path) => (await vaults.of(path)).archived()),
    router.register(IPC.memory.activity, async (_, path, filter) =>
      (await vaults.of(path)).activity(filter),
    ),
    router.register(IPC.memory.search, async (_, path, query, { agent, limit } = {}) => {
      const vault = await vaults.of(path);
      const found = vault.search(query, limit);
      // One entry for each note found, and only when an agent asked. A person's search leaves no
      // activity.
      if (agent) vault.log(found.map(({ slug }) => ({ agent, kind: 'searched', noteSlug: slug })));
      return found;
    }),
    router.register(IPC.memory.read, async (_, path, slug, { agent } = {}) => {
      const vault = await vaults.of(path);
      const note = vault.read(slug);
      // A slug without a note is not logged as read.
      if (note && agent) vault.log([{ agent, kind: 'read', noteSlug: slug }]);
      return note;
    }),
    router.register(IPC.memory.write, (_, path, note, { agent } = {}) =>
      change(path, (vault) => ({ slug: vault.write(note, agent) })),
    ),
    router.register(IPC.memory.supersede, (_, path, old, by) =>
      change(path, (vault) => {
        vault.supersede(old, by);
        return done;
      }),
    ),
    router.register(IPC.memory.archive, (_, path, slugs) =>
      change(path, (vault) => {
        vault.archive(textsOf(slugs));
        return done;
      }),
    ),
    router.register(IPC.memory.restore, (_, path, slug) =>
      change(path, (vault) => {
        // The user wants this note.
        maintenance.keep(vault, { kind: 'archive', slugs: [vault.restore(slug)] });
        // The mark was made with the slug that `restore` returned. From here on the rules may
        // still find a reason to archive the note, but `suggestionsOf` leaves it out.
        return done;
      }),
    ),
    router.register(IPC.memory.delete, (_, path, slugs) =>
      change(path, async (vault) => {
        // Slugs that belong to no note yield no file and no error. The files go one by one, and
        // the vault is refreshed after the last.
        for (const file of vault.files(textsOf(slugs))) await throwAway(core, file);
        await vault.refresh();
        return done;
      }),
    ),
    router.register(IPC.memory.reset, (_, path) =>
      change(path, async (vault) => {
        await vault.reset();
        return done;
      }),
    ),
    router.register(IPC.memory.learn, learning.start),
    router.register(IPC.memory.learnStatus, (_, path) => ({ running: learning.isRunning(path) })),
    router.register(IPC.memory.maintenance, (_, path) => maintenance.view(path)),
    router.register(IPC.memory.maintenanceRun, maintenance.run),
    router.register(IPC.memory.maintenanceApply, (_, path, id) => maintenance.apply(path, id)),
    router.register(IPC.memory.maintenanceDismiss, (_, path, id) => maintenance.dismiss(path, id)),
    router.register(IPC.memory.cliStatus, () => registrationStatus(homedir())),
    router.register(IPC.memory.cliRegister, () => register(true)),
    router.register(IPC.memory.cliUnregister, () => register(false)),
    router.register(IPC.memory.migrate, (_, toProject) => {
      try {
        // Moves before the setting is touched: if this throws, the setting still names the old
        // place, and the caller gets a failure.
        moveVaults(stateDir, toProject);
        // At once, so that agents never look for the notes where they were.
        updateSettings(
          (settings) => ({
            ...settings,
            memory: { ...settings.memory, storeInProject: toProject },
          }),
          stateDir,
        );
        // Comes last, once notes and setting agree on the new place. Vaults that are open were
        // opened for the old one.
        vaults.closeAll();
        return done;
      } catch (error) {
        return failure(messageOf(error));
      }
    }),
  ]);
}
