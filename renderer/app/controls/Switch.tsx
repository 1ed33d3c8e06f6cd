import type { ComponentProps } from 'react';

type SwitchProps = Omit<ComponentProps<'button'>, 'onChange'> & {
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
};

/** Acts at once. Its words stand in the row beside it, so the label is only spoken. */
export const Switch = ({ label, checked, onChange, ...rest }: SwitchProps) => (
  <button
    type="button"
    role="switch"
    className="switch"
    aria-label={label}
    aria-checked={checked}
    {...rest}
    onClick={() => onChange(!checked)}
  />
);
