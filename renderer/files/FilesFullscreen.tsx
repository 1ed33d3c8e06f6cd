/*
 * Shows the file tree of a project beside tabs of editors. One state object holds the open tabs,
 * the active one and which have unsaved edits; opening, closing, renaming and deleting replace it,
 * and it is stored after each change. The editors report their edits back into it, and that
 * decides about the tab marks, the toast after closing a tab and the question before leaving. On
 * the small screen, tree and editors take turns in the same layout.
 */
import { useEffect, useRef, useState } from 'react';
import { useCommandHandlers } from '../app/commandBus';
import { Confirm } from '../app/controls/Confirm';
import { Empty } from '../app/controls/Empty';
import { FileIcon } from '../app/controls/FileIcon';
import { IconButton } from '../app/controls/IconButton';
import { Splitter } from '../app/controls/Splitter';
import { Tabs } from '../app/controls/Tabs';
import { showToast } from '../app/controls/Toasts';
import { useIsCovered } from '../app/coveredScreen';
import { pathInside } from '../app/format';
import { useMenuContext } from '../app/menuState';
import { PaneBoundary } from '../app/PaneBoundary';
import { readStorage, writeStorage } from '../app/storage';
import { useFullScreenKeys } from '../app/useFullScreenKeys';
import { useWindowEvent } from '../app/windowEvents';
import { conflictAt } from './conflictedFiles';
import { closeDeletedFiles, discardEdits, moveOpenFiles } from './editor/openFiles';
import { FileEditor } from './FileEditor';
import {
  closeFileTabs,
  loadFileTabs,
  markFileTab,
  openFileTab,
  renameFileTabs,
  saveFileTabs,
} from './fileTabs';
import {
  FILES_TREE_MAX_WIDTH,
  FILES_TREE_MIN_WIDTH,
  FILES_TREE_WIDTH_KEY,
  storedFilesTreeWidth,
} from './fullScreenViews';
import type { FilesFullscreenProps } from './props';
import { FileTree } from './tree/FileTree';
import { entryName } from './tree/treeNodes';
import { useFocusInside } from './useFocusInside';
import './FilesFullscreen.css';

