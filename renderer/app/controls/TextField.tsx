/*
 * A one-line input inside a Field that reports its text as a plain string.
 */
import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Field, type FieldText } from './Field';

type TextFieldProps = Omit<ComponentProps<'input'>, 'onChange' | 'value'> &
  FieldText & { value: string; onChange: (value: string) => void };

export function TextField({
  label,
  labelHidden,
  hint,
  error,
  className,
  onChange,
  ...rest
}: TextFieldProps) {
  // The type stands before the spreads, so a caller can ask for another one. The class and the
  // change handler stand after them and stay.
  return (
    <Field {...{ label, labelHidden, hint, error }}>
      {(control) => (
        <input
          type="text"
          {...control}
          {...rest}
          className={classes('input', className)}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </Field>
  );
}
