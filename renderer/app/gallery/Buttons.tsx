/*
 * Lays out the button variants side by side for viewing: each kind at rest, in its frozen states
 * and disabled, then the busy, armed, unavailable, small and icon-only forms. States spreads one
 * set of props over five buttons, so a variant is described once and drawn five times. Just two
 * examples keep state here, the armed button with its running total and the icon toggle; the
 * others have no handler and show looks alone.
 */
import { useState } from 'react';
import { ArmedButton } from '../controls/ArmedButton';
import { Button, type ButtonProps } from '../controls/Button';
import { IconButton } from '../controls/IconButton';
import { Section, Show } from './Section';

/** At rest, then with each state frozen by its class. */
const States = (props: ButtonProps) => (
  <>
    <Button {...props} />
    <Button {...props} className="hover" />
    <Button {...props} className="active" />
    <Button {...props} className="focus" />
    <Button {...props} disabled />
  </>
);

export function Buttons() {
  // Starts pressed, so "Group by folder" shows its pressed look before anyone clicks; each click
  // flips it.
  const [isPressed, setPressed] = useState(true);
  // Grows by two with each confirmed stop, matching the "Stop 2" label: 0, then 2, then 4. The
  // label beside the button makes it visible that onConfirm ran, and not merely the arming press.
  const [stopped, setStopped] = useState(0);
  return (
    <Section title="Buttons">
      <Show about="One primary button in a place. Rest, hover, active, focus, disabled, busy.">
        <States kind="primary">Commit</States>
        <Button kind="primary" busy="Committing…">
          Commit
        </Button>
      </Show>
      <Show about="Plain">
        <States icon="external">Open in editor</States>
        <Button busy="Opening…">Open in editor</Button>
      </Show>
      <Show about="Quiet: toolbars and rows">
        <States kind="quiet">Details…</States>
        <Button kind="quiet" aria-pressed>
          Pressed
        </Button>
      </Show>
      <Show about="Danger">
        <States kind="danger">Discard file</States>
      </Show>
      <Show about="Two presses: the first arms, the line shows the time left">
        <ArmedButton question="Stop 2? Click again" onConfirm={() => setStopped(stopped + 2)}>
          Stop 2
        </ArmedButton>
        <span className="label">{stopped} stopped</span>
      </Show>
      <Show about="Not possible now, and it says why">
        <Button unavailable="Nothing is staged">Commit</Button>
      </Show>
      <Show about="Small; icon buttons have a name, a tooltip and often a shortcut">
        <Button small>Stage all 6</Button>
        <Button small kind="danger">
          Discard all
        </Button>
        <IconButton icon="refresh" label="Refresh changes" keys="⌘R" />
        <IconButton
          icon="tree"
          label="Group by folder"
          pressed={isPressed}
          onClick={() => setPressed(!isPressed)}
        />
        <IconButton icon="plus" label="Stage all changes" small />
        <IconButton icon="undo" label="Discard all changes" small disabled />
      </Show>
    </Section>
  );
}
