import type { KeyboardEvent, ReactNode } from 'react';
import { focusByArrow } from './arrows';
import { classes } from './classes';
import { Icon, type IconKind } from './Icon';

interface Segment<T extends string> {
  value: T;
  label: string;
  icon?: IconKind;
  /** A badge or a count after the label. */
  end?: ReactNode;
}

interface SegmentedProps<T extends string> {
  label: string;
  options: readonly Segment<T>[];
  value: T | undefined;
  onChange: (value: T) => void;
  /** Set it when the choice changes what is shown below. */
  tabs?: boolean;
  /** Fills its column, every part as wide as the others. */
  wide?: boolean;
}

/** One of two to four. */
export function Segmented<T extends string>({
  label,
  options,
  value,
  onChange,
  tabs,
  wide,
}: SegmentedProps<T>) {
  const chosen = options.findIndex((option) => option.value === value);
  function onKeyDown(event: KeyboardEvent<HTMLButtonElement>) {
    const option = options[focusByArrow(event, Math.max(chosen, 0), options.length) ?? -1];
    if (option) onChange(option.value);
  }
  return (
    <div
      className={classes('segmented', wide && 'segmented-wide')}
      {...{ role: tabs ? 'tablist' : 'radiogroup', 'aria-label': label }}
    >
      {options.map((option, place) => (
        <button
          key={option.value}
          type="button"
          role={tabs ? 'tab' : 'radio'}
          {...{ [tabs ? 'aria-selected' : 'aria-checked']: place === chosen }}
          tabIndex={place === Math.max(chosen, 0) ? 0 : -1}
          onKeyDown={onKeyDown}
          onClick={() => onChange(option.value)}
        >
          {option.icon && <Icon name={option.icon} />}
          {option.label}
          {option.end}
        </button>
      ))}
    </div>
  );
}
