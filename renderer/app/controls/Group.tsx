import { type ReactNode, use } from 'react';
import { Caret } from './Icon';
import { RowStop } from './rowStop';

interface GroupProps {
  title: ReactNode;
  /** Stands at the right: a count, or buttons for the whole group. */
  end?: ReactNode;
  expanded?: boolean;
  /** Makes the heading a button that opens and closes the group. */
  onToggle?: () => void;
}

/** The heading above some rows. */
export function Group({ title, end, expanded, onToggle }: GroupProps) {
  const tabIndex = use(RowStop);
  return (
    <div className="group">
      {onToggle ? (
        <button type="button" tabIndex={tabIndex} aria-expanded={expanded} onClick={onToggle}>
          <Caret />
          {title}
        </button>
      ) : (
        title
      )}
      {end !== undefined && <span className="group-end">{end}</span>}
    </div>
  );
}
