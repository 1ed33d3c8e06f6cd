import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { classes } from '../../app/controls/classes';
import { Tooltip } from '../../app/controls/Tooltip';
import { useArmed } from '../../app/controls/useArmed';

interface StopButtonProps {
  /** Answers whether it was stopped. */
  onStop: () => Promise<boolean>;
  label?: string;
  /** What is stopped: "this ticket". */
  what: string;
  /** Only an icon, until it is pressed. */
  compact?: boolean;
}

/** Stopping throws work away, so it takes two presses. The button can stand inside a row that is pressed itself. */
export function StopButton({ onStop, label = 'Stop', what, compact }: StopButtonProps) {
  const { isArmed, setArmed, look } = useArmed();
  const [isStopping, setStopping] = useState(false);
  const isIcon = compact && !isArmed && !isStopping;

  async function stop() {
    setArmed(false);
    setStopping(true);
    // When it was stopped, the owner takes the button away.
    if (!(await onStop())) setStopping(false);
  }
  const tip = isArmed
    ? `Click again to stop ${what} — the work in progress is thrown away`
    : `Stop ${what}`;
  return (
    <Tooltip label={tip}>
      <Button
        small
        kind="quiet"
        icon="stop"
        className={classes(isIcon && 'button-icon')}
        aria-label={isArmed ? `Confirm: stop ${what}` : `Stop ${what}`}
        busy={isStopping && 'Stopping…'}
        {...look}
        // A press on the busy button must not reach the row below it.
        style={{ ...look.style, pointerEvents: 'auto' }}
        onClickCapture={(event) => {
          if (isStopping) event.stopPropagation();
        }}
        onBlur={() => setArmed(false)}
        onClick={(event) => {
          event.stopPropagation();
          // The second half of a double click is no answer: nobody has read the question yet.
          if (isArmed && event.detail > 1) return;
          if (isArmed) void stop();
          else setArmed(true);
        }}
      >
        {isArmed ? 'Stop? Click again' : !isIcon && label}
      </Button>
    </Tooltip>
  );
}
