import type { CSSProperties } from 'react';
import type { Tone } from './tone';

interface ShareProps {
  label: string;
  /** From 0 to 1. */
  value: number;
  tone?: Tone;
}

const share = (value: number) => ({ '--value': Math.min(Math.max(value, 0), 1) }) as CSSProperties;

/** A bar is a share. Without a value it says that work goes on, and not how long. */
export const Progress = ({
  label,
  value,
  tone,
}: Omit<ShareProps, 'value'> & { value?: number }) => (
  <div
    className="progress"
    role="progressbar"
    aria-label={label}
    aria-valuenow={value === undefined ? undefined : Math.round(value * 100)}
    data-tone={tone}
    style={value === undefined ? undefined : share(value)}
  />
);

/** A ring is a filling window: "Context 34% full". */
export const Ring = ({ label, value, tone }: ShareProps) => (
  <i className="ring" role="img" aria-label={label} data-tone={tone} style={share(value)} />
);

/** Ticks are a budget. */
export const Ticks = ({ label, value, tone }: ShareProps) => (
  <span className="ticks" role="img" aria-label={label} data-tone={tone}>
    {[0, 1, 2, 3, 4, 5, 6, 7, 8, 9].map((tick) => (
      <i key={tick} className={tick < Math.round(value * 10) ? 'on' : undefined} />
    ))}
  </span>
);
