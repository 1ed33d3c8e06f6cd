import { IPC, type TerminalInfo } from '@brenvik/shared-types';

interface Line {
  readonly request: (channel: string, args: readonly unknown[]) => Promise<unknown>;
  /** Delivers an event to the page as if the computer had sent it. */
  readonly emit: (channel: string, ...args: readonly unknown[]) => void;
}

/**
 * After a long time without a connection the page has missed events. The link tells of chats, files and open terminals.
 * This sends the rest again, from what the computer answers now. What has no such event is read anew by the page itself
 * when it hears "brenvik:host-back".
 */
export function createCatchUp({ request, emit }: Line) {
  const folders = new Set<string>();

  async function tell<T>(channel: string, show: (answer: T) => void): Promise<void> {
    // Without an answer the page keeps what it knows.
    const answer = await request(channel, []).catch(() => undefined);
    if (answer !== undefined && answer !== null) show(answer as T);
  }

  return {
    /** The page sends this request. */
    note(channel: string, [first]: readonly unknown[]): void {
      if (channel === IPC.watcher.start) folders.add(String(first));
      else if (channel === IPC.watcher.stop) folders.delete(String(first));
    },
    async run(): Promise<void> {
      for (const folder of folders) emit(IPC.memory.changed, folder);
      emit(IPC.providerModels.changed);
      emit(IPC.clients.changed);
      emit(IPC.assistant.workChanged);
      emit(IPC.assistant.contextChanged, {});
      await Promise.all([
        // The page knows most of them already.
        tell<readonly TerminalInfo[]>(IPC.terminal.list, (live) => {
          for (const terminal of live) emit(IPC.terminal.remoteCreated, terminal);
        }),
        tell(IPC.settings.getSettings, (settings) => emit(IPC.settings.changed, settings)),
        tell<{ savedProjects?: unknown }>(IPC.state.load, ({ savedProjects = [] }) =>
          emit(IPC.state.projectsChanged, { projects: savedProjects, activePath: null }),
        ),
      ]);
    },
  };
}
