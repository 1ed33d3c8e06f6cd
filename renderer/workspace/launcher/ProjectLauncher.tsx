/*
 * Shows the screen where a saved project is searched, previewed, opened, pinned or removed, and
 * where a folder is added or a repository cloned. The project store and the query go through
 * groupProjects into sections, and these are flattened into rows so that one cursor can point at a
 * project in any section. The search field keeps the focus while window key handling moves the
 * cursor; the list and the preview both draw from that cursor. Opening ends in onOpenProject,
 * after a fresh look at the folder if it was known to be missing.
 */
import type { SavedProject } from '@brenvik/shared-types';
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import { useEffect, useMemo, useRef, useState } from 'react';
import { AccountMenu } from '../../account/AccountMenu';
import { useAuthContext } from '../../account/AuthProvider';
import { UpdateChip } from '../../account/feature';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Empty } from '../../app/controls/Empty';
import { Failure } from '../../app/controls/Failure';
import { Keys } from '../../app/controls/Keys';
import { SearchField } from '../../app/controls/SearchField';
import { counted } from '../../app/format';
import { isInLayer, useWindowKeys } from '../../app/pageKeys';
import { formatShortcut } from '../../app/shortcuts';
import { TopBarEnd } from '../../app/topbar/slots';
import { isKnownMissing, refreshProjectMeta } from '../projects/projectMeta';
import { dropProjectPreview } from '../projects/projectPreview';
import { useProjects } from '../projects/useProjects';
import { CloneDialog } from './CloneDialog';
import { groupProjects } from './launcherSections';
import { greeting } from './launcherWords';
import { ProjectList, type ProjectListHandle, rowId } from './ProjectList';
import { ProjectPreview } from './ProjectPreview';
import './ProjectLauncher.css';

interface ProjectLauncherProps {
  onOpenProject: (project: SavedProject) => void;
  /** Goes back to the workspace. Missing while no project is open behind the launcher. */
  onDismiss?: () => void;
  /** The name of the project behind the launcher. */
  dismissLabel?: string;
  /**
   * The Agents button is drawn only when this is given.
   */
  onOpenAgents?: () => void;
}

/**
 * Serves as the id of the listbox and as the prefix of its row ids, so aria-controls and
 * aria-activedescendant in the search field point at elements the list really draws.
 */
const LIST_ID = 'launcher-projects';
/** The buttons are unavailable, not disabled: a disabled button would lose the focus. */
const CHOOSING = 'A folder is being chosen.';

/** Whether a menu, a dialog or a button handles this key itself. */
function isTakenElsewhere(event: KeyboardEvent): boolean {
  const { key, target } = event;
  if (event.defaultPrevented || event.isComposing || isInLayer(target)) return true;
  // Enter on a focused button or link already clicks it. Without this check the same key press
  // would also open the project under the cursor.
  return key === 'Enter' && target instanceof Element && target.closest('button, a') !== null;
}

