import type { ComponentProps, ReactNode } from 'react';
import { gridArrowNav } from '../status/agentStatus';

interface GroupChoice<T extends string> {
  value: T;
  content?: ReactNode;
  /** Its name, its tooltip, its own class. */
  button?: ComponentProps<'button'>;
}

interface ChoiceGroupProps<T extends string> {
  label: string;
  choices: readonly GroupChoice<T>[];
  value: T | undefined;
  onChange: (value: T) => void;
  className?: string;
  /** For the usual choice of a form; else the buttons look and sound like switches. */
  radio?: boolean;
}

/** One of many, in any number of rows. The arrows move the focus, and Enter chooses. */
export function ChoiceGroup<T extends string>(props: ChoiceGroupProps<T>) {
  const { label, choices, value, onChange, className, radio } = props;
  const chosen = choices.findIndex((choice) => choice.value === value);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it always has a role
    <div
      {...{ role: radio ? 'radiogroup' : 'group', 'aria-label': label }}
      className={className}
      onKeyDown={gridArrowNav}
    >
      {choices.map((choice, index) => (
        <button
          key={choice.value}
          type="button"
          {...(radio
            ? { role: 'radio', 'aria-checked': index === chosen }
            : { 'aria-pressed': index === chosen })}
          tabIndex={index === Math.max(chosen, 0) ? 0 : -1}
          onClick={() => onChange(choice.value)}
          {...choice.button}
        >
          {choice.content}
        </button>
      ))}
    </div>
  );
}
