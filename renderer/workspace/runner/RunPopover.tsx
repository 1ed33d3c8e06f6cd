/*
 * Draws the open panel of the project runner: its state, the package scripts, the command field
 * with its run button, the address, sharing and the log. The process state comes from the runner,
 * while the typed text and the decision to run, stop or close belong to the parent, which is told
 * through callbacks. Picking a script saves it as the command and does not start it. The panel has
 * no closed state, so it goes away only when the parent stops rendering it.
 */
import { Popover as Base } from '@base-ui/react/popover';
import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { Button } from '../../app/controls/Button';
import { Dot } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { List } from '../../app/controls/List';
import { Row } from '../../app/controls/Row';
import { TextField } from '../../app/controls/TextField';
import { useStoredFlag } from '../../app/useStoredFlag';
import { openUrl } from './openUrl';
import { RunLog } from './RunLog';
import { ShareSection } from './ShareSection';
import type { useProjectRunner } from './useProjectRunner';

const EXPANDED_KEY = 'brenvik-run-expanded';

interface RunPopoverProps {
  projectPath: string;
  runner: ReturnType<typeof useProjectRunner>;
  /** The saved command, or else the suggested one. */
  runCommand: string | null;
  /** The buttons below which it opens. */
  group: RefObject<HTMLElement | null>;
  canRun: boolean;
  /**
   * Puts the cursor in the command field on opening. When false, opening leaves the focus where it
   * was.
   */
  takesFocus: boolean;
  text: string;
  onType: (text: string) => void;
  /**
   * Called on blur, and also on Enter when that key does not start a run.
   */
  onLeaveField: () => void;
  /** Runs or stops. */
  onPress: () => void;
  onClose: () => void;
}

export function RunPopover(props: RunPopoverProps) {
  const { projectPath, runner, runCommand, group, canRun, onPress, onClose } = props;
  const { running, exitCode, url, scripts, stopped } = runner;
  // Kept under a fixed key without the project's path, so the choice holds for all projects.
  const [isExpanded, setExpanded] = useStoredFlag(EXPANDED_KEY);
  const field = useRef<HTMLInputElement>(null);

  // Lets the listener below be added once and still call the onClose of the latest render.
  const closeNow = useEffectEvent(onClose);
  useEffect(() => {
    const close = () => closeNow();
    // A click in another window or an embedded frame is no outside press in this document, but it
    // does take the focus from the window.
    window.addEventListener('blur', close);
    return () => window.removeEventListener('blur', close);
  }, []);

  // The buttons of the group lie outside the popup, so a press on them would count as an outside
  // press. They handle it themselves, and closing here as well would get in their way. The Node
  // check is needed because an event target can be something else, which contains does not accept.
  const isOwnButton = ({ target }: Event) =>
    target instanceof Node && group.current?.contains(target);

  // The exit code is compared with null because 0 is a real result: null gives "idle", 0 gives
  // "exited (0)".
  const state = running ? 'running' : exitCode === null ? 'idle' : `exited (${exitCode})`;
  // Red is for a failure the user did not cause. Code 1 gives danger, but the same code after a
  // stop gives no tone, and neither does code 0.
  const tone = running ? 'success' : exitCode && !stopped ? 'danger' : undefined;
  // Also part of the command that a script row saves and is matched by: "dev" becomes "npm run
  // dev". A row is marked only if the current command is exactly that text, so saving and matching
  // must build it the same way.
  const manager = scripts?.packageManager ?? 'npm';
  // Empty while the scripts are absent, which leaves the list out altogether.
  const names = Object.keys(scripts?.scripts ?? {});

  return (
    <Base.Root
      open
      onOpenChange={(_isOpen, { reason, event }) => {
        // Other reasons, such as the focus moving away, are ignored, and so the panel stays open.
        if (reason === 'escape-key' || (reason === 'outside-press' && !isOwnButton(event)))
          onClose();
      }}
    >
      <Base.Portal>
        <Base.Positioner
          className="layer-menu"
          anchor={group}
          align="end"
          sideOffset={8}
          collisionAvoidance={{ side: 'none' }}
        >
          <Base.Popup
            className="float popover run-popover"
            aria-label="Project runner"
            data-expanded={isExpanded || undefined}
            initialFocus={props.takesFocus && field}
          >
            <header>
              <h2 className="title">Run project</h2>
              <span className="run-state">
                <Dot tone={tone} live={running} />
                {state}
              </span>
              <IconButton
                icon="expand"
                small
                label={isExpanded ? 'Shrink logs' : 'Expand logs'}
                tip={isExpanded ? 'Shrink' : 'Expand'}
                onClick={() => setExpanded(!isExpanded)}
              />
            </header>
            {names.length > 0 && (
              <List
                label="Scripts"
                className="run-scripts"
                items={names}
                keyOf={(name) => name}
                selected={names.find((name) => runCommand === `${manager} run ${name}`)}
                row={(name) => (
                  <Row
                    title={name}
                    note={<span className="code">{scripts?.scripts[name]}</span>}
                    tip={scripts?.scripts[name]}
                    current={runCommand === `${manager} run ${name}`}
                    onClick={() => void runner.saveCommand(`${manager} run ${name}`)}
                  />
                )}
              />
            )}
            <div className="run-command">
              <TextField
                ref={field}
                label="Run command"
                labelHidden
                className="code"
                placeholder={scripts?.command ?? 'Custom command, e.g. npm run dev'}
                spellCheck={false}
                value={props.text}
                onChange={props.onType}
                onBlur={props.onLeaveField}
                onKeyDown={({ key, nativeEvent }) => {
                  // During composition, Enter confirms the characters of an input method and must
                  // not start anything.
                  if (key !== 'Enter' || nativeEvent.isComposing) return;
                  // Enter never stops a running project, although onPress would. While one runs,
                  // or with nothing to run, it acts like leaving the field.
                  if (!running && canRun) onPress();
                  else props.onLeaveField();
                }}
              />
              <Button
                kind={running ? 'plain' : 'primary'}
                icon={running ? 'stop' : 'play'}
                busy={running && stopped && 'Stopping…'}
                unavailable={!running && !canRun && 'There is no command to run yet'}
                onClick={onPress}
              >
                {running ? 'Stop' : 'Run'}
              </Button>
            </div>
            {url && (
              <Button
                kind="quiet"
                icon="external"
                className="run-address"
                title={`Open ${url}`}
                onClick={() => openUrl(url)}
              >
                <span className="cut">{url.replace(/^https?:\/\//, '')}</span>
              </Button>
            )}
            <ShareSection projectPath={projectPath} localUrl={running ? url : null} />
            <RunLog logs={runner.logs} />
          </Base.Popup>
        </Base.Positioner>
      </Base.Portal>
    </Base.Root>
  );
}
