/*
 * Lays out the agents' terminals and the user's own shells in a grid beside the floor, with a
 * splitter, a head with the settings, and a strip for those who work without a terminal. Which
 * agents are open, which one fills the wall and the number of columns come from the HQ store,
 * while width, side and the "only working" filter are local state that is loaded at the start and
 * saved on change. From these the wall derives the visible tiles anew on each render. One focused
 * id, kept by useFocusedTile, covers agents and shells alike and decides where typed keys go.
 */
import type { StaffAgent } from '@brenvik/shared-types';
import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Dot } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { Popover } from '../../app/controls/Popover';
import { Segmented } from '../../app/controls/Segmented';
import { Splitter } from '../../app/controls/Splitter';
import { Tooltip } from '../../app/controls/Tooltip';
import { counted } from '../../app/format';
import { useWindowKeys } from '../../app/pageKeys';
import { useHomeFolder } from '../../app/useHomeFolder';
import { isTypeToFocusKey } from '../controls/chatCommands';
import { useElementSize } from '../controls/useElementSize';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import type { HqReading } from '../store/timeline';
import { useHqField } from '../store/useHq';
import { useLetGo } from '../talk/useLetGo';
import { AddTerminalPicker } from './AddTerminalPicker';
import { AgentTerminalTile } from './AgentTerminalTile';
import './HqTerminalsWall.css';
import { OwnShellTile } from './OwnShellTile';
import {
  HQ_WALL_MAX_SHARE,
  HQ_WALL_MIN_SHARE,
  isAtWork,
  isRunLive,
  loadActiveOnly,
  loadWallShare,
  loadWallSide,
  saveActiveOnly,
  saveWallShare,
  saveWallSide,
  TERMINAL_COLUMN_CHOICES,
  terminalGridLayout,
  type WallSide,
} from './terminalsWall';
import { useOwnShells } from './useOwnShells';

/**
 * Reads the store at the moment of the call and subscribes to nothing, so a change of state alone
 * does not render the picker again through it.
 */
const isBusy = (agentId: string) => isAtWork(getHqState().office.agents[agentId]);
/** As one text, which differs only when somebody begins or ends. */
const idsAtWork = ({ roster, office }: HqReading) =>
  roster
    .filter(({ id }) => isAtWork(office.agents[id]))
    .map(({ id }) => id)
    .join();
/**
 * Unlike idsAtWork this covers open terminals only, and also counts agents who are just replying.
 * With "Only working" on, their tiles therefore stay.
 */
const idsLive = ({ openTerminals, office, runLogs }: HqReading) =>
  openTerminals.filter((id) => isAtWork(office.agents[id]) || isRunLive(runLogs[id])).join();

