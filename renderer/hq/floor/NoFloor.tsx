import { Button } from '../../app/controls/Button';
import { hqActions } from '../store/hqActions';

/** There is no 3D here, or the graphics card has taken it back. */
export type FloorProblem = 'none' | 'lost';

const WORDS: Readonly<Record<FloorProblem, { readonly title: string; readonly text: string }>> = {
  none: {
    title: 'The 3D floor cannot open here',
    text: 'This machine does not offer WebGL. The team works the same — follow it on the board, the inbox and team chat.',
  },
  lost: {
    title: 'The 3D floor stopped',
    text: 'The graphics card took the view back. The team keeps working; nothing was lost.',
  },
};

interface NoFloorProps {
  problem: FloorProblem;
  onRetry?: () => void;
}

/** Stands in place of the floor, with the ways to the same company. */
export function NoFloor({ problem, onRetry }: NoFloorProps) {
  const { title, text } = WORDS[problem];
  return (
    <div className="empty floor-missing" role="status">
      <h2 className="title">{title}</h2>
      <p>{text}</p>
      <div className="actions">
        <Button kind="primary" onClick={() => hqActions.setStage('board')}>
          Open the board
        </Button>
        <Button onClick={() => hqActions.setPanel('inbox')}>Inbox</Button>
        <Button onClick={() => hqActions.setPanel('channel')}>Team chat</Button>
        {problem === 'lost' && <Button onClick={onRetry}>Try again</Button>}
      </div>
    </div>
  );
}
