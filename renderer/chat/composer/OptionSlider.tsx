/*
 * Draws a list of options as a slider with one dot for each. The range input works with positions
 * in the list, which are turned back into option values for onChange.
 */
import type { CSSProperties } from 'react';

interface OptionSliderProps {
  label: string;
  description?: string;
  options: readonly { readonly value: string; readonly label: string }[];
  value: string;
  onChange: (value: string) => void;
}

/** A few steps from little to much. */
export function OptionSlider({ label, description, options, value, onChange }: OptionSliderProps) {
  // A value that is not among the options gives -1, which is raised to 0: the first step is shown,
  // without calling onChange.
  const index = Math.max(
    0,
    options.findIndex((option) => option.value === value),
  );
  // With four options last is 3, so index 1 fills a third and lights two dots. A single option
  // would divide 0 by 0 and counts as full instead.
  const last = options.length - 1;
  const current = options[index]?.label ?? 'Default';
  return (
    <div className="option-slider" title={description}>
      <span>{label}</span>
      <span className="soft">{current}</span>
      <div style={{ '--value': last > 0 ? index / last : 1 } as CSSProperties}>
        {options.map((option, stop) => (
          <i key={option.value} data-on={stop <= index || undefined} />
        ))}
        <input
          type="range"
          aria-label={label}
          aria-valuetext={current}
          {...{ min: 0, max: last, step: 1, value: index }}
          onChange={({ target }) => {
            const option = options[Number(target.value)];
            if (option) onChange(option.value);
          }}
        />
      </div>
    </div>
  );
}
