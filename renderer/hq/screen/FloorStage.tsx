import { WaitingOnYouList } from '../inbox/WaitingOnYouList';
import { WorkInProgressStrip } from '../inbox/WorkInProgressStrip';
import { useHq } from '../store/useHq';
import { HqFloorView } from './views';
import './FloorStage.css';

/** The floor, with what waits for the user and the work in flight above it. */
export function FloorStage() {
  const { company, roster, office, decisions, widgets, cursor, selectedProject } = useHq();
  return (
    <div className="hq-floor">
      <WaitingOnYouList {...{ company, roster, office, decisions }} windows={widgets.length} />
      <HqFloorView />
      <WorkInProgressStrip {...{ company, roster, office, cursor, selectedProject }} />
    </div>
  );
}
