import type { ReactNode } from 'react';
import { Icon, type IconKind } from './Icon';

interface EmptyProps {
  icon?: IconKind;
  /** The button that brings what belongs here. */
  action?: ReactNode;
  /** One sentence: "No shells open in this project.", "No file matches “tides”." */
  children: ReactNode;
}

export const Empty = ({ icon, action, children }: EmptyProps) => (
  <div className="empty">
    {icon && <Icon name={icon} />}
    <p>{children}</p>
    {action}
  </div>
);
