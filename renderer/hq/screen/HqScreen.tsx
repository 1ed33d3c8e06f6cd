/*
 * Lays out the screen of the company and decides what its middle shows. `HqScreen` reads from the
 * shared store whether the company is set up and whether the side panel is open, and hands that
 * down with `visible`. `Stage` turns the same store into a loading line, the onboarding, an
 * invitation to add a project, the board or the floor. Two notices above it report a live error
 * and an office that was read in part. Clicks and keys go out through `hqActions`, and the result
 * comes back as new store fields.
 */
import type { OpenProjectTab } from '@brenvik/shared-types';
import { useEffect } from 'react';
import { useCommandHandlers } from '../../app/commandBus';
import { Button } from '../../app/controls/Button';
import { Empty } from '../../app/controls/Empty';
import { IconButton } from '../../app/controls/IconButton';
import { Loading } from '../../app/controls/Loading';
import { Notice } from '../../app/controls/Notice';
import { PaneBoundary } from '../../app/PaneBoundary';
import { TopBarEnd } from '../../app/topbar/slots';
import { BoardStage } from '../board/BoardStage';
import { FloorTicketDrawer } from '../board/FloorTicketDrawer';
import { HqOnboarding } from '../onboarding/HqOnboarding';
import { hqActions } from '../store/hqActions';
import { hqBridge } from '../store/hqState';
import { useHqField, useHqSidePanel, useReplayClock } from '../store/useHq';
import { WidgetLayer } from '../windows/WidgetLayer';
import { AloneRail } from './AloneRail';
import { WithFeed, WithTerminals } from './FloorSides';
import { FloorStage } from './FloorStage';
import { HqDialogs } from './HqDialogs';
import { HqSidePanel } from './HqSidePanel';
import { HqToolbar } from './HqToolbar';
import { useHqKeys } from './useHqKeys';
import { useIsTicketInFront } from './useTicketInFront';
import './HqScreen.css';

export interface HqScreenProps {
  visible: boolean;
  projects: readonly OpenProjectTab[];
  /** The workspace does not show the list of the company beside it. */
  alone?: boolean;
}

/** The company of agents: its board or floor, its windows and dialogs, and a side panel for its projects. */
export function HqScreen({ visible, projects, alone }: HqScreenProps) {
  // A company counts as set up once its roster holds an assistant. The rail, the widgets, the keys
  // and most of the toolbar wait for this, so a roster that loses its assistant brings the
  // onboarding back.
  const isSetUp = useHqField(({ roster }) =>
    roster.some(({ position }) => position === 'assistant'),
  );
  const isPanelOpen = useHqSidePanel();
  useReplayClock(visible);
  const isTicketInFront = useIsTicketInFront();
  // The keys need both conditions: a hidden screen must not react to them, and before the
  // assistant is hired there is nothing for them to act on.
  useHqKeys({ enabled: visible && isSetUp, isTicketInFront });
  // The command has a handler just while the screen is visible, so the shortcut does not toggle
  // this panel from behind another screen.
  useCommandHandlers({
    'panel.toggle': visible ? () => hqActions.toggleSidePanel() : undefined,
  });
  return (
    <div className="hq-screen">
      <TopBarEnd>
        <IconButton
          icon="panel"
          label={isPanelOpen ? 'Hide side panel' : 'Show side panel'}
          keys="⇧⌘B"
          pressed={isPanelOpen}
          onClick={() => hqActions.toggleSidePanel()}
        />
      </TopBarEnd>
      {alone && isSetUp && <AloneRail />}
      <div className="hq-main">
        <HqToolbar isSetUp={isSetUp} />
        <ErrorLine />
        <RestoreHint />
        <WithTerminals isSetUp={isSetUp}>
          <div className="hq-stage" data-ticket-in-front={isTicketInFront || undefined}>
            <Stage {...{ isSetUp, visible }} />
            {isSetUp && <WidgetLayer />}
          </div>
        </WithTerminals>
      </div>
      <HqSidePanel open={isPanelOpen} visible={visible} projects={projects} />
      <HqDialogs projects={projects} />
    </div>
  );
}

/**
 * The order of the checks matters. Loading comes first, because `isSetUp` is read from the roster,
 * and before the state is there an existing company could pass for a new one. Setup comes next,
 * then the empty board, and the chosen stage last.
 */
function Stage({ isSetUp, visible }: { isSetUp: boolean; visible: boolean }) {
  const isLoaded = useHqField((hq) => hq.loaded);
  const isUnreachable = useHqField((hq) => hq.backendError !== null);
  const company = useHqField((hq) => hq.company);
  const stage = useHqField((hq) => hq.stage);
  // Both lists must be empty. A company whose projects were all removed but which still has
  // tickets keeps its board, and the floor opens even without any work.
  const hasNoWork = useHqField(
    (hq) => hq.company.grants.length === 0 && hq.office.tickets.length === 0,
  );
  const floorTicket = useHqField((hq) => hq.floorTicket);
  if (!isLoaded)
    return isUnreachable ? (
      <p className="empty" role="status">
        Backend unreachable — retrying…
      </p>
    ) : (
      <Loading>Opening the office…</Loading>
    );
  // Onboarding has to save the assistant it hires, so it is offered just where the bridge has
  // `saveAgent`. Elsewhere a line points to the desktop app.
  if (!isSetUp)
    return hqBridge()?.saveAgent ? (
      <HqOnboarding company={company} />
    ) : (
      <Empty icon="people">A company of agents is started in the desktop app.</Empty>
    );
  if (hasNoWork && stage === 'board')
    return (
      <Empty
        icon="folder"
        action={
          <Button kind="primary" onClick={() => hqActions.openGrant()}>
            Add a project
          </Button>
        }
      >
        <b>Your company is just the lounge for now.</b>
        <br />
        Give it a project and a room goes up for that project's team.
      </Empty>
    );
  // The drawer belongs to the floor, not to the board. Its key is the ticket id, so opening
  // another ticket mounts a new drawer and no local state passes from one ticket to the next.
  return stage === 'board' ? (
    <PaneBoundary label="The board">
      <BoardStage />
    </PaneBoundary>
  ) : (
    <PaneBoundary label="The floor">
      <WithFeed>
        <FloorStage isVisible={visible} />
      </WithFeed>
      {floorTicket && <FloorTicketDrawer key={floorTicket} ticketId={floorTicket} />}
    </PaneBoundary>
  );
}

const ERROR_SHOWN_MS = 12_000;

/** What went wrong last. It goes by itself after a while. */
function ErrorLine() {
  const error = useHqField((hq) => hq.liveError);
  // A new error clears the timer of the one before, so each text gets its full 12 seconds. An
  // error at second 10 stays until second 22, not 12. The same text set again while it shows does
  // not start the time anew.
  useEffect(() => {
    if (!error) return;
    const timer = setTimeout(hqActions.dismissError, ERROR_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [error]);
  return (
    error && (
      <Notice tone="danger" className="hq-notice" onDismiss={hqActions.dismissError}>
        {error}
      </Notice>
    )
  );
}

function RestoreHint() {
  // This hint picks its problem by the opening words of the message. Whoever rewords that message
  // must change the prefix here too, or the hint with its retry button no longer appears. Other
  // backend errors are not shown by it.
  const problem = useHqField((hq) => hq.backendError);
  return (
    problem?.startsWith('Some of the office') && (
      <Notice
        tone="warn"
        className="hq-notice"
        action={
          <Button small onClick={hqActions.retryState}>
            Try again
          </Button>
        }
      >
        {problem}
      </Notice>
    )
  );
}
