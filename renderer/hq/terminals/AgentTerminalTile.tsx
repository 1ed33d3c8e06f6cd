/*
 * Draws one agent's terminal on the wall: a header with the state and the buttons, the browser
 * picture if there is one, the log, and a line to write to the agent. The tile reads its live data
 * from the HQ store by the agent's id, while the wall passes down only the agent, two flags and
 * the focus callback. Pressing the tile or focusing its field reports the id through onFocus, and
 * the wall answers with isFocused. Messages and button presses go out through hqActions, so the
 * tile keeps no lasting state of its own.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { Minimize2 } from 'lucide-react';
import { type MouseEvent, memo } from 'react';
import { Dot } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { Tooltip } from '../../app/controls/Tooltip';
import { RunTerminal } from '../controls/RunTerminal';
import { StopButton } from '../controls/StopButton';
import { useSending } from '../controls/useSending';
import { hqActions } from '../store/hqActions';
import { AGENT_PHASE_LABELS, POSITION_LABELS } from '../store/labels';
import { useRunView } from '../store/runViews';
import { useHqField } from '../store/useHq';
import { AgentBrowserThumb } from './agentBrowser';
import { isAtWork, isRunLive } from './terminalsWall';

interface AgentTerminalTileProps {
  agent: StaffAgent;
  /** It fills the wall. */
  isBig: boolean;
  /** What is typed on the wall goes to this agent. */
  isFocused: boolean;
  /**
   * Must keep its identity between renders, or the memo around the tile gains nothing. The wall
   * passes a callback made with useCallback.
   */
  onFocus: (agentId: string) => void;
}

/** What an agent does, as a terminal shows it, with a line to tell them something. */
export const AgentTerminalTile = memo(function AgentTerminalTile(props: AgentTerminalTileProps) {
  const { agent, isBig, isFocused, onFocus } = props;
  const { id, name, hue } = agent;
  const log = useHqField((hq) => hq.runLogs[id]);
  // Only the office state counts here, and the stop button hangs on it. An agent who merely
  // replies is live but not busy, and so has no stop button.
  const isBusy = useHqField((hq) => isAtWork(hq.office.agents[id]));
  const isPicked = useHqField((hq) => hq.selectedAgent === id);
  const browser = useRunView(id);
  // Wider than isBusy: a run whose log is still going makes the dot and the log live, even when
  // the office shows no work.
  const isLive = isBusy || isRunLive(log);

  // Runs on mouse up, since only then is it known whether the press has selected text. The press
  // itself has already made this the focused tile through onMouseDown.
  function release({ target, currentTarget }: MouseEvent<HTMLElement>) {
    // closest also catches a press on an icon or text inside a button, which must keep its own
    // effect and not lose the focus to the field.
    const isControl = target instanceof Element && target.closest('button, input, a');
    // Somebody who selects text wants to copy it.
    if (isControl || !getSelection()?.isCollapsed) return;
    // Without preventScroll the browser could scroll the wall to the field and move the log from
    // under the pointer.
    currentTarget.querySelector<HTMLElement>('.tile-tell input')?.focus({ preventScroll: true });
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: one of many tiles is no landmark
    <div
      className="terminal-tile"
      role="group"
      aria-label={`${name}'s terminal`}
      data-agent={id}
      data-live={isLive || undefined}
      data-picked={isPicked || undefined}
      data-focused={isFocused || undefined}
      onMouseDown={() => onFocus(id)}
      onMouseUp={release}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a short way to the button "Fill the wall" */}
      <header
        onDoubleClick={({ target, currentTarget }) => {
          // Only the bare header counts. A double click on the expand button bubbles up here after
          // two clicks of its own, and would toggle the size a third time.
          if (target === currentTarget) hqActions.toggleBigTerminal(id);
        }}
      >
        <Tooltip label={isPicked ? 'Stop following' : 'Follow on the floor'} detail={[agent.role]}>
          <button
            type="button"
            className="tile-person"
            aria-pressed={isPicked}
            onClick={() => hqActions.followOnFloor(isPicked ? null : id)}
          >
            <Dot color={`hsl(${hue} var(--person))`} live={isLive} />
            <b className="cut">{name}</b>
            <span className="cut">
              {agent.position ? POSITION_LABELS[agent.position] : agent.role}
            </span>
          </button>
        </Tooltip>
        <TileState agentId={id} isBusy={isBusy} />
        {isBusy && (
          <StopButton
            compact
            what={`what ${name} is doing`}
            onStop={() => hqActions.stopAgent(id)}
          />
        )}
        <IconButton
          small
          icon={isBig ? Minimize2 : 'expand'}
          label={isBig ? 'Back to all terminals' : `Fill the wall with ${name}'s terminal`}
          tip={isBig ? 'Back to all terminals' : 'Fill the wall'}
          onClick={() => hqActions.toggleBigTerminal(id)}
        />
        <IconButton
          small
          icon="windows"
          label={`Open ${name}'s window`}
          onClick={() => hqActions.selectAgent(id, undefined, 'terminal')}
        />
        <IconButton
          small
          icon="close"
          label={`Close ${name}'s terminal`}
          tip="Close this terminal"
          onClick={() => hqActions.closeTerminal(id)}
        />
      </header>
      {browser?.frame && (
        <AgentBrowserThumb view={browser} name={name} onOpen={() => hqActions.watchBrowser(id)} />
      )}
      <div className="tile-log">
        <RunTerminal log={log} live={isLive} name={name} />
      </div>
      <AgentTellInput agent={agent} onFocus={onFocus} />
    </div>
  );
});

function TileState({ agentId, isBusy }: { agentId: string; isBusy: boolean }) {
  // The selector builds the finished text itself, so a change in the store that leaves the wording
  // alone yields an equal string. Work comes first, then a live log, then idleness.
  const words = useHqField(({ office, company, runLogs }) => {
    const view = office.agents[agentId];
    const log = runLogs[agentId];
    if (isBusy && view) {
      // The project may be missing from the grants, and then the phase stands alone: "Reading", or
      // "Reading · Tides" for a project named Tides.
      const project = company.grants.find(({ projectId }) => projectId === view.projectId);
      return AGENT_PHASE_LABELS[view.phase] + (project ? ` · ${project.name}` : '');
    }
    if (isRunLive(log)) return 'Replying';
    // A log that is absent and one without lines read the same, "No turns yet".
    return log?.lines.length ? 'Idle' : 'No turns yet';
  });
  return (
    <span className="tile-state cut" title={words}>
      {words}
    </span>
  );
}

function AgentTellInput({
  agent: { id, name },
  onFocus,
}: Pick<AgentTerminalTileProps, 'agent' | 'onFocus'>) {
  // The key holds the agent's id, which keeps the sending of one tile apart from that of another.
  // During sending the field is read-only and not disabled, so that it can keep the focus.
  const { text, setText, isSending, submit } = useSending(`tell ${id}`, (body) =>
    hqActions.talkTo(id, body),
  );
  return (
    <form
      className="tile-tell"
      onSubmit={(event) => {
        // Enter submits the form, and without this the browser would load the page anew.
        event.preventDefault();
        void submit();
      }}
    >
      <span aria-hidden="true">›</span>
      <input
        dir="auto"
        aria-label={`Message ${name}`}
        placeholder={`Tell ${name}…`}
        spellCheck={false}
        autoComplete="off"
        readOnly={isSending}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onFocus={() => onFocus(id)}
      />
    </form>
  );
}
