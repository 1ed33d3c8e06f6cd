import type { CSSProperties } from 'react';
import type { Tone } from './tone';

interface DotProps {
  tone?: Tone;
  /** A colour that belongs to the data: a ticket's stage, a person's hue. */
  color?: string;
  /** Work goes on. */
  live?: boolean;
  /** Only for a dot that stands alone; beside its word it is decoration. */
  label?: string;
}

/** A dot is a state. */
export const Dot = ({ tone, color, live, label }: DotProps) => (
  <i
    className="dot"
    data-tone={tone}
    data-live={live || undefined}
    style={color ? ({ '--dot': color } as CSSProperties) : undefined}
    title={label}
    {...(label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true })}
  />
);

/** Something waits for the person, and nothing else. */
export const Lamp = ({ label }: { label?: string }) => <Dot color="var(--lamp)" label={label} />;
