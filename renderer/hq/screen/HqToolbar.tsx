/*
 * Draws the bar above the stage: the name of the company, a line of numbers, and buttons that
 * change the store through `hqActions`. Each pressed state is read back from the store, so a
 * button also follows changes made by key or elsewhere. `numbersOf` folds roster, usage and
 * projects into a single string.
 */
import { Button } from '../../app/controls/Button';
import { Keys } from '../../app/controls/Keys';
import { Tooltip } from '../../app/controls/Tooltip';
import { counted } from '../../app/format';
import { probeWebGL } from '../office/scene/webgl';
import { OfficeSettingsPopover } from '../settings/OfficeSettingsPopover';
import { isWorking } from '../status/agentStatus';
import { hqActions } from '../store/hqActions';
import type { HqReading } from '../store/timeline';
import { useHqField } from '../store/useHq';
import { WindowMode } from '../windows/WindowMode';

/** The company at a glance, and what the screen shows of it. */
export function HqToolbar({ isSetUp }: { isSetUp: boolean }) {
  const name = useHqField((hq) => hq.company.name);
  const numbers = useHqField(numbersOf);
  const isPaused = useHqField((hq) => hq.pausedAll);
  const isBoard = useHqField((hq) => hq.stage === 'board');
  // Terminals and chat stand beside the floor alone. On the board both buttons read as not pressed
  // although the store still has them on, and they come back with the floor.
  const hasTerminals = useHqField((hq) => hq.terminals && hq.stage !== 'board');
  const hasFeed = useHqField((hq) => hq.feed && hq.stage !== 'board');
  // Either false or the reason why a button cannot be used yet. Pausing does not take it, so it
  // works before anyone is hired.
  const unavailable = !isSetUp && 'Hire your assistant first';
  return (
    <div className="hq-toolbar" role="toolbar" aria-label="Company">
      <h2 className="cut">{name}</h2>
      <span className="label cut">{numbers}</span>
      <span className="hq-toolbar-gap" />
      <Tooltip label="Every action, by keyboard" keys="⌘K">
        <Button small kind="quiet" unavailable={unavailable} onClick={hqActions.openPalette}>
          Actions <Keys>⌘K</Keys>
        </Button>
      </Tooltip>
      <Tooltip label="Stops every trigger and run until resumed">
        <Button small kind={isPaused ? 'danger' : 'quiet'} onClick={hqActions.togglePauseAll}>
          {isPaused ? 'Resume all' : 'Pause all'}
        </Button>
      </Tooltip>
      <Tooltip label={isBoard ? 'Back to the floor' : 'Every ticket by stage'} keys="⌘J">
        <Button
          small
          kind="quiet"
          aria-pressed={isBoard}
          unavailable={unavailable}
          onClick={() => hqActions.setStage(isBoard ? 'floor' : 'board')}
        >
          Board <Keys>⌘J</Keys>
        </Button>
      </Tooltip>
      <Tooltip label="Everyone's terminal beside the floor, live">
        <Button
          small
          kind="quiet"
          aria-pressed={hasTerminals}
          unavailable={unavailable}
          onClick={hqActions.toggleTerminals}
        >
          Terminals
        </Button>
      </Tooltip>
      <Tooltip label="What the team says and does, as it happens">
        <Button
          small
          kind="quiet"
          aria-pressed={hasFeed}
          unavailable={unavailable}
          onClick={hqActions.toggleFeed}
        >
          Team chat
        </Button>
      </Tooltip>
      {/* A floor has tools of its own. */}
      {!probeWebGL() && (
        <>
          <WindowMode />
          <OfficeSettingsPopover officeNote="The 3D floor cannot open here. It looks like this where it can." />
        </>
      )}
    </div>
  );
}

/**
 * It returns finished text, so two readings with the same numbers give equal strings, however much
 * else has changed in the office.
 */
function numbersOf({ office, roster, company }: HqReading): string {
  // Someone on the roster whom the office has no view of yet counts as an agent but not as
  // working.
  const working = roster.filter(({ id }) => {
    const view = office.agents[id];
    return view && isWorking(view);
  });
  // Entries from the start of today on are counted, that moment included. With 1.2 spent yesterday
  // and 0.25 and 0.5 today, the line ends in "$0.750 today". Three decimals keep small runs from
  // reading as zero.
  const today = hqActions.todayStart();
  const usd = office.usage.reduce((sum, entry) => (entry.ts >= today ? sum + entry.usd : sum), 0);
  return [
    `${working.length} working`,
    counted(roster.length, 'agent'),
    counted(company.grants.length, 'project'),
    `$${usd.toFixed(3)} today`,
  ].join(' · ');
}
