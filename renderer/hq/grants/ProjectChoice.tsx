/*
 * Lets the user point at one folder for a new code project, from a searchable list or by opening,
 * creating or cloning one. The list merges folders picked here, those open in this window and the
 * known projects, then drops the ones already granted. The selection itself belongs to the parent;
 * this component keeps the picked folders, the search text and one busy state that all its buttons
 * share. A folder that arrives by dialog or by clone takes the same path: it joins the list, the
 * search is cleared and it gets selected.
 */
import type { ProjectGrant } from '@brenvik/shared-types';
import { messageOf } from '@brenvik/shared-types/result';
import { type FormEvent, useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';
import { cloneProject } from '../../app/cloneProject';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Icon } from '../../app/controls/Icon';
import { List } from '../../app/controls/List';
import { Row } from '../../app/controls/Row';
import { SearchField } from '../../app/controls/SearchField';
import { TextField } from '../../app/controls/TextField';
import { tildePath } from '../../app/format';
import { projectAt, refreshProjects, useKnownProjects } from '../../app/projectList';

export interface FolderProject {
  readonly path: string;
  readonly name: string;
}

interface ProjectChoiceProps {
  /** In this window. */
  open: readonly FolderProject[];
  /** These belong to the company already. */
  taken: readonly ProjectGrant[];
  /**
   * Held by the parent and compared by path, so an equal folder from another source still shows as
   * selected.
   */
  selected: FolderProject | undefined;
  onSelect: (project: FolderProject) => void;
}

/**
 * Which action is running. 'open' and 'new' put progress text on their own button; 'clone' is
 * reported by CloneForm, which shows its progress itself.
 */
type Busy = 'open' | 'new' | 'clone';

/** A folder of the user's: a known one, another one, a new one, or a clone. */
export function ProjectChoice({ open, taken, selected, onSelect }: ProjectChoiceProps) {
  const known = useKnownProjects();
  const home = useHomeFolder();
  // Folders added while this component is mounted. They are kept here because neither the open nor
  // the known projects need to contain them yet.
  const [picked, setPicked] = useState<readonly FolderProject[]>([]);
  const [search, setSearch] = useState('');
  // One value for all three actions, so while one runs the buttons of the others are disabled too.
  const [busy, setBusy] = useState<Busy>();
  const [isCloneOpen, setCloneOpen] = useState(false);
  const [error, setError] = useState('');

  useEffect(() => {
    refreshProjects().catch(() => {
      // The projects of this window are there, and any other folder can be opened.
    });
  }, []);

  // The order matters: freeProjects keeps the first entry of a path, so a folder just picked
  // stands at the top even if it is also open or known.
  const candidates = freeProjects([...picked, ...open, ...known.projects], taken);
  const query = search.trim().toLowerCase();
  // An empty query is contained in every text, so without a search all candidates are shown. The
  // path counts as well as the name.
  const shown = candidates.filter(({ name, path }) =>
    [name, path].some((text) => text.toLowerCase().includes(query)),
  );

  // Clears the search because an old query could hide the folder that has just been added and
  // selected.
  function add(project: FolderProject) {
    // A path that was picked before keeps its place; a new one goes to the front. The updater form
    // works on the latest list, even after the wait for a dialog.
    setPicked((now) => (now.some(({ path }) => path === project.path) ? now : [project, ...now]));
    setSearch('');
    onSelect(project);
  }
  // Runs one folder dialog from start to end. The dialog is passed as a function so that it opens
  // after the busy state is set and inside the try, where a failure becomes the error text.
  async function pick(kind: Busy, ask: () => Promise<string | null> | undefined) {
    setBusy(kind);
    setError('');
    try {
      const path = await ask();
      // No path, be it null or undefined, leaves the list and the selection as they were.
      if (path) add(projectAt(path));
    } catch (thrown) {
      setError(messageOf(thrown));
    }
    // Reached after a failure too, since the catch does not rethrow; otherwise the buttons would
    // stay disabled.
    setBusy(undefined);
  }
  return (
    <section className="grant-section">
      <h3>Project</h3>
      <SearchField
        label="Search projects"
        placeholder="Search projects"
        autoFocus
        value={search}
        onChange={setSearch}
        onKeyDown={({ key, ctrlKey, metaKey, nativeEvent }) => {
          const [first] = shown;
          // Enter during composition only confirms the characters of an input method, so it must
          // not choose a project.
          const isEnter = key === 'Enter' && !ctrlKey && !metaKey && !nativeEvent.isComposing;
          // With no match there is nothing to select, and Enter does nothing.
          if (isEnter && first) onSelect(first);
        }}
      />
      {shown.length > 0 ? (
        <List
          label="Projects"
          className="grant-projects"
          items={shown}
          keyOf={({ path }) => path}
          selected={selected?.path}
          row={(project) => (
            <Row
              lead={<Icon name="folder" />}
              title={project.name}
              note={tildePath(project.path, home)}
              tip={project.path}
              end={
                open.some(({ path }) => path === project.path) && (
                  <Chip title="Open in the editor">Open in editor</Chip>
                )
              }
              current={project.path === selected?.path}
              onClick={() => onSelect(project)}
            />
          )}
        />
      ) : (
        <p className="soft">
          {candidates.length > 0
            ? 'No project matches.'
            : 'Every known project already has a floor. Open a folder or clone one.'}
        </p>
      )}
      <div className="grant-buttons">
        <Button
          busy={busy === 'open' && 'Opening…'}
          disabled={Boolean(busy)}
          onClick={() => pick('open', () => bridge.dialog?.openFolder?.())}
        >
          Open folder…
        </Button>
        <Button
          busy={busy === 'new' && 'Creating…'}
          disabled={Boolean(busy)}
          onClick={() => pick('new', () => bridge.dialog?.createProjectFolder?.())}
        >
          New folder…
        </Button>
        <Button
          aria-expanded={isCloneOpen}
          disabled={Boolean(busy)}
          onClick={() => setCloneOpen(!isCloneOpen)}
        >
          Clone…
        </Button>
      </div>
      {error && (
        <p role="alert" className="tone" data-tone="danger">
          {error}
        </p>
      )}
      {isCloneOpen && (
        <CloneForm
          isBusy={Boolean(busy)}
          onBusy={(isCloning) => setBusy(isCloning ? 'clone' : undefined)}
          onCloned={(project) => {
            // Adds the clone to the list and selects it before the form is closed.
            add(project);
            setCloneOpen(false);
          }}
        />
      )}
    </section>
  );
}

