import { IPC, type TerminalInfo } from '@brenvik/shared-types';

interface Line {
  readonly request: (channel: string, args: readonly unknown[]) => Promise<unknown>;
  /** Delivers an event to the page as if the computer had sent it. */
  readonly emit: (channel: string, ...args: readonly unknown[]) => void;
}

/**
 * After a lost connection the page has missed events. This sends them again, from what the computer answers now. What has
 * no such event is read anew by the page itself when it hears "brenvik:host-back".
 */
export function createCatchUp({ request, emit }: Line) {
  const folders = new Set<string>();
  const terminals = new Set<string>();

  async function tell<T>(channel: string, show: (answer: T) => void): Promise<void> {
    // Without an answer the page keeps what it knows.
    const answer = await request(channel, []).catch(() => undefined);
    if (answer !== undefined && answer !== null) show(answer as T);
  }

  async function tellFolder(folder: string): Promise<void> {
    await request(IPC.watcher.start, [folder]).catch(() => undefined);
    emit(IPC.watcher.filesChanged, folder);
    emit(IPC.memory.changed, folder);
  }

  async function tellTerminals(): Promise<void> {
    // The computer sends the screen of a terminal when the page uses it again.
    const use = (id: string) => request(IPC.terminal.isBusy, [id]).catch(() => undefined);
    await Promise.all([...terminals].map(use));
    await tell<readonly TerminalInfo[]>(IPC.terminal.list, (live) => {
      const ids = new Set(live.map(({ id }) => id));
      for (const id of terminals) {
        if (ids.has(id)) continue;
        terminals.delete(id);
        emit(IPC.terminal.remoteKilled, id);
      }
      for (const info of live) {
        if (!terminals.has(info.id)) emit(IPC.terminal.remoteCreated, info);
      }
    });
  }

  return {
    /** The page sends this request. */
    note(channel: string, [first]: readonly unknown[]): void {
      const subject = String(first);
      if (channel === IPC.watcher.start) folders.add(subject);
      else if (channel === IPC.watcher.stop) folders.delete(subject);
      else if (channel === IPC.terminal.create) terminals.add(subject);
      else if (channel === IPC.terminal.kill) terminals.delete(subject);
    },
    async run(): Promise<void> {
      await Promise.all([
        tellTerminals(),
        ...[...folders].map(tellFolder),
        tell(IPC.chatRuntime.activeChats, (active) => emit(IPC.chatRuntime.changed, active)),
        tell<readonly string[]>(IPC.chatRuntime.pending, (ended) => {
          for (const id of ended) emit(IPC.chatRuntime.finished, id);
        }),
        tell(IPC.settings.getSettings, (settings) => emit(IPC.settings.changed, settings)),
        tell<{ savedProjects?: unknown }>(IPC.state.load, ({ savedProjects = [] }) =>
          emit(IPC.state.projectsChanged, { projects: savedProjects, activePath: null }),
        ),
      ]);
      emit(IPC.providerModels.changed);
      emit(IPC.clients.changed);
      emit(IPC.assistant.workChanged);
      emit(IPC.assistant.contextChanged, {});
    },
  };
}