/** The files of a project over the whole workspace: the tree, and tabs of editors beside it. */
export function FilesFullscreen({
  cwd,
  active,
  compact,
  onClose,
  onOpenMerge,
  onFileOpened,
}: FilesFullscreenProps) {
  // The hook stands first because `active && …` would skip it in some renders, which React does
  // not allow.
  const isShown = !useIsCovered() && active;
  // Passed as a function, so the storage is read on the first render and not on each one.
  const [open, setOpen] = useState(() => loadFileTabs(cwd));
  // Paths are added and not removed, so an editor that was shown once stays mounted behind the
  // others until its tab closes. Tabs restored from storage get no editor before they are
  // selected.
  const [seenPaths, setSeenPaths] = useState<readonly string[]>([]);
  const [isAsking, setAsking] = useState(false);
  /** The small screen shows the tree or a file. */
  const [isBrowsing, setBrowsing] = useState(true);
  const [treeWidth, setTreeWidth] = useState(() =>
    storedFilesTreeWidth(readStorage(FILES_TREE_WIDTH_KEY)),
  );
  const { tabs } = open;
  const openPath = open.active ?? undefined;
  const dirtyTabs = tabs.filter(({ isDirty }) => isDirty);
  // Browsing is the initial state, so the small screen begins with the tree even when a stored tab
  // is active.
  const isFileShown = openPath !== undefined && !isBrowsing;
  // A stored tab is read when it is first looked at.
  if (openPath && !seenPaths.includes(openPath)) setSeenPaths([...seenPaths, openPath]);

  useEffect(() => saveFileTabs(cwd, open), [cwd, open]);

  function openFile(path: string) {
    // A conflicted file goes to the merge view instead: it gets no tab, and `onFileOpened` is not
    // called.
    const conflict = conflictAt(path, cwd);
    if (conflict) return onOpenMerge(conflict);
    // Updates start from the current state and not from the one this render saw, so that several
    // in a row do not overwrite each other.
    setOpen((now) => openFileTab(now, path));
    setBrowsing(false);
    onFileOpened();
  }
  function closeTab(path: string) {
    // Whether there were edits is noted before they are discarded. `discardEdits` hands back the
    // way to restore them, which the toast keeps. An unedited file closes without a word.
    const isDirty = dirtyTabs.some((tab) => tab.path === path);
    const undo = discardEdits(path);
    setOpen((now) => closeFileTabs(now, path));
    if (!isDirty) return;
    showToast({
      text: `${entryName(path)} was closed without saving.`,
      action: {
        label: 'Bring back',
        onSelect() {
          // The edits come back before the tab does, so the new editor finds them.
          undo();
          openFile(path);
        },
      },
    });
  }
  // Escape and the close button both come through here, so neither can drop unsaved edits without
  // the question.
  const requestClose = () => (dirtyTabs.length > 0 ? setAsking(true) : onClose());

  const view = useRef<HTMLDivElement>(null);
  // The compact view is not modal, so it does not draw the focus to itself.
  useFocusInside(view, isShown && !compact);
  useFullScreenKeys(view, { isShown, onEscape: requestClose });
  // The compact view takes the command even while it is not active. What comes with a command can
  // be anything, so it has to be a non-empty string before it counts as a path.
  useCommandHandlers({
    'file.open':
      active || compact ? (path) => typeof path === 'string' && path && openFile(path) : undefined,
  });
  // While the view is covered or inactive it adds nothing to the menu's context.
  useMenuContext(isShown ? { hasEditorTab: openPath !== undefined } : {});
  useWindowEvent('brenvik:surface-close-tab', (_request, take) => {
    if (!isShown || !openPath) return;
    // Taken only when there is a tab to close. Otherwise the request is left as it came.
    take();
    closeTab(openPath);
  });
  // Tabs follow these window events, while the edits follow the tree's own callbacks,
  // `moveOpenFiles` and `closeDeletedFiles`. Both are needed, or a renamed tab and its edits would
  // part ways.
  useWindowEvent('brenvik:file-moved', ({ from, to }) =>
    setOpen((now) => renameFileTabs(now, from, to)),
  );
  // Unlike `closeTab`, this offers no way back.
  useWindowEvent('brenvik:file-deleted', ({ path }) => setOpen((now) => closeFileTabs(now, path)));

  // Stays undefined while no file is open, which leaves the place in the bar empty.
  const label = openPath && pathInside(cwd, openPath);
  return (
    <div
      ref={view}
      className="files-view"
      role="dialog"
      aria-label="Files"
      aria-modal={!compact || undefined}
      tabIndex={-1}
      data-compact={compact || undefined}
    >
      <header className="files-view-bar">
        {compact && isFileShown && (
          <IconButton icon="left" label="Back to the file tree" onClick={() => setBrowsing(true)} />
        )}
        <h2 className="title">Files</h2>
        <span className="cut faint" title={openPath}>
          {label}
        </span>
        {!compact && (
          <IconButton
            icon="close"
            label="Close full screen files"
            tip="Close"
            keys="esc"
            onClick={requestClose}
          />
        )}
      </header>
      <div className="files-view-body">
        <div
          className="files-view-tree"
          hidden={compact && isFileShown}
          style={compact ? undefined : { width: treeWidth }}
        >
          <PaneBoundary label="Files">
            <FileTree
              cwd={cwd}
              active={isShown}
              openPath={openPath}
              onOpenFile={openFile}
              onPathChanged={moveOpenFiles}
              onPathDeleted={closeDeletedFiles}
              onExpand={undefined}
            />
          </PaneBoundary>
        </div>
        {!compact && (
          <Splitter
            label="Resize file tree"
            value={treeWidth}
            min={FILES_TREE_MIN_WIDTH}
            max={FILES_TREE_MAX_WIDTH}
            initial={storedFilesTreeWidth(undefined)}
            onChange={(width) => {
              // The state moves the tree at once. The stored text is read again at the next mount,
              // through `storedFilesTreeWidth`.
              setTreeWidth(width);
              writeStorage(FILES_TREE_WIDTH_KEY, String(width));
            }}
          />
        )}
        <div className="files-view-editors" hidden={compact && !isFileShown}>
          {tabs.length === 0 && <Empty>Pick a file from the tree.</Empty>}
          {tabs.length > 0 && (
            <div className="files-view-tabs">
              <Tabs
                label="Open files"
                tabs={tabs.map(({ path, isDirty }) => ({
                  id: path,
                  title: entryName(path),
                  tip: path,
                  closeTip: isDirty ? 'Unsaved edits — close anyway' : 'Close tab',
                  lead: <FileIcon name={entryName(path)} />,
                  unsaved: isDirty,
                }))}
                selected={openPath}
                onSelect={(path) => setOpen((now) => openFileTab(now, path))}
                onClose={closeTab}
              />
            </div>
          )}
          {tabs.map(
            ({ path }) =>
              seenPaths.includes(path) && (
                <div
                  key={path}
                  className="files-view-editor"
                  role="tabpanel"
                  aria-label={entryName(path)}
                  hidden={path !== openPath}
                >
                  <PaneBoundary label={entryName(path)}>
                    <FileEditor
                      path={path}
                      projectPath={cwd}
                      label={pathInside(cwd, path)}
                      active={isShown && path === openPath}
                      onDirtyChange={(isDirty) => setOpen((now) => markFileTab(now, path, isDirty))}
                    />
                  </PaneBoundary>
                </div>
              ),
          )}
        </div>
      </div>
      <Confirm
        open={isAsking}
        danger
        title="Unsaved edits"
        cancel="Keep editing"
        action="Close without saving"
        onConfirm={() => {
          // Edits outlive their editors, so closing alone would bring them back with the next
          // opening. The returned undo is dropped here: after this question there is no 'Bring
          // back'.
          for (const { path } of dirtyTabs) discardEdits(path);
          onClose();
        }}
        onCancel={() => setAsking(false)}
      >
        {dirtyTabs.length === 1 ? 'One file has' : `${dirtyTabs.length} files have`} unsaved edits.
      </Confirm>
    </div>
  );
}
