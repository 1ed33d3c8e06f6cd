/*
 * Shows one of the user's own shells as a tile, with a header above a lazily loaded terminal pane.
 * Focus that arrives anywhere inside bubbles up and reports the shell's id, and the wall passes
 * isFocused back down to the pane. The folder and label come from the shell, and the tile holds no
 * state.
 */
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { useIsCovered } from '../../app/coveredScreen';
import { PaneBoundary } from '../../app/PaneBoundary';
import { LazyTerminalPane } from '../../workspace/terminal/LazyTerminalPane';
import type { HqShell } from './terminalsWall';

interface OwnShellTileProps {
  shell: HqShell;
  isFocused: boolean;
  onFocus: (shellId: string) => void;
  onClose: (shellId: string) => void;
}

/** A real shell of the user among the terminals of the agents. */
export const OwnShellTile = ({ shell, isFocused, onFocus, onClose }: OwnShellTileProps) => {
  const { id, cwd, label } = shell;
  // While something covers the screen the pane is inactive, but keepAlive stays set.
  const isCovered = useIsCovered();
  // Serves both the button and the pane's exit, so onClose also runs for a shell that has already
  // ended.
  const close = () => onClose(id);
  return (
    // biome-ignore lint/a11y/useSemanticElements: one of many tiles is no landmark
    <div
      className="terminal-tile"
      role="group"
      aria-label={`Terminal in ${label}`}
      data-focused={isFocused || undefined}
      onFocus={() => onFocus(id)}
    >
      <header>
        <Icon name="terminal" />
        <b>Terminal</b>
        <span className="tile-state cut" title={cwd}>
          {label}
        </span>
        <IconButton
          small
          icon="close"
          label={`Close the terminal in ${label}`}
          tip="Close — ends the shell"
          onClick={close}
        />
      </header>
      <div className="tile-log">
        <PaneBoundary label={`Terminal · ${label}`}>
          <LazyTerminalPane
            {...{ id, cwd }}
            title={`Terminal · ${label}`}
            active={!isCovered}
            focused={isFocused}
            keepAlive
            onExit={close}
          />
        </PaneBoundary>
      </div>
    </div>
  );
};
