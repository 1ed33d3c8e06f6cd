/*
 * Draws the launcher's sections as one scrolling listbox in which headings and projects are rows
 * of the same virtual list. The sections are flattened into entries, the virtualizer picks the
 * entries near the visible part, and each project entry becomes an option. Two numberings are in
 * use: entry indexes count headings, while positions count projects only and are what the parent
 * passes in and gets back. The cursor belongs to the parent; hovering and clicking only report to
 * it, and the parent scrolls through the reveal handle.
 */
import type { SavedProject } from '@brenvik/shared-types';
import { useVirtualizer } from '@tanstack/react-virtual';
import { type Ref, useImperativeHandle, useMemo, useRef } from 'react';
import { Chip } from '../../app/controls/Chip';
import { Icon } from '../../app/controls/Icon';
import { formatAgo, tildePath } from '../../app/format';
import { useProjectMeta } from '../projects/projectMeta';
import { DEFAULT_PROJECT_ICON } from '../projects/stackIcons';
import { type LauncherFacts, type LauncherSection, parentFolder } from './launcherSections';

export interface ProjectListHandle {
  /** Scrolls just far enough to show this project. */
  reveal: (position: number) => void;
}

interface ProjectListProps {
  /**
   * Receives the object with reveal, not a DOM element.
   */
  ref: Ref<ProjectListHandle>;
  id: string;
  sections: readonly LauncherSection[];
  /** The position among the projects of all sections. */
  cursor: number;
  facts: LauncherFacts;
  onHover: (position: number) => void;
  onOpen: (project: SavedProject) => void;
}

/**
 * The parent builds the same id for aria-activedescendant, so both sides must use this function.
 * Position 3 in the list "launcher-projects" gives "launcher-projects-3".
 */
export const rowId = (listId: string, position: number) => `${listId}-${position}`;

interface Entry {
  readonly section: LauncherSection;
  /** Missing for a heading. */
  readonly project?: SavedProject;
  /**
   * Is -1 for a heading, so it can never equal the position of a project.
   */
  readonly position: number;
}

function entriesOf(sections: readonly LauncherSection[]): Entry[] {
  // Counts on across sections. Two sections with two projects and one project give the positions
  // -1, 0, 1, -1, 2, so the project at position 2 is the entry at index 4.
  let position = 0;
  return sections.flatMap((section) => [
    { section, position: -1 },
    ...section.projects.map((project) => ({ section, project, position: position++ })),
  ]);
}

/** The search field keeps the focus and moves the cursor. Only the visible rows, and a few around them, are in the page. */
export function ProjectList({
  ref,
  id,
  sections,
  cursor,
  facts,
  onHover,
  onOpen,
}: ProjectListProps) {
  const frame = useRef<HTMLDivElement>(null);
  // Each section adds exactly one heading, so entries.length minus sections.length is the number
  // of projects, which the options announce as their set size.
  const entries = useMemo(() => entriesOf(sections), [sections]);
  const rows = useVirtualizer({
    count: entries.length,
    getScrollElement: () => frame.current,
    // Keys follow the project, not the index, so a measured height stays with its row when the
    // order changes. groupProjects puts a project into one section only, so its path does not
    // appear twice among the keys.
    getItemKey: (index) => entries[index]?.project?.path ?? entries[index]?.section.id ?? index,
    // Only a first guess in pixels for a project and for a heading. Once a row is drawn,
    // measureElement replaces it with the real height.
    estimateSize: (index) => (entries[index]?.project ? 28 : 34),
    overscan: 6,
  });
  // Without a dependency list the handle is rebuilt on each render, so reveal looks positions up
  // in the current entries and not in those of the first render.
  useImperativeHandle(ref, () => ({
    reveal: (position) => {
      // Shows the heading above the first row, too.
      if (position <= 0) rows.scrollToOffset(0);
      else rows.scrollToIndex(entries.findIndex((entry) => entry.position === position));
    },
  }));

  return (
    <div
      ref={frame}
      id={id}
      className="launcher-list"
      role="listbox"
      tabIndex={-1}
      aria-label="Projects"
    >
      <div role="presentation" className="virtual" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ key, index, start }) => {
          const entry = entries[index];
          // Guards against an index that has no entry; such a row is skipped.
          if (!entry) return null;
          const { section, project, position } = entry;
          return (
            <div
              key={key}
              ref={rows.measureElement}
              data-index={index}
              role="presentation"
              style={{ translate: `0 ${start}px` }}
            >
              {project ? (
                // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the focus and handles the keys
                <div
                  id={rowId(id, position)}
                  className="row"
                  role="option"
                  tabIndex={-1}
                  aria-selected={position === cursor}
                  aria-posinset={position + 1}
                  aria-setsize={entries.length - sections.length}
                  // Not when the pointer enters: rows that scroll below a resting pointer would take the cursor.
                  onPointerMove={() => position !== cursor && onHover(position)}
                  onClick={() => onOpen(project)}
                >
                  <ProjectRow project={project} kind={section.kind} facts={facts} />
                </div>
              ) : (
                <div className="group">
                  {section.label}
                  {section.hint && <span className="cut">{section.hint}</span>}
                  <span className="group-end">{section.projects.length}</span>
                </div>
              )}
            </div>
          );
        })}
      </div>
    </div>
  );
}

interface ProjectRowProps {
  project: SavedProject;
  kind: LauncherSection['kind'];
  facts: LauncherFacts;
}

/**
 * Leaves out what the section heading already says: no "open" chip under the open projects, no pin
 * under the pinned ones and no parent folder inside a folder section. Search results show all
 * three where they apply.
 */
function ProjectRow({
  project,
  kind,
  facts: { homeDir, openPaths, lastAccessed },
}: ProjectRowProps) {
  const { path, name, pinned } = project;
  // Undefined until the folder has been read. The row is drawn anyway, with the default icon and
  // empty cells, and fills in later.
  const meta = useProjectMeta(path);
  // Undefined for a project with no recorded opening, which leaves the age empty.
  const openedAt = lastAccessed[path];
  return (
    <>
      <img className="icon" src={meta?.stack?.icon ?? DEFAULT_PROJECT_ICON} alt="" />
      <span className="row-title" title={name} dir="auto">
        {name}
      </span>
      {kind !== 'open' && openPaths.has(path) && <Chip>open</Chip>}
      {kind !== 'pinned' && pinned && <Icon name="pin" label="Pinned" className="launcher-pin" />}
      <span className="row-note" title={path}>
        {kind !== 'folder' && tildePath(parentFolder(path), homeDir)}
      </span>
      <span className="row-end">
        {meta?.isMissing ? (
          <span className="tone" data-tone="warn">
            Not found
          </span>
        ) : (
          <span className="launcher-branch cut" title={meta?.branch}>
            {meta?.branch}
          </span>
        )}
        <span
          className="launcher-count"
          title={meta?.dirtyCount ? `${meta.dirtyCount} changed files` : undefined}
        >
          {meta?.dirtyCount || null}
        </span>
        <span
          className="launcher-count"
          title={meta?.ahead ? `${meta.ahead} commits ahead of upstream` : undefined}
        >
          {meta?.ahead && `↑${meta.ahead}`}
        </span>
        <span className="launcher-age">{openedAt && formatAgo(openedAt)}</span>
      </span>
    </>
  );
}
