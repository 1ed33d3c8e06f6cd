/*
 * Answers the clients' calls for projects, project contexts, chats and git profiles, all stored
 * under one state folder. After a change to the project list or to chats, the other clients get an
 * event, while the sender has its answer. Notices about the state take a separate way: they are
 * collected until a desktop client can show them.
 */
import { type ChatSessionChanges, IPC, messageOf, type Stop, stopAll } from '@brenvik/shared-types';
import {
  addStateNotice,
  changeSavedProjects,
  encodeProjectState,
  ensureDirectories,
  loadGlobalState,
  loadProjectContext,
  onStateNotice,
  removeUnfinishedCopies,
  updateGlobalState,
  updateProjectContext,
  updateProjectState,
} from '@brenvik/state';
import { saveChats } from '../chat/saveChats';
import { stopTurnsOfDeleted } from '../chat/startChatTurns';
import type { HostCore } from '../hostCore';

/** Projects, their chats, and which of them are open. */
export function startState(core: HostCore): Stop {
  const { router, clients, stateDir } = core;
  try {
    ensureDirectories(stateDir);
    removeUnfinishedCopies(stateDir);
  } catch (error) {
    // Everything that stores nothing works all the same.
    addStateNotice(messageOf(error));
  }
  return stopAll([
    tellNotices(core),

    router.register(IPC.state.loadProject, (_, path) => encodeProjectState(path, stateDir)),
    router.register(IPC.state.saveProject, (_, path, state) => {
      // The callback ignores what is stored: the sent state takes its place.
      updateProjectState(path, () => state, stateDir);
      return true;
    }),

    router.register(IPC.state.changeProjects, ({ clientId }, changes) => {
      // Windows send changes, not whole lists, so one that has an old list does not undo another's
      // addition.
      const list = changeSavedProjects(changes, stateDir);
      clients.emitToOthers(clientId, IPC.state.projectsChanged, list);
      return list;
    }),

    router.register(IPC.state.loadProjectContext, (_, path, workingCopy) =>
      loadProjectContext(stateDir, path, workingCopy),
    ),
    router.register(IPC.state.saveProjectContext, (_, path, patch, workingCopy) =>
      updateProjectContext(stateDir, path, patch, workingCopy),
    ),

    router.register(IPC.chat.saveSessions, ({ clientId }, projectPath, changes) => {
      const { answer, saved } = saveChats(projectPath, changes, stateDir);
      // After a failed save no turn is stopped and no other client hears of it.
      if (!answer.success) return answer;
      const { remove = [] }: Partial<ChatSessionChanges> = changes;
      // A refused removal leaves its chat in place, so its turn goes on: with "c" and "d" to
      // remove and "c" refused, only the turn of "d" is stopped.
      const kept = new Set(answer.rejected?.map(({ id }) => id));
      stopTurnsOfDeleted(remove.filter((id) => !kept.has(id)));
      const upserted = saved.map(({ id }) => id);
      const change = { projectPath, upserted, removed: remove };
      clients.emitToOthers(clientId, IPC.chat.sessionsChanged, change);
      return answer;
    }),

    router.register(IPC.state.getGitProfiles, () => loadGlobalState(stateDir)?.gitProfiles ?? []),
    router.register(IPC.state.saveGitProfiles, (_, gitProfiles) => {
      updateGlobalState((state) => ({ ...state, gitProfiles }), stateDir);
      return true;
    }),
  ]);
}

/** The state is read long before a window is there to show what was wrong with it. */
function tellNotices({ clients, events, desktop }: HostCore): Stop {
  // A set, so that a notice repeated while no window is there shows up once.
  const waiting = new Set<string>();
  function tell() {
    if (!clients.pick('desktop')) return;
    for (const body of waiting) void desktop.notify({ title: 'Brenvik', body });
    waiting.clear();
  }
  return stopAll([
    events.subscribe(({ channel }) => {
      // The client that has just come may be the desktop one the notices wait for.
      if (channel === IPC.clients.changed) tell();
    }),
    onStateNotice((notice) => {
      waiting.add(notice);
      tell();
    }),
  ]);
}
