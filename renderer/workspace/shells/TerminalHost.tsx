/*
 * Connects the shells context and the project's stored layout to the tiled surface, and hands what
 * the user does there to the context's actions. When the host is hidden, the wrapper is hidden and
 * the surface is told so, but both stay mounted. The key row needs a touch layout, a visible host
 * and at least one shell.
 */
import { useTouchLayout } from '../../app/compactLayout';
import { keysHere } from '../../app/shortcuts';
import { MobileTerminalKeys } from '../compact/MobileTerminalKeys';
import { useShellLayout } from './shellLayouts';
import { useProjectShells } from './shellsContext';
import { TerminalSurface } from './TerminalSurface';
import './TerminalHost.css';

/** The terminals of a project. They are created when they are first shown, and stay in the page from then on. */
export function TerminalHost({ visible }: { visible: boolean }) {
  const { actions, shells, busyHint } = useProjectShells();
  const isTouched = useTouchLayout();
  const { projectPath } = actions;
  // Looked up by path in a store of its own, not in the context. The surface also accepts an
  // undefined layout.
  const layout = useShellLayout(projectPath);
  return (
    <div className="terminal-host" hidden={!visible}>
      <TerminalSurface
        cwd={projectPath}
        sessions={shells.sessions}
        activeId={shells.activeId}
        {...{ layout, visible }}
        onSelect={actions.show}
        onSplit={actions.split}
        onClosePane={actions.closePane}
        onResize={actions.resize}
        onDrop={actions.drop}
        onOpen={actions.markAlive}
        onExit={actions.forget}
        onRename={actions.rename}
        onCreate={() => actions.create()}
      />
      {busyHint && (
        <p className="terminal-busy float" role="status">
          {busyHint} is running something. Press {keysHere('⌘W')} again to end it.
        </p>
      )}
      {isTouched && visible && shells.sessions.length > 0 && (
        <MobileTerminalKeys terminalId={shells.activeId ?? undefined} />
      )}
    </div>
  );
}
