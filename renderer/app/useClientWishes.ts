import type { ProjectView } from '@brenvik/shared-types';
import { type Stop, stopAll } from '@brenvik/shared-types/stop';
import { useEffect, useEffectEvent } from 'react';
import { bridge } from './bridge';
import { dispatchWhenOwned } from './commandBus';
import { openSettings } from './windowEvents';

const VIEW_COMMANDS: Readonly<Record<ProjectView, string>> = {
  terminals: 'view.terminal',
  git: 'panel.review',
  board: 'view.agents',
  explorer: 'editor.fullscreen',
};

interface Wishes {
  /** Opens the project, or goes to it. */
  show: (projectPath: string) => void;
  close: (projectPath: string) => void;
}

/** What others want of this window: another start of the app, another window, a paired phone. */
export function useClientWishes({ show, close }: Wishes): void {
  const onShow = useEffectEvent(show);
  const onClose = useEffectEvent(close);

  useEffect(() => {
    const { app, window: windows, remote } = bridge;
    /** The screen that owns the command may first have to load. */
    const run = (path: string, command: string, arg?: unknown) => {
      onShow(path);
      void dispatchWhenOwned(command, arg);
    };
    const stops: (Stop | undefined)[] = [
      app?.onOpenFromCLI?.((path) => onShow(path)),
      windows?.onProjectAdded?.((path) => onShow(path)),
      windows?.onProjectRemoved?.((path) => onClose(path)),
      remote?.onCloseProjectRequested?.((path) => onClose(path)),
      remote?.onAddTerminalRequested?.((path) => run(path, 'terminal.new')),
      remote?.onRemoveTerminalRequested?.((_path, terminal) => {
        // Its panes hear of the end as of any other.
        bridge.terminal?.kill?.(terminal).catch(() => undefined);
      }),
      remote?.onSetActiveTerminalRequested?.((path, terminal) =>
        run(path, 'terminal.show', terminal),
      ),
      remote?.onOpenFileRequested?.((path, file) => run(path, 'file.open', file)),
      remote?.onSetViewRequested?.((path, view) => run(path, VIEW_COMMANDS[view] ?? 'view.chat')),
      remote?.onShowHosts?.(() => {
        openSettings('hosts');
      }),
    ];
    return stopAll(stops.filter((stop) => stop !== undefined));
  }, []);
}
