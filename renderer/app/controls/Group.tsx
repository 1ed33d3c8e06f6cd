import type { ReactNode } from 'react';
import { Caret } from './Icon';

interface GroupProps {
  title: ReactNode;
  /** Stands at the right: a count, or buttons for the whole group. */
  end?: ReactNode;
  expanded?: boolean;
  /** Makes the heading a button that opens and closes the group. */
  onToggle?: () => void;
}

/** The heading above some rows. */
export const Group = ({ title, end, expanded, onToggle }: GroupProps) => (
  <div className="group">
    {onToggle ? (
      <button type="button" aria-expanded={expanded} onClick={onToggle}>
        <Caret />
        {title}
      </button>
    ) : (
      title
    )}
    {end !== undefined && <span className="group-end">{end}</span>}
  </div>
);