/** The first entry of each folder, without those that the company has. */
function freeProjects(
  projects: readonly FolderProject[],
  taken: readonly ProjectGrant[],
): readonly FolderProject[] {
  // A Map keeps the order of first insertion, and that becomes the order of the list. Given /a,
  // /b, /a with /b taken, the result is the first /a alone.
  const byPath = new Map<string, FolderProject>();
  for (const project of projects) {
    if (project.path && !byPath.has(project.path)) byPath.set(project.path, project);
  }
  // The projectId of a code project is its folder path, as grantOf saves it. An id that is no path
  // in the map deletes nothing.
  for (const { projectId } of taken) byPath.delete(projectId);
  return [...byPath.values()];
}

/**
 * The home folder, used to shorten paths in the list. It is undefined on the first render and
 * stays so if the bridge lacks the call or the call fails.
 */
function useHomeFolder(): string | undefined {
  const [home, setHome] = useState<string>();
  useEffect(() => {
    // Without an answer, paths are shown in full.
    bridge.app?.getHomeDir?.().then(setHome, () => undefined);
  }, []);
  return home;
}

interface CloneFormProps {
  /**
   * True while any action of the parent runs, not only a clone.
   */
  isBusy: boolean;
  onBusy: (isCloning: boolean) => void;
  onCloned: (project: FolderProject) => void;
}

function CloneForm({ isBusy, onBusy, onCloned }: CloneFormProps) {
  const [url, setUrl] = useState('');
  // Separate from isBusy, so that the submit button says it is cloning only when this form started
  // the work.
  const [isCloning, setCloning] = useState(false);
  const [error, setError] = useState('');

  async function clone(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    // Enter in the text field also submits, so the conditions of the disabled button are checked
    // here again.
    if (!url.trim() || isBusy) return;
    setError('');
    // The busy state is set in the callback and not before the call, so the moment it begins is up
    // to cloneProject.
    const outcome = await cloneProject(url, {}, () => {
      setCloning(true);
      onBusy(true);
    });
    setCloning(false);
    onBusy(false);
    // An outcome with neither a project nor an error leaves the field without a message.
    if (outcome.project) onCloned(outcome.project);
    else setError(outcome.error ?? '');
  }
  return (
    <form className="grant-clone" onSubmit={clone}>
      <TextField
        label="Address of the repository"
        labelHidden
        autoFocus
        spellCheck={false}
        autoComplete="off"
        placeholder="https://git.example.com/owner/repo.git"
        value={url}
        onChange={setUrl}
        error={error}
        hint="You will pick where to put it next."
      />
      <Button type="submit" busy={isCloning && 'Cloning…'} disabled={!url.trim() || isBusy}>
        Clone
      </Button>
    </form>
  );
}
