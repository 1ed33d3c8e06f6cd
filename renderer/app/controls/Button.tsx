import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Icon, type IconKind } from './Icon';
import { Spinner } from './Spinner';

export type ButtonProps = ComponentProps<'button'> & {
  /** One primary button in a place; quiet ones in toolbars and rows. */
  kind?: 'plain' | 'primary' | 'quiet' | 'danger';
  small?: boolean;
  icon?: IconKind;
  /** What is being done, "Committing…": it stands in place of the words, and presses are ignored. */
  busy?: string | boolean;
  /** Why it cannot be pressed now. The button stays reachable, so that everyone can learn the reason. */
  unavailable?: string | false;
};

export function Button({
  kind = 'plain',
  small,
  icon,
  busy,
  unavailable,
  className,
  children,
  onClick,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      title={unavailable || undefined}
      {...rest}
      className={classes(
        'button',
        kind !== 'plain' && `button-${kind}`,
        small && 'button-small',
        className,
      )}
      aria-busy={busy ? true : undefined}
      aria-disabled={unavailable ? true : rest['aria-disabled']}
      onClick={busy || unavailable ? (event) => event.preventDefault() : onClick}
    >
      {busy ? <Spinner /> : icon && <Icon name={icon} />}
      {typeof busy === 'string' ? busy : children}
    </button>
  );
}
