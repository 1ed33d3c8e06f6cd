/*
 * Shows a project's files as a tree under a filter field and turns clicks, keys, menu choices and
 * drags into file operations. Hooks supply the folder listings, git badges and drag handling;
 * treeNodes makes rows of the listings, the open folders and the name being typed, and rowOf
 * dresses them. A typed name goes through saveName to create or rename, which ask the host, show a
 * failure in a passing line, read the touched folders again and then move on to the result. A
 * query swaps the tree for a list of matches, while the tree's state is kept.
 */
import type { FileNode, Result } from '@brenvik/shared-types';
import { isWithinFolder } from '@brenvik/shared-types/paths';
import { FilePlus, FolderPlus } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useEffect, useMemo, useRef, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { useCompactLayout } from '../../app/compactLayout';
import { Confirm } from '../../app/controls/Confirm';
import { Dot } from '../../app/controls/Dot';
import { Empty } from '../../app/controls/Empty';
import { FileIcon } from '../../app/controls/FileIcon';
import { Caret } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { Letter } from '../../app/controls/Letter';
import { Loading } from '../../app/controls/Loading';
import { RenameField } from '../../app/controls/RenameField';
import { RowTail } from '../../app/controls/Row';
import { SearchField } from '../../app/controls/SearchField';
import { Tree } from '../../app/controls/Tree';
import type { PaletteCandidate } from '../../app/palette/paletteMatch';
import { fileCandidatePath, useProjectFiles } from '../../app/projectFiles';
import type { FileTreeProps } from '../props';
import { ResultRows, useResultKeys } from '../ResultRows';
import { findFiles } from './findFiles';
import type { TreeBadge } from './treeBadges';
import {
  type EntryType,
  entryName,
  type FileTreeNode,
  type Naming,
  newEntryId,
  parentPath,
  pathIn,
  treeNodes,
} from './treeNodes';
import { useFolders } from './useFolders';
import { useTreeBadges } from './useTreeBadges';
import { useTreeDrags } from './useTreeDrags';
import './FileTree.css';

const ERROR_MS = 4000;

const ENTRY_ITEMS = [
  { id: 'new-file', label: 'New File' },
  { id: 'new-folder', label: 'New Folder' },
];
/**
 * Offered on rows only: the empty area stands for the project's folder, which can be neither
 * renamed nor deleted from here.
 */
const OWN_ITEMS = [
  { id: 'line', type: 'separator' },
  { id: 'rename', label: 'Rename' },
  { id: 'delete', label: 'Delete…' },
] as const;

/** The files of a project. Another project gets another tree: nothing of the one before may stand in it. */
export const FileTree = (props: FileTreeProps) => <ProjectTree key={props.cwd} {...props} />;

/**
 * The path says what to act on; the type decides whether new files go into the entry or beside it,
 * and how the question before deleting is worded.
 */
type Entry = Pick<FileNode, 'path' | 'type'>;

