/*
 * Draws the same content as a button or as a plain span, depending on the props it gets.
 */
import type { ComponentProps } from 'react';
import { classes } from './classes';
import { Icon, type IconKind } from './Icon';
import type { Tone } from './tone';

type ChipProps = ComponentProps<'button'> & { tone?: Tone; icon?: IconKind; pressed?: boolean };

/** A word about something. With an `onClick` it is a button. */
export function Chip({ tone, icon, pressed, className, children, ...rest }: ChipProps) {
  const look = { className: classes('chip', className), 'data-tone': tone };
  const content = (
    <>
      {icon && <Icon name={icon} />}
      {children}
    </>
  );
  // A chip that opens a popup is a button too, even without a click handler.
  if (rest.onClick || rest['aria-haspopup'])
    return (
      <button type="button" aria-pressed={pressed} {...rest} {...look}>
        {content}
      </button>
    );
  // A span has no pressed state, so `pressed` is dropped here.
  return (
    <span {...(rest as ComponentProps<'span'>)} {...look}>
      {content}
    </span>
  );
}
