import type { ReactNode } from 'react';
import { classes } from './classes';
import { Icon, type IconKind } from './Icon';
import { IconButton } from './IconButton';
import type { Tone } from './tone';

interface NoticeProps {
  /** danger interrupts whoever listens; everything else can wait. */
  tone?: Tone;
  icon?: IconKind;
  /** A small button that helps. */
  action?: ReactNode;
  onDismiss?: () => void;
  dismissLabel?: string;
  className?: string;
  children: ReactNode;
}

/** A line in its place, or a banner under the bar. */
export function Notice({
  tone,
  icon = tone === 'danger' || tone === 'warn' ? 'alert' : 'info',
  action,
  onDismiss,
  dismissLabel = 'Dismiss',
  className,
  children,
}: NoticeProps) {
  return (
    <div
      className={classes('notice', className)}
      role={tone === 'danger' ? 'alert' : 'status'}
      data-tone={tone}
    >
      <Icon name={icon} />
      <p>{children}</p>
      {action}
      {onDismiss && <IconButton icon="close" label={dismissLabel} small onClick={onDismiss} />}
    </div>
  );
}