export function ProjectLauncher({
  onOpenProject,
  onDismiss,
  dismissLabel,
  onOpenAgents,
}: ProjectLauncherProps) {
  const { user } = useAuthContext();
  const saved = useProjects();
  const { projects, openPaths, lastAccessed, isPicking, isCloning } = saved;
  const [query, setQuery] = useState('');
  // A cursor without a path matches no row, so the index alone decides. That is the state at the
  // start and after each change of the query, and it selects the first row.
  const [cursor, setCursor] = useState<{ path?: string; index: number }>({ index: 0 });
  const [isCloneOpen, setCloneOpen] = useState(false);
  // Stays undefined until the bridge answers, and the sections are grouped again when it does.
  const [homeDir, setHomeDir] = useState<string>();
  const frame = useRef<HTMLElement>(null);
  const list = useRef<ProjectListHandle>(null);

  const { name, email } = user ?? {};
  // Kept as long as the launcher is open, also when the time of day changes.
  const words = useMemo(() => greeting({ name, email }), [name, email]);
  // An empty result can mean no projects or no match. The markup below tells the two apart by
  // projects.length, not by the sections.
  const sections = useMemo(
    () => groupProjects(projects, query, { lastAccessed, openPaths, homeDir }),
    [projects, query, lastAccessed, openPaths, homeDir],
  );
  // The order must be the one in which ProjectList numbers its projects, section by section,
  // because index, onHover and reveal all exchange positions in this array.
  const rows = useMemo(() => sections.flatMap((section) => section.projects), [sections]);
  // The cursor stays on its project when the order changes, and at its position when the project is removed.
  const found = rows.findIndex(({ path }) => path === cursor.path);
  // With the cursor on the last of three rows, index 2, removing that project leaves two rows and
  // gives min(2, 1) = 1, the new last row. With no rows the result is -1 and current is undefined,
  // which the key handler and the preview check for.
  const index = found >= 0 ? found : Math.min(cursor.index, rows.length - 1);
  const current = rows[index];

  function moveTo(next: number) {
    // Stops at both ends instead of wrapping around. With no rows the inner minimum is -1 and the
    // outer maximum makes it 0, so the stored path is undefined.
    const target = Math.max(0, Math.min(next, rows.length - 1));
    setCursor({ path: rows[target]?.path, index: target });
    // The list is mounted only while there are rows, so the handle can be null here.
    list.current?.reveal(target);
  }
  function search(text: string) {
    setQuery(text);
    // Enter opens the best match, wherever the pointer is.
    setCursor({ index: 0 });
    // The new query has not been rendered yet, so the list still holds the old rows. Position 0
    // works anyway, because it scrolls to the top without looking up a row.
    list.current?.reveal(0);
  }

  async function open(project: SavedProject) {
    // The folder may have come back since the row was read, for example with a disk.
    if (isKnownMissing(project.path)) {
      // Only a project known to be missing waits for this read; the others open at once. If the
      // folder is still gone, the launcher stays as it is and nothing is opened.
      const { isMissing } = await refreshProjectMeta(project.path);
      if (isMissing) return;
    }
    onOpenProject(project);
  }
  // Null means that no project came out of the action, and then the launcher simply stays open.
  function openPicked(project: SavedProject | null) {
    if (project) onOpenProject(project);
  }
  const openFolder = () => void saved.addProject().then(openPicked);
  function remove({ path }: SavedProject) {
    dropProjectPreview(path);
    void saved.removeProject(path);
  }

  const isLoading = saved.phase === 'loading';
  useEffect(() => {
    // While loading, only an empty main element without the ref is drawn, so there is no field to
    // focus. The effect therefore runs again when isLoading turns false.
    if (!isLoading) frame.current?.querySelector('input')?.focus();
  }, [isLoading]);
  useEffect(() => {
    // Without an answer, paths are shown in full.
    bridge.app?.getHomeDir?.().then(setHomeDir, () => undefined);
  }, []);

  useWindowKeys((event) => {
    // The clone dialog has its own fields and keys. While it is open, arrows, Enter and Escape
    // must not reach the list behind it.
    if (isCloneOpen || isTakenElsewhere(event)) return;
    const { key, target } = event;
    const isMod = event.metaKey || event.ctrlKey;
    // With text in a field, Mod+Backspace belongs to the text. Only an empty field, or a target
    // that is no input, lets the shortcut remove a project.
    const isEditing = target instanceof HTMLInputElement && target.value !== '';

    // The order of the branches matters. Both Mod shortcuts come before the branch that gives up
    // on all other Mod and Alt combinations, and Escape first clears a query, so a second press is
    // needed to leave the launcher.
    if (isMod && key.toLowerCase() === 'k') frame.current?.querySelector('input')?.select();
    else if (isMod && (key === 'Backspace' || key === 'Delete')) {
      // Holding the key down would remove one project after the other.
      if (isEditing || !current || event.repeat) return;
      remove(current);
    } else if (isMod || event.altKey) return;
    else if (key === 'ArrowDown') moveTo(index + 1);
    else if (key === 'ArrowUp') moveTo(index - 1);
    else if (key === 'Enter' && current) void open(current);
    else if (key === 'Escape' && query) search('');
    else if (key === 'Escape' && onDismiss) onDismiss();
    else return;
    // Reached only by keys that were handled. All others have returned by now and keep their
    // normal effect, such as typing into the search field.
    event.preventDefault();
  });

  // Must stay below the hooks, because React needs the same hooks in the same order on every
  // render.
  if (isLoading) return <main className="launcher" aria-busy />;

  // Without a folder dialog in the bridge, the buttons for opening a folder and for a new project
  // are left out, and cloning remains.
  const canPick = Boolean(bridge.dialog?.openFolder);
  return (
    <main className="launcher" ref={frame}>
      <TopBarEnd>
        <UpdateChip />
        <AccountMenu />
      </TopBarEnd>
      <header>
        {onDismiss ? (
          <Button kind="quiet" icon="left" className="launcher-back" onClick={onDismiss}>
            <span className="cut">{dismissLabel ? `Back to ${dismissLabel}` : 'Back'}</span>
            <Keys>esc</Keys>
          </Button>
        ) : (
          <h1>{words}</h1>
        )}
        <div className="launcher-bar">
          <SearchField
            label="Search projects"
            placeholder={`Search ${counted(projects.length, 'project')}`}
            keys={formatShortcut('Mod+K')}
            value={query}
            onChange={search}
            type="text"
            role="combobox"
            aria-expanded={rows.length > 0}
            aria-controls={LIST_ID}
            aria-activedescendant={current && rowId(LIST_ID, index)}
            aria-autocomplete="list"
            autoComplete="off"
          />
          {canPick && (
            <Button icon="folder" unavailable={isPicking && CHOOSING} onClick={openFolder}>
              Open folder
            </Button>
          )}
          <Button
            icon="arrow-down"
            busy={isCloning && 'Cloning…'}
            onClick={() => setCloneOpen(true)}
          >
            Clone
          </Button>
          {canPick && (
            <Button
              icon="plus"
              unavailable={isPicking && CHOOSING}
              onClick={() => void saved.newProject().then(openPicked)}
            >
              New
            </Button>
          )}
          {onOpenAgents && (
            <Button icon="people" onClick={onOpenAgents}>
              Agents
            </Button>
          )}
        </div>
      </header>

      {saved.phase === 'failed' ? (
        <Failure onRetry={saved.retry}>Brenvik could not read your projects.</Failure>
      ) : projects.length === 0 ? (
        <Empty
          icon="folder"
          action={
            canPick && (
              <Button kind="primary" unavailable={isPicking && CHOOSING} onClick={openFolder}>
                Open folder
              </Button>
            )
          }
        >
          No projects yet — open a folder to get started.
        </Empty>
      ) : rows.length === 0 ? (
        <Empty>No project matches “{query.trim()}”.</Empty>
      ) : (
        <ProjectList
          ref={list}
          id={LIST_ID}
          sections={sections}
          cursor={index}
          facts={{ homeDir, openPaths, lastAccessed }}
          onHover={(index) => setCursor({ path: rows[index]?.path, index })}
          onOpen={(project) => void open(project)}
        />
      )}
      {current && saved.phase === 'ready' && (
        <ProjectPreview
          project={current}
          homeDir={homeDir}
          isOpen={openPaths.has(current.path)}
          lastAccessed={lastAccessed[current.path]}
          onOpen={() => void open(current)}
          onPin={() => void saved.togglePin(current)}
          onRemove={() => remove(current)}
        />
      )}

      <footer className="label" hidden={projects.length === 0}>
        <Hint keys="↑↓">move</Hint>
        <Hint keys="↵">open</Hint>
        <Hint keys={formatShortcut('Mod+Backspace')}>remove from list</Hint>
        <Hint keys={formatShortcut(DEFAULT_SHORTCUTS['project.launcher'])}>
          opens this from a workspace
        </Hint>
        {onDismiss && <Hint keys="esc">back to workspace</Hint>}
      </footer>

      {isCloneOpen && (
        <CloneDialog
          isCloning={isCloning}
          onCancel={() => setCloneOpen(false)}
          onClone={async (url, answers) => {
            // The dialog gets the outcome in both cases. On an error it also stays open, so the
            // user can correct the input; otherwise it closes before the cloned project is opened.
            const outcome = await saved.cloneRepo(url, answers);
            if (!outcome.error) {
              setCloneOpen(false);
              openPicked(outcome.project);
            }
            return outcome;
          }}
        />
      )}
    </main>
  );
}

const Hint = ({ keys, children }: { keys: string; children: string }) => (
  <span>
    <Keys>{keys}</Keys> {children}
  </span>
);