/** The live terminals of the agents and the user's own shells, beside the floor. */
export function HqTerminalsWall() {
  const roster = useHqField((hq) => hq.roster);
  const openTerminals = useHqField((hq) => hq.openTerminals);
  const bigTerminal = useHqField((hq) => hq.bigTerminal);
  const chosenColumns = useHqField((hq) => hq.terminalColumns);
  // Splitting an empty text gives one empty entry and not an empty list, which is why the head
  // filters before it counts. The ids must not contain a comma. The number covers the whole
  // roster, with or without a terminal.
  const atWork = useHqField(idsAtWork).split(',');
  const live = useHqField(idsLive).split(',');
  // The loaders are passed and not called, so React runs them for the first render only.
  const [isActiveOnly, setActiveOnly] = useState(loadActiveOnly);
  // A share of the width from HQ_WALL_MIN_SHARE to HQ_WALL_MAX_SHARE; 0.5 becomes a flex basis of
  // 50%. The splitter stores what saveWallShare returns and not its own value, so the state
  // follows what that function makes of it.
  const [share, setShare] = useState(loadWallShare);
  const [side, setSide] = useState(loadWallSide);
  // open returns the id of the new shell, which the wall focuses at once.
  const { shells, ...ownShells } = useOwnShells();
  const wall = useRef<HTMLElement>(null);
  const grid = useRef<HTMLDivElement>(null);
  // Until the grid has been measured, the layout is computed for a room of 0 by 0.
  const room = useElementSize(grid) ?? { width: 0, height: 0 };
  const [focusedId, setFocused] = useFocusedTile(wall);

  // Keeps the order in which the terminals are listed, and drops an id that has no agent in the
  // roster.
  const people = openTerminals.flatMap((id) => roster.find((agent) => agent.id === id) ?? []);
  // A list of one or none. If the big terminal is not among the open ones, the wall falls back to
  // the normal grid.
  const big = people.filter(({ id }) => id === bigTerminal);
  const isFilled = big.length > 0;
  // The big terminal is shown even when its agent is idle and only the working ones are wanted.
  const shown = isFilled ? big : people.filter(({ id }) => !isActiveOnly || live.includes(id));
  // The filter does not touch the shells, so one open shell is enough to keep the empty message
  // away. Only a big terminal hides them.
  const shownShells = isFilled ? [] : shells;
  // With 5 agents open and 2 of them live, the filter leaves 3 waiting. The number is used only
  // when nothing at all is shown.
  const waiting = people.length - shown.length;
  const count = shown.length + shownShells.length;
  // A big terminal has one column whatever the user chose. The choice itself stays untouched and
  // holds again afterwards.
  const { columns, tileHeight } = terminalGridLayout(count, room, isFilled ? 1 : chosenColumns);
  const withoutTile = roster.filter(({ id }) => atWork.includes(id) && !openTerminals.includes(id));

  useSelectedInView(grid);
  // Runs over the whole list whenever it changes, so loadTerminal is called again for terminals
  // that were open before and has to bear that.
  useEffect(() => {
    for (const id of openTerminals) void hqActions.loadTerminal(id);
  }, [openTerminals]);

  const closeShell = (id: string) => ownShells.close(id);
  return (
    <>
      <Splitter
        label="Resize the terminals (double-click: half and half)"
        tip="Drag to resize · double-click for half and half"
        unit="share"
        after={side === 'right'}
        value={share}
        min={HQ_WALL_MIN_SHARE}
        max={HQ_WALL_MAX_SHARE}
        initial={0.5}
        onChange={(next) => setShare(saveWallShare(next))}
      />
      <aside
        ref={wall}
        className="hq-wall"
        data-side={side}
        aria-label="Terminals"
        style={{ flexBasis: `${share * 100}%` }}
      >
        <header className="hq-wall-head">
          <h2>Terminals</h2>
          <span className="label cut">{atWork.filter(Boolean).length} running</span>
          <AddTerminal
            people={roster.filter(({ id }) => !openTerminals.includes(id))}
            onShell={(cwd, label) => setFocused(ownShells.open(cwd, label))}
          />
          <WallSettings
            isActiveOnly={isActiveOnly}
            onActiveOnly={(isOn) => {
              // The state changes the wall now, and saving keeps the choice for the next time it
              // is mounted. The two must go together here, for the side, and for "Show all".
              setActiveOnly(isOn);
              saveActiveOnly(isOn);
            }}
            columns={chosenColumns}
            side={side}
            onSide={(next) => {
              setSide(next);
              saveWallSide(next);
            }}
          />
        </header>
        <div
          ref={grid}
          className="hq-wall-grid"
          style={{
            gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
            gridAutoRows: tileHeight,
          }}
        >
          {shownShells.map((shell) => (
            <OwnShellTile
              key={shell.id}
              shell={shell}
              isFocused={shell.id === focusedId}
              onFocus={setFocused}
              onClose={closeShell}
            />
          ))}
          {shown.map((agent) => (
            <AgentTerminalTile
              key={agent.id}
              agent={agent}
              isBig={isFilled}
              isFocused={agent.id === focusedId}
              onFocus={setFocused}
            />
          ))}
          {count === 0 && (
            <p className="hq-wall-empty">
              {waiting > 0 ? (
                <>
                  Nobody is working right now — {counted(waiting, 'terminal')} waiting.{' '}
                  <Button
                    small
                    kind="quiet"
                    onClick={() => {
                      // Shown only when the filter hides every open terminal. It switches the
                      // filter off for good, not just for this view.
                      setActiveOnly(false);
                      saveActiveOnly(false);
                    }}
                  >
                    Show all
                  </Button>
                </>
              ) : (
                "No terminals yet. Someone's first piece of work opens theirs — or open one with + Terminal."
              )}
            </p>
          )}
        </div>
        {withoutTile.length > 0 && <WithoutTerminal people={withoutTile} />}
      </aside>
    </>
  );
}

interface AddTerminalProps {
  people: readonly StaffAgent[];
  /**
   * Gets the folder and the label of the shell to open; the wall then opens and focuses it.
   */
  onShell: (cwd: string, label: string) => void;
}

/**
 * The popover hands its close function to the picker. Picking somebody or starting a shell acts
 * first and then closes, and the picker can also close without a choice.
 */
function AddTerminal({ people, onShell }: AddTerminalProps) {
  const company = useHqField((hq) => hq.company);
  const home = useHomeFolder();
  return (
    <Popover
      label="Open someone's terminal"
      trigger={
        <Button
          small
          kind="quiet"
          icon="plus"
          title="Open someone's terminal, or a terminal of your own"
        >
          Terminal
        </Button>
      }
    >
      {(close) => (
        <AddTerminalPicker
          {...{ company, people, isBusy, home }}
          onPick={(agentId) => {
            hqActions.openTerminal(agentId);
            close();
          }}
          onShell={(cwd, label) => {
            onShell(cwd, label);
            close();
          }}
          onClose={close}
        />
      )}
    </Popover>
  );
}

interface WallSettingsProps {
  isActiveOnly: boolean;
  onActiveOnly: (isOn: boolean) => void;
  /**
   * 0 stands for "Fit", which leaves the number of columns to the layout.
   */
  columns: number;
  side: WallSide;
  onSide: (side: WallSide) => void;
}

/**
 * Holds no state: each choice goes up to the wall, except the columns, which go straight to the
 * store. Segmented works with text here, so a column count is turned into "2" for display and back
 * into 2 on change.
 */
