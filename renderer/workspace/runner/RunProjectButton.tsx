/*
 * Shows one button that starts or stops the project's command, a chip with its address, and a
 * popover for the command and its output. What the host knows comes from the runner hook; this
 * component keeps just the popover's state and the text that is not saved yet. The button, the
 * popover and the menu commands share the functions below, so a run started from any of them
 * clears the unsaved text and opens the output.
 */
import { useEffect, useRef, useState } from 'react';
import { useCommandHandlers } from '../../app/commandBus';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { Tooltip } from '../../app/controls/Tooltip';
import { useMenuContext } from '../../app/menuState';
import { openUrl, shortUrl } from './openUrl';
import { RunPopover } from './RunPopover';
import { subscribeShare } from './shareStore';
import { useProjectRunner } from './useProjectRunner';
import './Runner.css';

/** Starts and stops the project's command, usually its dev server, and shows its address. */
export const RunProjectButton = ({ projectPath }: { projectPath: string }) => (
  <ProjectRunner key={projectPath} projectPath={projectPath} />
);

/**
 * The wrapper above uses the path as key, so another project mounts this anew, and neither unsaved
 * text nor an open popover is carried over.
 */
function ProjectRunner({ projectPath }: { projectPath: string }) {
  const group = useRef<HTMLDivElement>(null);
  const runner = useProjectRunner(projectPath);
  const { running, stopped, url, exitCode, command, scripts } = runner;
  /** A run shows its output, and the user may go on typing elsewhere. */
  const [opened, setOpened] = useState<'for use' | 'for output'>();
  const isOpen = opened !== undefined;
  // A preview ends with its command, also while nobody looks at it.
  useEffect(() => subscribeShare(() => undefined), []);
  /** The text in the command field that is not saved yet. */
  const [typed, setTyped] = useState<string>();

  const runCommand = command ?? scripts?.command ?? null;
  // An emptied field stays empty here, because only undefined falls back to the saved command.
  const fieldText = (typed ?? command ?? '').trim();
  // With the popover closed, or its field blank, this is the usual command. With "vite --host" in
  // the open field, it is that text.
  const toRun = (isOpen && fieldText) || runCommand;
  // An exit code of 0 or null is no failure, nor is any code after the user has stopped the run.
  const hasFailed = !running && !stopped && !!exitCode;

  function saveTyped() {
    setTyped(undefined);
    // The state set above changes with the next render, so `typed` still has the old text here.
    // Text equal to the saved command is not saved again.
    if (typed !== undefined && fieldText !== (command ?? '')) void runner.saveCommand(fieldText);
  }
  function open(what: typeof opened = 'for use') {
    // A popover that is already open keeps its purpose, so starting a run from the field does not
    // turn it into one opened for output.
    setOpened((now) => now ?? what);
    // The scripts may have been edited since they were read.
    void runner.readScripts();
  }
  function close() {
    saveTyped();
    setOpened(undefined);
  }
  function run(text?: string) {
    setTyped(undefined);
    open('for output');
    void runner.run(text);
  }
  const press = () => {
    if (running) void runner.stop();
    else if (toRun) run(isOpen ? fieldText : undefined);
    else open();
  };

  useMenuContext({ hasDevServer: running });
  useCommandHandlers({
    'run.startDevServer': !running && runCommand ? () => run() : undefined,
    'run.stopDevServer': running ? runner.stop : undefined,
  });

  const name = running ? 'Stop project' : runCommand ? `Run: ${runCommand}` : 'Set up run command';
  return (
    // biome-ignore lint/a11y/useSemanticElements: a group of fields is something else
    <div className="runner" role="group" aria-label="Run project" ref={group}>
      {running && url && (
        <Tooltip label={`Open ${url}`}>
          <Chip onClick={() => openUrl(url)}>{shortUrl(url)}</Chip>
        </Tooltip>
      )}
      <Tooltip label={hasFailed ? `${name} — last run failed` : name}>
        <Button
          kind="quiet"
          small
          aria-label={name}
          className="runner-main"
          icon={running ? 'stop' : 'play'}
          data-tone={running ? 'success' : undefined}
          busy={running && stopped && 'Stopping…'}
          onClick={press}
        >
          {running ? 'Stop' : 'Run'}
          {hasFailed && <Dot tone="danger" />}
        </Button>
      </Tooltip>
      <IconButton
        icon="down"
        small
        className="runner-caret"
        label="Run command and logs"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={isOpen ? close : () => open()}
      />
      {isOpen && (
        <RunPopover
          {...{ projectPath, runner, runCommand, group }}
          canRun={toRun !== null}
          takesFocus={opened === 'for use'}
          text={typed ?? command ?? ''}
          onType={setTyped}
          onLeaveField={saveTyped}
          onPress={press}
          onClose={close}
        />
      )}
    </div>
  );
}
