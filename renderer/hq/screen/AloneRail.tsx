import { useState } from 'react';
import { isCompactLayout } from '../../app/compactLayout';
import { IconButton } from '../../app/controls/IconButton';
import { TopBarStart } from '../../app/topbar/slots';
import { HqRail } from './HqRail';

/** The list of the company where no workspace shows it. On a small screen it lies over the board, so it begins closed. */
export function AloneRail() {
  const [isOpen, setOpen] = useState(() => !isCompactLayout());
  return (
    <>
      <TopBarStart>
        <IconButton
          className="hq-sidebar-button"
          icon="sidebar"
          label={isOpen ? 'Hide sidebar' : 'Show sidebar'}
          pressed={isOpen}
          onClick={() => setOpen(!isOpen)}
        />
      </TopBarStart>
      {isOpen && (
        <aside className="hq-screen-rail" aria-label="Sidebar">
          <HqRail />
        </aside>
      )}
    </>
  );
}