const WallSettings = (props: WallSettingsProps) => (
  <Popover
    label="Terminal settings"
    trigger={<IconButton small icon="gear" label="Terminal settings" />}
  >
    <div className="hq-wall-setting">
      <span>Show</span>
      <Segmented
        label="Show"
        value={props.isActiveOnly ? 'working' : 'open'}
        onChange={(value) => props.onActiveOnly(value === 'working')}
        options={[
          { value: 'open', label: 'All open' },
          { value: 'working', label: 'Only working' },
        ]}
      />
    </div>
    <div className="hq-wall-setting">
      <span>Columns</span>
      <Segmented
        label="Columns"
        value={String(props.columns)}
        onChange={(value) => hqActions.setTerminalColumns(Number(value))}
        options={TERMINAL_COLUMN_CHOICES.map((columns) => ({
          value: String(columns),
          label: columns === 0 ? 'Fit' : String(columns),
        }))}
      />
    </div>
    <div className="hq-wall-setting">
      <span>Side</span>
      <Segmented
        label="Side"
        value={props.side}
        onChange={props.onSide}
        options={[
          { value: 'left', label: 'Left' },
          { value: 'right', label: 'Right' },
        ]}
      />
    </div>
  </Popover>
);

/**
 * Gets only people at work whose terminal is not open, so the dot can be live without a check.
 * Opening a terminal takes its agent out of this strip.
 */
const WithoutTerminal = ({ people }: { people: readonly StaffAgent[] }) => (
  <div className="hq-wall-others">
    <span className="label">Working without a terminal</span>
    {people.map(({ id, name, hue }) => (
      <Tooltip key={id} label={`Open ${name}'s terminal`}>
        <Button small kind="quiet" onClick={() => hqActions.openTerminal(id)}>
          <Dot color={`hsl(${hue} var(--person))`} live />
          {name}
        </Button>
      </Tooltip>
    ))}
  </div>
);

/** The tile that the user has last pressed or typed into. What is typed on the wall goes to it. */
function useFocusedTile(wall: RefObject<HTMLElement | null>) {
  const [focusedId, setFocused] = useState<string | null>(null);
  // A shell's id has no entry among the agents, so this stays false for it, as it does when
  // nothing is focused.
  const isTalking = useHqField(
    (hq) => focusedId !== null && hq.office.agents[focusedId]?.talking !== undefined,
  );
  // Hooks cannot be called conditionally, so this one also runs while no tile is focused, with
  // isTalking false.
  useLetGo(focusedId ?? '', isTalking);

  useEffect(() => {
    if (focusedId === null) return;
    // A target that is not a node, such as the window itself, counts as outside the wall.
    const turnAway = ({ target }: Event) => {
      if (!(target instanceof Node && wall.current?.contains(target))) setFocused(null);
    };
    // A press is needed for places that cannot take the focus, and focusin for moves by keyboard.
    const kinds = ['mousedown', 'focusin'];
    // Listens in the capture phase, so a handler further down that stops the event cannot hide it.
    // Removal has to pass the same flag, or the listener would stay.
    for (const kind of kinds) window.addEventListener(kind, turnAway, true);
    return () => {
      for (const kind of kinds) window.removeEventListener(kind, turnAway, true);
    };
  }, [focusedId, wall]);

  // The key itself then types into the field.
  useWindowKeys(
    (event) => {
      if (focusedId === null || !wall.current || !isTypedOnWall(event, wall.current)) return;
      // Shell tiles carry no data-agent, so for a focused shell nothing is found and nothing
      // happens here; the shell's pane is told through its own focused prop.
      wall.current
        .querySelector<HTMLElement>(`[data-agent="${CSS.escape(focusedId)}"] .tile-tell input`)
        ?.focus({ preventScroll: true });
    },
    { first: true, enabled: focusedId !== null },
  );
  // The callback is stable because the agent tiles are memoized and would otherwise render with
  // every render of the wall.
  return [focusedId, useCallback((id: string) => setFocused(id), [])] as const;
}

/**
 * No focus, or focus on the body, counts as being on the wall. After a press on a log and a blur,
 * keys still reach the agent; with the cursor in a field beside the wall they do not.
 */
function isTypedOnWall(event: KeyboardEvent, wall: HTMLElement): boolean {
  const focus = document.activeElement;
  const isElsewhere = focus && focus !== document.body && !wall.contains(focus);
  return !isElsewhere && isTypeToFocusKey(event);
}

/** Brings the terminal of the agent whom the user selects into view. */
function useSelectedInView(grid: RefObject<HTMLElement | null>): void {
  const selected = useHqField((hq) => hq.selectedAgent);
  // Runs when the selection changes, not when a tile appears, so a terminal opened later for the
  // same agent is not scrolled to. An agent without a tile is passed over, and "nearest" leaves a
  // fully visible tile where it is.
  useEffect(() => {
    if (selected === null) return;
    grid.current
      ?.querySelector(`[data-agent="${CSS.escape(selected)}"]`)
      ?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }, [selected, grid]);
}
