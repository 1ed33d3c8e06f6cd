/*
 * Shows the company as a 3D office with tags, tools and a list of people over it, or a page that
 * explains why there is no floor. The outer component holds the problem and the number of the
 * attempt, and the inner one holds everything that belongs to a single scene. State from the store
 * is turned into presences for the scene, tags for the picture and rooms for the list. The scene
 * reports back through callbacks: who is hovered, when a frame is drawn, and when it fails.
 */
import { useMemo, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Loading } from '../../app/controls/Loading';
import { Notice } from '../../app/controls/Notice';
import type { Presence } from '../office/scene/officePeople';
import type { Covered } from '../office/scene/officeScene';
import { useOfficeSettings } from '../settings/officeSettings';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';
import { FloorPeopleList } from './FloorPeopleList';
import { FloorTags } from './FloorTags';
import { FloorTools } from './FloorTools';
import { floorPresences } from './floorPresence';
import { floorRooms } from './floorRooms';
import { floorTags, waitingTitles } from './floorTags';
import { type FloorProblem, NoFloor } from './NoFloor';
import { createTagLayer } from './tagLayer';
import { useOfficeScene } from './useOfficeScene';
import './HqFloorView.css';

interface HqFloorViewProps {
  isVisible: boolean;
  /** What stands over the edges of the picture. */
  covered: Covered;
}

/** The company as a live 3D office. */
export function HqFloorView(props: HqFloorViewProps) {
  const [problem, setProblem] = useState<FloorProblem>();
  const [attempt, setAttempt] = useState(0);
  // Raising the attempt changes the key, so React discards the old floor and mounts a new one with
  // a new scene. That matters for the notice about missing parts, where no problem is set and
  // clearing it alone would change nothing.
  function retry() {
    setProblem(undefined);
    setAttempt(attempt + 1);
  }
  return problem ? (
    <NoFloor problem={problem} onRetry={retry} />
  ) : (
    <LiveFloor key={attempt} {...props} onProblem={setProblem} onRetry={retry} />
  );
}

interface LiveFloorProps extends HqFloorViewProps {
  onProblem: (problem: FloorProblem) => void;
  onRetry: () => void;
}

function LiveFloor({ isVisible, covered, onProblem, onRetry }: LiveFloorProps) {
  const host = useRef<HTMLDivElement>(null);
  // Made once for the life of this floor. It gets a function instead of the element, because the
  // ref is still empty during the first render.
  const [layer] = useState(() => createTagLayer(() => host.current));
  // Only the id is kept, so the card shows the agent's current entry in the roster and disappears
  // if there is none.
  const [hoveredId, setHovered] = useState<string | null>(null);
  const company = useHqField((hq) => hq.company);
  const roster = useHqField((hq) => hq.roster);
  const office = useHqField((hq) => hq.office);
  const cursor = useHqField((hq) => hq.cursor);
  const decisions = useHqField((hq) => hq.decisions);
  const showsAll = useOfficeSettings().tags;

  const presence = usePresence();
  const { scene, isBuilt, isWhole } = useOfficeScene(host, {
    ...{ isVisible, covered, presence, onProblem },
    onHover: setHovered,
    onFrame: layer.follow,
  });
  // Worked out again only when one of its four inputs changes, not when the pointer moves to
  // another person.
  const tags = useMemo(() => {
    const waiting = waitingTitles(office.inbox, decisions);
    return floorTags({ roster, office, cursor, waiting });
  }, [roster, office, cursor, decisions]);
  // Uses all the tags, even when the picture hides those for work, so the list still tells what
  // everybody does.
  const rooms = floorRooms({ company, roster, agents: office.agents, presence, tags });

  return (
    <section className="floor" aria-label="Floor">
      <div ref={host} className="floor-picture" />
      <FloorTags
        tags={showsAll ? tags : tags.filter(({ kind }) => kind !== 'work')}
        layer={layer}
        hovered={roster.find(({ id }) => id === hoveredId)}
      />
      {!isBuilt && <Loading>Opening the floor…</Loading>}
      <FloorTools scene={scene} />
      <FloorPeopleList rooms={rooms} onFocusRoom={(areaId) => scene?.focus(areaId)} />
      {!isWhole && (
        <Notice
          tone="warn"
          className="float floor-notice"
          action={
            <Button small onClick={onRetry}>
              Try again
            </Button>
          }
        >
          Some of the office could not be loaded.
        </Notice>
      )}
      {company.grants.length === 0 && (
        <div className="float floor-hint">
          <b>Your company is just the lounge for now.</b>
          <p>Give it a project and a room goes up for that project's team.</p>
          <Button kind="primary" onClick={() => hqActions.openGrant()}>
            Add a project
          </Button>
        </div>
      )}
    </section>
  );
}

/** A new map only when somebody's place or work has changed: each one makes the scene look at everybody again. */
function usePresence(): ReadonlyMap<string, Presence> {
  // A newly built map would differ from the last one each time, while equal text compares as
  // equal. Presences must therefore survive JSON: a field that is undefined, for instance, is lost
  // on the way.
  const text = useHqField(({ roster, office, company }) =>
    JSON.stringify([...floorPresences(roster, office.agents, company)]),
  );
  // The text is a list of pairs of id and presence, which the map takes as it is. Equal text keeps
  // the same map.
  return useMemo(() => new Map(JSON.parse(text)), [text]);
}
