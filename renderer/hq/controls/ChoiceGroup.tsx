import type { ComponentProps, ReactNode } from 'react';
import { gridArrowNav } from '../status/agentStatus';

export interface GroupChoice<T extends string> {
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
}

/** One of many, in any number of rows. The arrows move the focus, and Enter chooses. */
export function ChoiceGroup<T extends string>(props: ChoiceGroupProps<T>) {
  const { label, choices, value, onChange, className } = props;
  const chosen = choices.findIndex((choice) => choice.value === value);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would want a legend
    <div role="group" aria-label={label} className={className} onKeyDown={gridArrowNav}>
      {choices.map((choice, index) => (
        <button
          key={choice.value}
          type="button"
          aria-pressed={index === chosen}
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
