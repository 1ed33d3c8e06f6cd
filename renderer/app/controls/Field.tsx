import { type ReactNode, useId } from 'react';
import { classes } from './classes';

export interface FieldText {
  /** The name of the field. With `labelHidden` only assistive technology gets it. */
  label: string;
  labelHidden?: boolean;
  hint?: ReactNode;
  /** What is wrong with the text, in one line; the field shows it and is marked. */
  error?: string | false;
}

interface FieldProps extends FieldText {
  className?: string;
  children: (control: {
    id: string;
    'aria-label'?: string;
    'aria-invalid'?: true;
    'aria-describedby'?: string;
  }) => ReactNode;
}

/** What stands around a control: its name above, the hint or the fault below. */
export function Field({ label, labelHidden, hint, error, className, children }: FieldProps) {
  const id = useId();
  const below = error || hint;
  const control = children({
    id,
    'aria-label': labelHidden ? label : undefined,
    'aria-invalid': error ? true : undefined,
    'aria-describedby': below ? `${id}-below` : undefined,
  });
  return (
    <div
      // A control alone stands as if there were no box. Without one it would be made anew, and lose the focus, whenever
      // a fault comes or goes.
      className={classes(labelHidden && !below ? 'field-alone' : 'field', className)}
      data-tone={error ? 'danger' : undefined}
    >
      {!labelHidden && <label htmlFor={id}>{label}</label>}
      {control}
      {below && (
        <small id={`${id}-below`} role={error ? 'alert' : undefined}>
          {below}
        </small>
      )}
    </div>
  );
}