function ProjectTree({
  cwd,
  active,
  focusRequest,
  openPath,
  onOpenFile,
  onPathChanged,
  onPathDeleted,
  onExpand,
}: FileTreeProps) {
  const { listings, expanded, ...folders } = useFolders(cwd, active);
  const badges = useTreeBadges(cwd, active);
  // One value for both new names and renames, so at most one name field is open at a time.
  const [naming, setNaming] = useState<Naming>();
  const [deleting, setDeleting] = useState<Entry>();
  /** Where the buttons above the tree make new files. */
  const [targetFolder, setTargetFolder] = useState(cwd);
  // A fresh object for each request makes asking for the same row twice a change of state, which
  // an equal string would not be.
  const [focusOn, setFocusOn] = useState<{ readonly key: string }>();
  const [fault, setFault] = useFault();
  const [filter, setFilter] = useState('');
  const nodes = useMemo(
    () => treeNodes(cwd, { listings, expanded }, naming),
    [cwd, listings, expanded, naming],
  );
  const { dropFolder, dropZone, draggable } = useTreeDrags({ cwd, expanded }, openFolder, move);

  function openFile(path: string) {
    setTargetFolder(parentPath(path));
    onOpenFile(path);
  }
  function openFolder(path: string) {
    setTargetFolder(path);
    folders.open(path);
  }
  function toggle(node: FileTreeNode) {
    if (!node.expanded) return openFolder(node.id);
    // Closing a folder points at it as much as opening does, so the buttons above the tree follow
    // in both cases.
    setTargetFolder(node.id);
    folders.close(node.id);
  }

  /** Whether it worked; what went wrong stands above the tree for a while. */
  async function act(verb: string, call: Promise<Result> | undefined): Promise<boolean> {
    const answer = await ask(call, 'unknown error');
    // A refusal without a reason still gives a line, such as "Create: failed".
    if (!answer.success) setFault(`${verb}: ${answer.error || 'failed'}`);
    return answer.success;
  }
  function isTaken(folder: string, name: string, which: 'this' | 'that'): boolean {
    // Compares with the listing as last read; a folder that has none counts as not holding the
    // name.
    const isHere = listings.get(folder)?.some((entry) => entry.name === name) ?? false;
    if (isHere) setFault(`"${name}" already exists in ${which} folder`);
    return isHere;
  }

  function startNewEntry(folder: string, type: EntryType) {
    // A query would show the matches in place of the tree, and the field for the name stands in
    // the tree.
    setFilter('');
    setNaming({ act: 'create', folder, type });
    // The project's folder has no row to open and is only read again. Any other folder must be
    // open, or treeNodes leaves out the row for the new name.
    if (folder === cwd) void folders.reload(cwd);
    else openFolder(folder);
    setTargetFolder(folder);
  }
  async function create(folder: string, type: EntryType, name: string) {
    if (isTaken(folder, name, 'this')) return;
    // The name may be a path: "../notes.md" typed in "/garden/beds" gives "/garden/notes.md".
    const path = pathIn(folder, name);
    const made = type === 'file' ? bridge.fs.createFile(path) : bridge.fs.createDirectory(path);
    if (!(await act('Create', made))) return;
    // The row of a new folder exists only once the listing has been read again, so the focus is
    // asked for after that.
    await folders.reload(folder);
    if (type === 'file') onOpenFile(path);
    else setFocusOn({ key: path });
  }
  async function rename(path: string, name: string) {
    const folder = parentPath(path);
    if (isTaken(folder, name, 'this')) return;
    await changePath('Rename', path, pathIn(folder, name));
  }
  async function move(path: string, folder: string) {
    // A folder cannot go into itself or below itself, and a drop where the entry already lies
    // changes nothing. Both end without a message.
    if (isWithinFolder(folder, path) || parentPath(path) === folder) return;
    const name = entryName(path);
    if (!isTaken(folder, name, 'that')) await changePath('Move', path, pathIn(folder, name));
  }
  async function changePath(verb: string, path: string, newPath: string) {
    if (!(await act(verb, bridge.fs.rename(path, newPath)))) return;
    // Told only after the host has succeeded, so a failed rename leaves the caller's paths as they
    // were.
    onPathChanged(path, newPath);
    // A rename within a folder gives the same parent twice, and the Set makes that one read.
    // Moving "/garden/shed" into "/garden/beds" reads both "/garden" and "/garden/beds".
    for (const folder of new Set([path, newPath].map(parentPath))) void folders.reload(folder);
    setFocusOn({ key: newPath });
  }
  async function remove({ path }: Entry) {
    const index = nodes.findIndex(({ id }) => id === path);
    // The contents of an open folder follow it in the list and go with it, so they are passed
    // over: with beds, north, beans.md and notes.md in a row, deleting beds picks notes.md.
    const next = nodes.slice(index + 1).find(({ id }) => !isWithinFolder(id, path));
    if (!(await act('Delete', bridge.fs.delete(path)))) return;
    onPathDeleted(path);
    await folders.reload(parentPath(path));
    // nodes is still the list of the render that started the deletion, so index holds after the
    // waiting. Without a row below, the one above is taken; at index 0 there is none and the focus
    // is left alone.
    const neighbour = next ?? nodes[index - 1];
    if (neighbour) setFocusOn({ key: neighbour.id });
  }

  function saveName(typed: string) {
    const name = typed.trim();
    // A blank name makes nothing, and neither does a rename to the same name below.
    if (!name || !naming) return;
    if (naming.act === 'create') void create(naming.folder, naming.type, name);
    else if (name !== entryName(naming.path)) void rename(naming.path, name);
  }

  async function openMenu(event: MouseEvent, entry?: Entry) {
    event.preventDefault();
    // Rows lie inside the area that opens the menu of the project's folder; without this, that
    // menu would be asked for as well.
    event.stopPropagation();
    const items = entry ? [...ENTRY_ITEMS, ...OWN_ITEMS] : ENTRY_ITEMS;
    // A menu that fails counts as one closed without a choice.
    const choice = await bridge.menu.showContext(items).catch(() => null);
    // New entries go beside a file, into a folder, or into the project's folder when no row was
    // hit.
    const folder = entry?.type === 'file' ? parentPath(entry.path) : (entry?.path ?? cwd);
    if (choice === 'new-file') startNewEntry(folder, 'file');
    else if (choice === 'new-folder') startNewEntry(folder, 'directory');
    else if (choice === 'rename' && entry) setNaming({ act: 'rename', path: entry.path });
    else if (choice === 'delete' && entry) setDeleting(entry);
  }
  function onRowKey(event: KeyboardEvent, entry: Entry) {
    if (event.target !== event.currentTarget) return; // a name is being typed
    if (event.key === 'F2') setNaming({ act: 'rename', path: entry.path });
    else if (event.key === 'Delete') setDeleting(entry);
    else return;
    // Reached only for the two keys handled here; the others keep their default.
    event.preventDefault();
  }

  // Rows of kind "empty" and "new" return early, without menu, keys or dragging, since no file
  // stands behind them.
  function rowOf({ id, kind, name, folder }: FileTreeNode) {
    if (kind === 'empty') return { title: <span className="faint">Empty</span> };
    if (kind === 'new') {
      // The node of a new row does not carry the type of what is being made, so it is taken from
      // naming.
      const isFile = naming?.act === 'create' && naming.type === 'file';
      return { lead: isFile ? <FileIcon name="" /> : <Caret />, title: nameField('') };
    }
    const entry: Entry = { path: id, type: kind };
    const isRenamed = naming?.act === 'rename' && naming.path === id;
    // A drop on a file is meant for the folder around it, one on a folder for that folder itself.
    // While its name is being typed, a row cannot be dragged, which leaves the mouse to the field.
    return {
      lead: <FileIcon name={name} />,
      title: isRenamed ? nameField(name) : name,
      tip: id,
      end: kind === 'file' ? badgeLetter(badges.files.get(id)) : folderEnd(id),
      // Not every phone has a menu for a long press.
      tools: isCompact && (
        <IconButton
          icon="more"
          label={`More for ${name}`}
          small
          onClick={(event) => openMenu(event, entry)}
        />
      ),
      dropping: dropFolder === id,
      onContextMenu: (event: MouseEvent) => openMenu(event, entry),
      onDoubleClick: () => kind === 'file' && setNaming({ act: 'rename', path: id }),
      onKeyDown: (event: KeyboardEvent) => onRowKey(event, entry),
      ...dropZone(kind === 'file' ? folder : id),
      ...(!isRenamed && draggable(id)),
    };
  }
  const nameField = (name: string) => (
    <RenameField label="Name" value={name} onSave={saveName} onEnd={() => setNaming(undefined)} />
  );
  const folderEnd = (path: string) => {
    // Open but without a listing means that the first read is still running. If that read fails,
    // useFolders stores an empty list, so the dots do not stay.
    if (expanded.has(path) && !listings.has(path)) return <span className="loading">…</span>;
    return badges.folders.has(path) && <Dot label="Contains changes" />;
  };

  const view = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Takes the first input in the markup; the search field stands before the tree, so an open
    // name field does not get the focus instead.
    if (focusRequest) view.current?.querySelector('input')?.focus();
  }, [focusRequest]);
  const isCompact = useCompactLayout();
  const [isFieldUsed, setFieldUsed] = useState(false);
  const query = filter.trim();
  // The whole project is asked for only while the field has the focus or holds a query. Focus
  // alone is enough, so reading can begin before the first letter.
  const allFiles = useProjectFiles(active && (isFieldUsed || query) ? cwd : undefined);
  const found = useMemo(() => findFiles(allFiles, query), [allFiles, query]);
  const results = useResultKeys({
    rows: found,
    search: query,
    onPick: ({ id }: PaletteCandidate) => openFile(fileCandidatePath(id)),
  });

  function content() {
    // Has to come before the check for matches: until the files are read, none can match, and the
    // tree would claim that nothing was found.
    if (query && allFiles.length === 0) return <Loading>Reading the project…</Loading>;
    if (query && found.length === 0) return <Empty>No file matches “{query}”.</Empty>;
    // The hint is the path within the project and ends in the title. Without "/beans.md",
    // "beds/north/beans.md" leaves "beds/north" as the note; a file at the top leaves an empty
    // one.
    if (query)
      return (
        <ResultRows
          {...results.list}
          label="Search results"
          keyOf={({ id }) => id}
          rowProps={({ id }) => ({ title: fileCandidatePath(id) })}
        >
          {({ id, title, hint = '' }) => (
            <>
              <FileIcon name={title} />
              <span className="row-title">{title}</span>
              <RowTail
                note={hint.slice(0, -title.length - 1)}
                tools=""
                end={badgeLetter(badges.files.get(fileCandidatePath(id)))}
              />
            </>
          )}
        </ResultRows>
      );
    if (!listings.has(cwd)) return <Loading>Reading the project…</Loading>;
    // A name being typed for a new entry has a row of its own, so even in an empty project the
    // tree appears and holds the field.
    if (nodes.length === 0) return <Empty>Nothing to show here.</Empty>;
    return (
      <Tree
        label="Files"
        nodes={nodes}
        selected={naming?.act === 'create' ? newEntryId(naming.folder) : openPath}
        focusOn={focusOn}
        onOpen={({ id, kind }) => kind === 'file' && openFile(id)}
        onToggle={toggle}
        row={rowOf}
      />
    );
  }

  return (
    <div ref={view} className="file-tree">
      <div className="file-tree-bar">
        <SearchField
          {...(query && results.field)}
          label="Search files"
          placeholder="Search files…"
          value={filter}
          onChange={setFilter}
          onFocus={() => setFieldUsed(true)}
          onBlur={() => setFieldUsed(false)}
          onKeyDown={results.onKeyDown}
        />
        <span className="file-tree-tools">
          <IconButton
            icon={FilePlus}
            label="New file"
            small
            onClick={() => startNewEntry(targetFolder, 'file')}
          />
          <IconButton
            icon={FolderPlus}
            label="New folder"
            small
            onClick={() => startNewEntry(targetFolder, 'directory')}
          />
          {onExpand && (
            <IconButton icon="expand" label="Open files full screen" small onClick={onExpand} />
          )}
        </span>
      </div>
      {fault && (
        <p className="file-tree-fault tone" role="alert" data-tone="danger">
          {fault}
        </p>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the empty area stands for the project's folder */}
      <div
        className="file-tree-rows"
        onContextMenu={(event) => !query && openMenu(event)}
        {...dropZone(cwd)}
      >
        {content()}
      </div>
      <Confirm
        open={deleting !== undefined}
        danger
        title={deleteQuestion(deleting)}
        action="Delete"
        onConfirm={() => {
          // Closes the dialog at once instead of after the deletion. The entry in this closure is
          // unaffected, so the next line still has it.
          setDeleting(undefined);
          if (deleting) void remove(deleting);
        }}
        onCancel={() => setDeleting(undefined)}
      >
        It goes to the trash.
      </Confirm>
    </div>
  );
}

const badgeLetter = (badge: TreeBadge | undefined) =>
  badge && (
    <Letter label={badge.word} tone={badge.tone}>
      {badge.letter}
    </Letter>
  );

/**
 * The title is worked out while the dialog is closed too, hence the empty text when there is no
 * entry.
 */
const deleteQuestion = (entry: Entry | undefined) =>
  entry === undefined
    ? ''
    : `Delete "${entryName(entry.path)}"${entry.type === 'directory' ? ' and everything inside it' : ''}?`;

/** A line that goes by itself; a new one stays its own time. */
function useFault() {
  // The text sits in an object so that the same message raised again is a new value: the effect
  // clears the old timer and the full 4000 ms start over. An equal string would leave the first
  // timer running.
  const [fault, setFault] = useState<{ readonly text: string }>();
  useEffect(() => {
    if (!fault) return;
    const timer = setTimeout(() => setFault(undefined), ERROR_MS);
    return () => clearTimeout(timer);
  }, [fault]);
  return [fault?.text, (text: string) => setFault({ text })] as const;
}
