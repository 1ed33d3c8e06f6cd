/*
 * Shows one folder beside the company and works out which one. The place in focus is derived on
 * each render from the open ticket, the selected project and the tickets, and is kept in
 * `followed`. A pinned place goes before it, and `shownPlace` resolves the winner to a project, a
 * working tree and a folder. The pickers and the pin button change the place through `pin`, which
 * also stores it. `useWidth` keeps the width within the window.
 */
import type { OpenProjectTab } from '@brenvik/shared-types';
import { memo, useEffect, useState } from 'react';
import { Empty } from '../../app/controls/Empty';
import { IconButton } from '../../app/controls/IconButton';
import { Picker } from '../../app/controls/Picker';
import { Splitter } from '../../app/controls/Splitter';
import { writeStorage } from '../../app/storage';
import { openInEditor } from '../../app/windowEvents';
import { SidePanel } from '../../workspace/sidePanel/SidePanel';
import { hqActions } from '../store/hqActions';
import { useHqField } from '../store/useHq';
import {
  clampHqSidePanelWidth,
  HQ_SIDE_PANEL_WIDTH_KEY,
  type HqSidePanelPlace,
  loadHqSidePanelPlace,
  loadHqSidePanelWidth,
  panelProjects,
  placeInFocus,
  saveHqSidePanelPlace,
  shownPlace,
} from './sidePanelPlace';
import { openTicketOf } from './useTicketInFront';
import './HqSidePanel.css';

interface HqSidePanelProps {
  open: boolean;
  visible: boolean;
  projects: readonly OpenProjectTab[];
}

/**
 * Stands in the picker for the project's own folder. It is not saved as a worktree: choosing it
 * pins a place that has a project alone.
 */
const OWN_TREE = '';
/**
 * Both are made once, outside the component, so that `FolderPanel` gets the same functions on
 * every render. Inline arrows would be new each time and defeat its `memo`.
 */
const show = () => hqActions.toggleSidePanel(true);
const close = () => hqActions.toggleSidePanel(false);
/** The tickets change many times a second, and its own folder does not. */
const FolderPanel = memo(SidePanel);

/**
 * Changes, files and shells of one folder beside the company: of the project or the ticket that the user looks at, or of
 * the one that is pinned. It stays in the page while it is closed, with its tabs.
 */
