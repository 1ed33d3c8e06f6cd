/*
 * Draws the frame shared by the panels that use it: a header with a note and a close button, a
 * heading that is left out when the title is missing or empty, then the caller's content.
 */
import type { ReactNode } from 'react';
import { IconButton } from '../app/controls/IconButton';

interface SidePanelProps {
  title?: string;
  /** Stands above the title. */
  note: ReactNode;
  closeLabel: string;
  onClose: () => void;
  children: ReactNode;
}

/** The column beside the graph. */
export const SidePanel = ({ title, note, closeLabel, onClose, children }: SidePanelProps) => (
  <aside className="memory-side">
    <header>
      <span className="label cut">{note}</span>
      <IconButton small icon="close" label={closeLabel} onClick={onClose} />
    </header>
    {title && <h2 className="title">{title}</h2>}
    {children}
  </aside>
);
