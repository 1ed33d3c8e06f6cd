import type { ComponentProps } from 'react';

type CheckboxProps = Omit<ComponentProps<'input'>, 'onChange' | 'checked'> & {
  label: string;
  /** In a row, whose title already says it. */
  labelHidden?: boolean;
  /** "mixed" stands for a group of which some are checked. */
  checked: boolean | 'mixed';
  onChange: (checked: boolean) => void;
};

/** Part of a selection, which a button then acts on. What acts at once is a Switch. */
export const Checkbox = ({ label, labelHidden, checked, onChange, ...rest }: CheckboxProps) => (
  <label className="choice">
    <input
      type="checkbox"
      className="check"
      {...rest}
      ref={(input) => {
        if (input) input.indeterminate = checked === 'mixed';
      }}
      checked={checked === true}
      onChange={(event) => onChange(event.target.checked)}
    />
    <span className={labelHidden ? 'spoken' : undefined}>{label}</span>
  </label>
);
