import { useState } from 'react';
import { useCommandHandlers } from '../../app/commandBus';
import { isCompactLayout } from '../../app/compactLayout';
import { IconButton } from '../../app/controls/IconButton';
import { TopBarStart } from '../../app/topbar/slots';
import { HqRail } from './HqRail';

/** The list of the company where no workspace shows it. On a small screen it lies over the board, so it begins closed. */
export function AloneRail() {
  const [isOpen, setOpen] = useState(() => !isCompactLayout());
  const toggle = () => setOpen(!isOpen);
  useCommandHandlers({ 'sidebar.toggle': toggle });
  return (
    <>
      <TopBarStart>
        <IconButton
          className="hq-sidebar-button"
          icon="sidebar"
          label={isOpen ? 'Hide sidebar' : 'Show sidebar'}
          pressed={isOpen}
          onClick={toggle}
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
