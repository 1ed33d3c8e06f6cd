import { type RefObject, useEffect, useRef, useState } from 'react';
import { useIsCovered } from '../../app/coveredScreen';
import { loadOnUse } from '../../app/loadOnUse';
import { PaneBoundary } from '../../app/PaneBoundary';
import { NoFloor } from '../floor/NoFloor';
import { WaitingOnYouList } from '../inbox/WaitingOnYouList';
import { WorkInProgressStrip } from '../inbox/WorkInProgressStrip';
import { probeWebGL } from '../office/scene/webgl';
import { useHq } from '../store/useHq';
import './FloorStage.css';

/** Brings the whole 3D engine. */
const HqFloorView = loadOnUse(async () => (await import('../floor/HqFloorView')).HqFloorView);

/** The floor, with what waits for the user and the work in flight above it. */
export function FloorStage({ isVisible }: { isVisible: boolean }) {
  const { company, roster, office, decisions, widgets, cursor, selectedProject } = useHq();
  const isCovered = useIsCovered();
  const waiting = useRef<HTMLDivElement>(null);
  const work = useRef<HTMLDivElement>(null);
  const covered = useCoveredEdges(waiting, work);
  return (
    <div className="hq-floor">
      <PaneBoundary label="The 3D floor">
        {probeWebGL() ? (
          <HqFloorView isVisible={isVisible && !isCovered} covered={covered} />
        ) : (
          <NoFloor problem="none" />
        )}
      </PaneBoundary>
      <div ref={waiting} className="hq-floor-waiting">
        <WaitingOnYouList {...{ company, roster, office, decisions }} windows={widgets.length} />
      </div>
      <div ref={work}>
        <WorkInProgressStrip {...{ company, roster, office, cursor, selectedProject }} />
      </div>
    </div>
  );
}

/** A list that is folded leaves the floor below it free. */
const FOLDED_PX = 120;
const GAP_PX = 12;

/** How much of the floor lies under the list at its left and the strip at its lower edge. */
function useCoveredEdges(
  list: RefObject<HTMLElement | null>,
  strip: RefObject<HTMLElement | null>,
) {
  const [covered, setCovered] = useState({ left: 0, bottom: 0 });
  useEffect(() => {
    const [left, bottom] = [list.current, strip.current];
    if (!left || !bottom) return;
    const observer = new ResizeObserver(() => {
      const { offsetWidth: width, offsetHeight: height } = left;
      // On a narrow screen the floor lies under the list.
      const isBeside = height > FOLDED_PX && width < bottom.offsetWidth / 2;
      const next = {
        left: isBeside ? width + GAP_PX : 0,
        bottom: bottom.offsetHeight + GAP_PX,
      };
      setCovered((before) =>
        before.left === next.left && before.bottom === next.bottom ? before : next,
      );
    });
    observer.observe(left);
    observer.observe(bottom);
    return () => observer.disconnect();
  }, [list, strip]);
  return covered;
}
