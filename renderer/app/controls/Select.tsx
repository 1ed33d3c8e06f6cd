/*
 * Puts the browser's own select inside a Field and reports the choice as a T. The Field gets the
 * label and the messages and hands back props for the element; the caller's props go over those,
 * and the class and the change handler come last.
 */
import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Field, type FieldText } from './Field';

export interface Choice<T extends string> {
  value: T;
  label: string;
  disabled?: boolean;
}

type SelectProps<T extends string> = Omit<ComponentProps<'select'>, 'onChange' | 'value'> &
  FieldText & { options: readonly Choice<T>[]; value: T; onChange: (value: T) => void };

/** A short list that everyone knows. For a long one, or one with notes, take a Picker. */
export function Select<T extends string>({
  label,
  labelHidden,
  hint,
  error,
  options,
  className,
  onChange,
  ...rest
}: SelectProps<T>) {
  // The value is not taken out above: it travels in rest.
  return (
    <Field {...{ label, labelHidden, hint, error }}>
      {(control) => (
        <select
          {...control}
          {...rest}
          className={classes('input', className)}
          onChange={({ target }) => {
            // The element knows only strings. The lookup gives the typed value back without a
            // cast, and a string that is no option is dropped.
            const chosen = options.find((option) => option.value === target.value);
            if (chosen) onChange(chosen.value);
          }}
        >
          {options.map((option) => (
            <option key={option.value} value={option.value} disabled={option.disabled}>
              {option.label}
            </option>
          ))}
        </select>
      )}
    </Field>
  );
}
