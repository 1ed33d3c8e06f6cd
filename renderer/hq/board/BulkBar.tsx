/*
 * Shows how many tickets are selected and offers the acts that fit them, each button with its own
 * count. The groups arrive already sorted in `acts`, and a button appears only if its group has
 * tickets. Stop and Delete ask for a second click, while Start again and Archive act at once.
 */
import { ArmedButton } from '../../app/controls/ArmedButton';
import { Button } from '../../app/controls/Button';
import { IconButton } from '../../app/controls/IconButton';
import { clearTickets, startAgain, stopTickets } from './boardCardMenu';
import type { TicketActs } from './boardItems';

interface BulkBarProps {
  count: number;
  /**
   * One ticket may be in several groups, as with Archive and Delete, which share `gone`. The
   * counts can therefore add up to more than `count`.
   */
  acts: TicketActs;
  /**
   * Handed on to `clearTickets` by both Archive and Delete, which differ in its second argument:
   * `true` deletes.
   */
  onGone: (ids: readonly string[]) => void;
  onClear: () => void;
}

/** What can be done with the selected tickets. */
export function BulkBar({ count, acts: { stop, again, gone }, onGone, onClear }: BulkBarProps) {
  return (
    <div className="float board-bulk" role="toolbar" aria-label={`${count} selected`}>
      <span>{count} selected</span>
      {stop.length > 0 && (
        <ArmedButton
          small
          question={`Stop ${stop.length}? Click again`}
          onConfirm={() => stopTickets(stop)}
        >
          Stop {stop.length}
        </ArmedButton>
      )}
      {again.length > 0 && (
        <Button small onClick={() => startAgain(again)}>
          Start again {again.length}
        </Button>
      )}
      {gone.length > 0 && (
        <>
          <Button
            small
            title="Off the board — the team's history keeps them"
            onClick={() => clearTickets(gone, false, onGone)}
          >
            Archive {gone.length}
          </Button>
          <ArmedButton
            small
            question={`Delete ${gone.length} for good? Click again`}
            onConfirm={() => clearTickets(gone, true, onGone)}
          >
            Delete {gone.length}
          </ArmedButton>
        </>
      )}
      {stop.length + again.length + gone.length === 0 && (
        <span className="soft">Waiting on you — decide these from the inbox</span>
      )}
      <IconButton
        small
        icon="close"
        label="Clear selection"
        tip="Clear selection (Esc)"
        onClick={onClear}
      />
    </div>
  );
}
