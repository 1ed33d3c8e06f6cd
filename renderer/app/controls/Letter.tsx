import type { Tone } from './tone';

/** One letter for a state, as git writes it; the label is the word for it. */
export const Letter = ({
  children,
  label,
  tone,
}: {
  children: string;
  label: string;
  tone?: Tone;
}) => (
  <b className="letter" role="img" aria-label={label} title={label} data-tone={tone}>
    {children}
  </b>
);
