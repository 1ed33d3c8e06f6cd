/*
 * Lays side views around the office: the chat feed goes with the floor, the terminals and the
 * browser of a watched agent go with the stage. Both wrappers render their children in any case
 * and read the store to decide what joins them. The panels come through dynamic imports, so their
 * code is loaded apart from this module.
 */
import { type ReactNode, useRef } from 'react';
import { loadOnUse } from '../../app/loadOnUse';
import { PaneBoundary } from '../../app/PaneBoundary';
import { useElementSize } from '../controls/useElementSize';
import { useHqField } from '../store/useHq';
import './FloorSides.css';

const HqFeedPanel = loadOnUse(async () => (await import('../feed/HqFeedPanel')).HqFeedPanel);
const HqTerminalsWall = loadOnUse(
  async () => (await import('../terminals/HqTerminalsWall')).HqTerminalsWall,
);
const AgentBrowserWatch = loadOnUse(
  async () => (await import('../terminals/agentBrowser')).AgentBrowserWatch,
  null,
);

/** The floor, with what the team says and does beside or below it. */
export function WithFeed({ children }: { children: ReactNode }) {
  const hasFeed = useHqField((hq) => hq.feed);
  const area = useRef<HTMLDivElement>(null);
  // The feed is given the measured size of this box, so it stays out until there is one, even when
  // the store asks for it.
  const room = useElementSize(area);
  return (
    <div ref={area} className="hq-with-feed">
      <div className="hq-floor-room">{children}</div>
      {hasFeed && room && (
        <PaneBoundary label="Chat and activity">
          <HqFeedPanel room={room} />
        </PaneBoundary>
      )}
    </div>
  );
}

/** The stage, with the terminals beside it. The board has the whole width. */
export function WithTerminals({ isSetUp, children }: { isSetUp: boolean; children: ReactNode }) {
  const isFloor = useHqField((hq) => hq.stage === 'floor') && isSetUp;
  const hasWall = useHqField((hq) => hq.terminals) && isFloor;
  // An id that is no longer in the roster finds nobody, and the browser view goes away with the
  // person.
  const watched = useHqField((hq) => hq.roster.find(({ id }) => id === hq.watching));
  return (
    <div className="hq-with-terminals">
      {children}
      {hasWall && (
        <PaneBoundary label="The terminals">
          <HqTerminalsWall />
        </PaneBoundary>
      )}
      {isFloor && watched && <AgentBrowserWatch agent={watched} />}
    </div>
  );
}