export function HqSidePanel({ open, visible, projects }: HqSidePanelProps) {
  const company = useHqField((hq) => hq.company);
  const tickets = useHqField((hq) => hq.office.tickets);
  const projectId = useHqField((hq) => hq.selectedProject);
  const ticketId = useHqField(openTicketOf);
  // Null means that the panel follows the floor. The stored place is read for the first render
  // alone.
  const [pinned, setPinned] = useState(loadHqSidePanelPlace);
  // The last place that led somewhere. It is state and not a plain value, so that closing a ticket
  // does not empty the panel.
  const [followed, setFollowed] = useState<HqSidePanelPlace>();
  const [width, setWidth] = useWidth();

  const offered = panelProjects(company, projects);
  // The state is set during render, so the fields are compared and not the objects. Once
  // `followed` holds the same project and worktree the condition is false and rendering settles;
  // comparing by identity could loop if each call builds a new object.
  const focus = placeInFocus(offered, tickets, { ticketId, projectId });
  // What leads nowhere leaves the panel where it was.
  if (focus && (focus.project !== followed?.project || focus.worktree !== followed.worktree))
    setFollowed(focus);
  // A pin outranks the focus, but `followed` goes on being updated beneath it, so unpinning jumps
  // straight to what is open now. A place that no longer exists is resolved to another one here,
  // and the stored pin stays as it was.
  const { project, trees, tree, folder } = shownPlace(offered, tickets, pinned ?? followed);

  // State and storage change together, so the pin survives a restart. Null clears both and lets
  // the panel follow again.
  function pin(place: HqSidePanelPlace | null) {
    setPinned(place);
    saveHqSidePanelPlace(place);
  }
  // Choosing in either picker pins the choice; otherwise the next focus would take it away at
  // once. A new project is pinned without a worktree, since the old one belongs to another
  // project. The pin button keeps the tree that is on show.
  const bar = project && (
    <div className="hq-panel-bar">
      <Picker
        label="Project"
        value={project.path}
        onChange={(path) => pin({ project: path })}
        options={offered.map(({ path, name, projectId: granted }) => ({
          value: path,
          label: name,
          group: granted ? 'In the HQ' : 'Open in the editor',
        }))}
      />
      {trees.length > 0 && (
        <Picker
          label="Working tree"
          value={tree?.detail.worktree ?? OWN_TREE}
          onChange={(worktree) =>
            pin({ project: project.path, ...(worktree !== OWN_TREE && { worktree }) })
          }
          options={[
            { value: OWN_TREE, label: 'Project — your tree' },
            ...trees.map(({ ref, stage, detail }) => ({
              value: detail.worktree,
              label: `${ref.key} · ${ref.title} (${stage.replaceAll('-', ' ')})`,
            })),
          ]}
        />
      )}
      <span className="hq-panel-gap" />
      <IconButton
        small
        icon="pin"
        pressed={pinned !== null}
        label={pinned ? 'Follow the floor' : 'Pin this place'}
        tip={
          pinned
            ? 'Pinned here — click to follow the floor again'
            : 'Follows what you open on the floor or the board'
        }
        onClick={() =>
          pin(
            pinned
              ? null
              : { project: project.path, ...(tree && { worktree: tree.detail.worktree }) },
          )
        }
      />
      <IconButton
        small
        icon="external"
        label="Open in the editor"
        onClick={() => openInEditor({ path: project.path })}
      />
      <IconButton small icon="close" label="Hide side panel" keys="⇧⌘B" onClick={close} />
    </div>
  );

  // Closing hides the `aside` and does not unmount it, while the splitter and the bar do go.
  // `active` tells the folder panel that it is out of sight. The folder is its key, so another
  // folder gets a fresh panel and not the state of the last one.
  return (
    <>
      {open && (
        <Splitter
          label="Resize side panel"
          after
          value={width}
          min={clampHqSidePanelWidth(0)}
          max={clampHqSidePanelWidth(window.innerWidth)}
          onChange={setWidth}
        />
      )}
      <aside className="hq-panel" aria-label="Side panel" hidden={!open} style={{ width }}>
        {open && bar}
        {tree && (
          <p className="hq-panel-note">
            {tree.ref.key}'s worktree{tree.detail.branch && ` on ${tree.detail.branch}`} — nothing
            here reaches the project until you apply it from the inbox.
          </p>
        )}
        {folder ? (
          <FolderPanel
            key={folder}
            cwd={folder}
            active={open && visible}
            onClose={close}
            onOpen={show}
          />
        ) : (
          <Empty icon="folder">
            <b>No project to show</b>
            <br />
            Let the HQ into a project, or open one in the editor, and its review, files and terminal
            show here.
          </Empty>
        )}
      </aside>
    </>
  );
}

/** It is remembered, and always leaves room for the company. */
function useWidth() {
  const [width, setWidth] = useState(loadHqSidePanelWidth);
  // The listener is added once, so it takes the current width from the updater; a captured `width`
  // would stay that of the first render. A width that shrinks with the window is not stored, so
  // the one the user dragged to is still there at the next start.
  useEffect(() => {
    const fit = () => setWidth((now) => clampHqSidePanelWidth(now));
    window.addEventListener('resize', fit);
    return () => window.removeEventListener('resize', fit);
  }, []);
  // What is stored is the clamped width, not the raw position of the splitter.
  function resize(wanted: number) {
    const next = clampHqSidePanelWidth(wanted);
    setWidth(next);
    writeStorage(HQ_SIDE_PANEL_WIDTH_KEY, String(next));
  }
  return [width, resize] as const;
}
