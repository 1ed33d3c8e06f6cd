/*
 * A textarea inside a Field that reports its text as a plain string. The value reaches the element
 * in rest, and the class and the change handler stand after the spreads, so no prop spread before
 * them replaces them.
 */
import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Field, type FieldText } from './Field';

type TextAreaProps = Omit<ComponentProps<'textarea'>, 'onChange' | 'value'> &
  FieldText & { value: string; onChange: (value: string) => void };

/** Grows with its text, up to the height that its own style sheet allows. */
export function TextArea({
  label,
  labelHidden,
  hint,
  error,
  className,
  onChange,
  ...rest
}: TextAreaProps) {
  return (
    <Field {...{ label, labelHidden, hint, error }}>
      {(control) => (
        <textarea
          {...control}
          {...rest}
          className={classes('input', className)}
          onChange={(event) => onChange(event.target.value)}
        />
      )}
    </Field>
  );
}
