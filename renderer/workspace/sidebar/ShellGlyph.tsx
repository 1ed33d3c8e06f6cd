import { Dot, Lamp } from '../../app/controls/Dot';
import { Icon } from '../../app/controls/Icon';
import type { ShellRowState } from '../shells/shellRowState';

interface ShellGlyphProps {
  state: ShellRowState;
  /** A known agent works in the shell. */
  program: string | undefined;
  /** Its work has ended while it was not on screen. */
  isFinished: boolean;
}

/** The state of a shell. One that waits at its prompt has no sign. */
export function ShellGlyph({ state, program, isFinished }: ShellGlyphProps) {
  if (state === 'asking') return <Lamp label="Waiting for you" />;
  if (program && (state === 'working' || state === 'open'))
    return (
      <Icon
        name="star"
        className="shell-agent"
        data-live={state === 'working' || undefined}
        label={`${program}: ${state === 'working' ? 'working' : 'open'}`}
      />
    );
  if (state === 'working') return <Dot tone="success" live label="Working" />;
  if (state === 'open') return <Dot tone="success" label="Open" />;
  if (state === 'off') return <Dot color="var(--tint-3)" label="Not running" />;
  return isFinished ? (
    <Dot tone="info" label="Finished while you were away" />
  ) : (
    <Dot color="transparent" />
  );
}
