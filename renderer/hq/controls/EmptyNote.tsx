import type { ReactNode } from 'react';
import './EmptyNote.css';

/** One line where a small list has nothing. A whole pane without content shows `Empty`. */
export const EmptyNote = ({ children }: { children: ReactNode }) => (
  <p className="empty-note soft">{children}</p>
);
