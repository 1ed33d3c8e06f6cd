/*
 * Draws the panel of one folder: a strip of tabs, a page for each tab and a column of files that
 * can be hidden. Clicks, commands and window events end in changes to one tab state, made with the
 * functions of `panelTabs`, and an effect stores each new state for the folder. Wishes from
 * outside go through `bring`, which has the panel shown before the tab opens. A close starts in
 * `askToClose`, which calls `close` at once or sets `askedId`; that id opens the dialog, and its
 * confirmation calls `close`.
 */
import { type DragEvent, useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';
import { useCommandHandlers } from '../../app/commandBus';
import { Confirm } from '../../app/controls/Confirm';
import { FileIcon } from '../../app/controls/FileIcon';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { Menu } from '../../app/controls/Menu';
import { Splitter } from '../../app/controls/Splitter';
import { Tabs } from '../../app/controls/Tabs';
import type { ReviewFocus } from '../../app/features/feature';
import { byOrder, PANEL_PAGES } from '../../app/features/features';
import { useMenuContext } from '../../app/menuState';
import { PaneBoundary } from '../../app/PaneBoundary';
import { formatShortcut } from '../../app/shortcuts';
import { carryTerminal } from '../../app/terminalRefs';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import type { RevealRequest } from '../../app/windowEvents';
import { useWindowEvent } from '../../app/windowEvents';
import { conflictAt } from '../../files/conflictedFiles';
import { closeDeletedFiles, discardEdits, moveOpenFiles } from '../../files/editor/openFiles';
import { requestEditorReveal } from '../../files/editor/revealRequests';
import { CommitBox, FileTree } from '../../files/feature';
import { useConflictsAppeared } from '../../files/merge/mergeState';
import { safeHttpsUrl } from '../../files/pulls/pullRequests';
import { focusShell } from '../shells/focusShell';
import { PanelPage } from './PanelPage';
import {
  BROWSER_TAB,
  closePanelBrowser,
  closePanelTab,
  deletePanelFiles,
  fileTab,
  isPanelFile,
  isPanelTerminal,
  labelPanelAgent,
  loadPanelTabs,
  mergeTab,
  openPanelTab,
  openPanelTerminal,
  type PanelTab,
  pageTab,
  panelTabTitle,
  REVIEW_TAB,
  renamePanelFiles,
  savePanelTabs,
  subagentTab,
} from './panelTabs';
import {
  FILES_COLUMN_DEFAULT_WIDTH,
  FILES_COLUMN_MAX_WIDTH,
  FILES_COLUMN_MIN_WIDTH,
  useFilesColumn,
} from './useFilesColumn';
import './SidePanel.css';

interface SidePanelProps {
  /** Another folder gets another panel: its tabs are read once. */
  cwd: string;
  /** It is on screen, and its project is the one in front. */
  active: boolean;
  /** Somebody wants to see something in it. */
  onOpen: () => void;
  /** The last tab was closed. */
  onClose: () => void;
  onExpandReview?: () => void;
  onExpandFiles?: () => void;
  /** Files open in another view meanwhile. */
  filesElsewhere?: boolean;
  /** It answers the commands and wishes of the window. */
  claims?: boolean;
}

/** The column of tabs beside the work: changes, search, shells, files. */
export function SidePanel({
  cwd,
  active,
  onOpen,
  onClose,
  onExpandReview,
  onExpandFiles,
  filesElsewhere = false,
  claims = true,
}: SidePanelProps) {
  // The stored tabs are read at the first render only. If `cwd` changed in a living panel, the old
  // tabs would stay and be saved under the new folder, so `SidePanels` gives each folder its own
  // key.
  const [state, setState] = useState(() => loadPanelTabs(cwd));
  // Ids of the tabs whose page has reported unsaved edits. They are not part of the saved state,
  // so they start empty and the pages have to report again.
  const [unsavedIds, setUnsavedIds] = useState<ReadonlySet<string>>(new Set());
  const [reviewFocus, setReviewFocus] = useState<ReviewFocus>();
  const [isMenuOpen, setMenuOpen] = useState(false);
  const [isCommitOpen, setCommitOpen] = useState(false);
  // The tab that the dialog asks about; undefined keeps the dialog closed.
  const [askedId, setAskedId] = useState<string>();
  /** A shell that comes back with the panel leaves the keyboard where it is, until the user turns to the panel. */
  const [isInUse, setInUse] = useState(false);
  // Set while rendering, so React starts again with the new value before anything is painted. The
  // test of `isInUse` ends this after one round.
  if (isInUse && !active) setInUse(false);
  const { tabs } = state;
  // An `activeId` that matches no tab falls back to the first tab. With no tabs this is undefined,
  // which the users of `activeTab` have to expect.
  const activeTab = tabs.find(({ id }) => id === state.activeId) ?? tabs[0];

  useEffect(() => savePanelTabs(cwd, state), [cwd, state]);

  const files = useFilesColumn();
  const show = (tab: PanelTab) => {
    setInUse(true);
    files.leave();
    setState((now) => openPanelTab(now, tab));
  };
  const openMerge = (path: string) => show(mergeTab(path));
  // A file with a conflict opens in the merge editor under the path that `conflictAt` returns, not
  // under the path that was asked for. Merge tabs hold paths relative to `cwd`; `close` relies on
  // that.
  function openFile(path: string) {
    const conflict = conflictAt(path, cwd);
    show(conflict ? mergeTab(conflict) : fileTab(path));
  }
  const openHit = (hit: RevealRequest) => {
    requestEditorReveal(hit);
    openFile(hit.path);
  };
  /** The user wants to work in the page, not only to see it. */
  const [pageFocus, setPageFocus] = useState<object>();
  function enterPage(kind: string) {
    show(pageTab(kind));
    // A new object differs from the one before, so a second wish for the page that is already in
    // front still reaches it as a new request.
    setPageFocus({});
  }
  const newTerminal = () => {
    setInUse(true);
    files.leave();
    setState((now) => openPanelTerminal(now));
  };
  const markUnsaved = (id: string, isUnsaved: boolean) =>
    setUnsavedIds((now) => {
      // Returning the same set lets React skip the render when a page reports what is already
      // known.
      if (now.has(id) === isUnsaved) return now;
      return new Set(isUnsaved ? [...now, id] : [...now].filter((other) => other !== id));
    });

  // Closes without asking, so anything that may need a question goes through `askToClose`. What
  // belongs to the tab is ended first: the browser, the shell or the edits. Failed bridge calls
  // are ignored, so the tab goes away all the same.
  function close(id: string) {
    const tab = tabs.find((open) => open.id === id);
    if (tab?.kind === 'browser') bridge.browser?.control?.('close').catch(() => undefined);
    if (tab?.kind === 'terminal') bridge.terminal?.kill?.(id).catch(() => undefined);
    if (tab && isPanelFile(tab)) discardEdits(tab.path);
    // The edits are found by full path, while the tab holds a relative one: with `cwd` "/work/app"
    // and the path "src/a.ts", the edits of "/work/app/src/a.ts" are dropped.
    if (tab?.kind === 'merge' && 'path' in tab) discardEdits(`${cwd}/${tab.path}`);
    // Without this the id would stay in the set, and a tab that later gets the same id would be
    // marked as unsaved from the start.
    markUnsaved(id, false);
    // `tabs` comes from the render and still contains the tab being closed, so a length of 1 means
    // that none will be left.
    if (tabs.length === 1) onClose();
    setState((now) => closePanelTab(now, id));
  }
  // Only a shell is asked whether it is busy, and only that case waits for the bridge. A failed
  // answer counts as not busy.
  async function askToClose(id: string) {
    const isShell = tabs.some((tab) => tab.id === id && isPanelTerminal(tab));
    const isBusy = isShell && (await bridge.terminal?.isBusy?.(id).catch(() => false));
    if (isBusy || unsavedIds.has(id)) setAskedId(id);
    else close(id);
  }

  /** On somebody else's wish the panel first has to come to the screen. */
  const bring = (open: () => void) => () => {
    onOpen();
    open();
  };
  // When several conflicts appear together, only the first gets a tab. An empty list does nothing.
  useConflictsAppeared(cwd, ([first]) => first && bring(() => openMerge(first.path))());
  const [filesFocus, setFilesFocus] = useState<object>();
  function toggleFiles() {
    // `active` is the value of the last render, even if `bring` has just called `onOpen`. A panel
    // that was off screen with its column open therefore keeps the column and gets the focus
    // there, instead of coming up with the column hidden.
    if (!active || !files.isShown) {
      files.show();
      return setFilesFocus({});
    }
    const column = files.body.current?.querySelector('.side-panel-files');
    // The column is taken out of the page when it is hidden, and the focus inside it would be
    // lost, so it moves to the shell first.
    if (column?.contains(document.activeElement)) focusShell();
    files.toggle();
  }
  // Panels of other projects stay mounted, so only the one with `claims` registers handlers. A
  // `file.open` without a text as its path is ignored.
  useCommandHandlers(
    claims
      ? {
          ...Object.fromEntries(
            PANEL_PAGES.map(({ kind }) => [`panel.${kind}`, bring(() => enterPage(kind))]),
          ),
          'panel.files': bring(toggleFiles),
          'panel.terminal': bring(newTerminal),
          'file.open': filesElsewhere
            ? undefined
            : (path) => typeof path === 'string' && bring(() => openFile(path))(),
        }
      : {},
  );
  // Looks at all tabs, not just the one in front: an editor behind another tab counts too.
  const hasEditor = tabs.some(({ kind }) => kind === 'file' || kind === 'merge');
  useMenuContext(claims ? { hasEditorTab: hasEditor } : {});

  // A window event reaches the hidden panels as well; without this test each of them would open
  // the tab.
  const wish = (open: () => void) => claims && bring(open)();
  useWindowEvent('brenvik:file-open', ({ path }) => wish(() => openFile(path)));
  // Not bound to `claims`, since a hidden panel may hold the moved file too. A rename changes tab
  // ids, so the unsaved marks are carried over with the map from old to new ids; an id that is not
  // in the map stays as it is.
  useWindowEvent('brenvik:file-moved', ({ from, to }) => {
    const renamed = renamePanelFiles(state, from, to);
    setState(renamed.state);
    setUnsavedIds((now) => new Set([...now].map((id) => renamed.ids.get(id) ?? id)));
  });
  useWindowEvent('brenvik:file-deleted', ({ path }) =>
    setState((now) => deletePanelFiles(now, path)),
  );
  useWindowEvent('brenvik:subagent-open', ({ callId, label }) =>
    wish(() => show(subagentTab(callId, label))),
  );
  useWindowEvent('brenvik:review-file', ({ path }) =>
    wish(() => {
      show(REVIEW_TAB);
      setReviewFocus({ path, at: Date.now() });
    }),
  );
  useBridgeEvent(bridge.browser?.onOpened, () => wish(() => show(BROWSER_TAB)));
  // The browser is closed already, so the tab is removed without `close`, which would ask the
  // bridge to close it again.
  useBridgeEvent(bridge.browser?.onClosed, () => claims && setState(closePanelBrowser));
  // A panel that is off screen or has no tab returns before `take`, and so leaves the request to
  // others.
  useWindowEvent('brenvik:panel-close-tab', (_request, take) => {
    if (!active || !activeTab) return;
    take();
    askToClose(activeTab.id);
  });

  // Pages of features bring their own `order`. The numbers 4 and 6 place the two fixed entries
  // among them once the list is sorted.
  const newTabItems = [
    ...PANEL_PAGES.map(({ kind, title, icon, keys, order }) => ({
      order,
      label: title,
      icon,
      keys: keys && formatShortcut(keys),
      onSelect: () => enterPage(kind),
    })),
    { order: 4, label: 'Terminal', icon: 'terminal', keys: '⇧⌘T', onSelect: newTerminal } as const,
    { order: 6, label: 'Files', icon: 'folder', keys: '⇧⌘E', onSelect: files.show } as const,
  ].sort(byOrder);
  // If the tab disappears while the question is open, for example because its file was deleted,
  // nothing is found here and the dialog closes.
  const askedTab = tabs.find(({ id }) => id === askedId);
  return (
    <>
      <div className="side-panel-bar">
        <Tabs
          label="Side panel"
          tabs={tabs.map((tab) => ({
            id: tab.id,
            title: panelTabTitle(tab),
            tip: tipOf(tab),
            lead: leadOf(tab),
            unsaved: unsavedIds.has(tab.id),
            box: isPanelTerminal(tab) ? terminalDrag(tab) : {},
          }))}
          selected={activeTab?.id}
          onSelect={(id) => {
            setInUse(true);
            files.leave();
            setState((now) => ({ ...now, activeId: id }));
          }}
          onClose={askToClose}
        />
        <Menu
          trigger={<IconButton icon="plus" label="New tab" small />}
          onOpenChange={setMenuOpen}
          items={newTabItems}
        />
        <span className="side-panel-gap" />
        <IconButton
          icon="search"
          label="Search in files"
          keys="⇧⌘F"
          small
          pressed={activeTab?.kind === 'search'}
          onClick={() => enterPage('search')}
        />
        <IconButton
          icon="folder"
          label={files.isShown ? 'Hide files' : 'Show files'}
          keys="⇧⌘E"
          small
          pressed={files.isShown}
          onClick={toggleFiles}
        />
        <CommitBox cwd={cwd} active={active} onPopoverChange={setCommitOpen} />
      </div>
      <div className="side-panel-body" ref={files.body}>
        <div className="side-panel-pages">
          {tabs.map((tab) => (
            <div
              key={tab.id}
              className="side-panel-page"
              role="tabpanel"
              aria-label={panelTabTitle(tab)}
              hidden={tab !== activeTab}
              onFocus={() => setInUse(true)}
            >
              <PaneBoundary label={panelTabTitle(tab)}>
                <PanelPage
                  {...{ tab, cwd, isInUse }}
                  active={active && tab === activeTab}
                  visible={active && tab === activeTab && !isMenuOpen && !isCommitOpen}
                  focus={reviewFocus}
                  focusRequest={pageFocus}
                  onLabel={(label) => setState((now) => labelPanelAgent(now, tab.id, label))}
                  onOpenFile={openFile}
                  onOpenMerge={openMerge}
                  onOpenHit={openHit}
                  onOpenUrl={openUrl}
                  onExpand={onExpandReview}
                  onClose={() => askToClose(tab.id)}
                  onDirtyChange={(isDirty) => markUnsaved(tab.id, isDirty)}
                />
              </PaneBoundary>
            </div>
          ))}
        </div>
        {files.isShown && (
          <>
            {!files.isOver && (
              <Splitter
                label="Resize files"
                after
                value={files.width}
                min={FILES_COLUMN_MIN_WIDTH}
                max={FILES_COLUMN_MAX_WIDTH}
                initial={FILES_COLUMN_DEFAULT_WIDTH}
                onChange={files.resize}
              />
            )}
            <div
              className="side-panel-files"
              data-over={files.isOver || undefined}
              style={{ width: files.width }}
            >
              <PaneBoundary label="Files">
                <FileTree
                  {...{ cwd, active }}
                  focusRequest={filesFocus}
                  onOpenFile={openFile}
                  openPath={activeTab && isPanelFile(activeTab) ? activeTab.path : undefined}
                  onPathChanged={moveOpenFiles}
                  onPathDeleted={closeDeletedFiles}
                  onExpand={onExpandFiles}
                />
              </PaneBoundary>
            </div>
          </>
        )}
      </div>
      <Confirm
        open={askedTab !== undefined}
        danger
        {...questionFor(askedTab)}
        onConfirm={() => {
          if (askedId) close(askedId);
          setAskedId(undefined);
        }}
        onCancel={() => setAskedId(undefined)}
      />
    </>
  );
}

/**
 * Runs with every render, also while the dialog is closed; the words for a missing tab are there
 * for that case. A shell loses its running program, any other tab its edits.
 */
function questionFor(tab: PanelTab | undefined) {
  const title = tab ? panelTabTitle(tab) : 'the file';
  if (tab && isPanelTerminal(tab))
    return {
      title: `End ${title}?`,
      action: 'End shell',
      children: 'A program is running in it. What it has not saved is lost.',
    };
  return {
    title: `Close ${title} without saving?`,
    action: 'Discard changes',
    children: 'What you changed since the last save is lost.',
  };
}

/**
 * A merge tab for "src/a.ts" gives "Resolve src/a.ts", a file tab its whole path, and a tab
 * without a path its title.
 */
function tipOf(tab: PanelTab): string {
  if (!('path' in tab)) return panelTabTitle(tab);
  return tab.kind === 'merge' ? `Resolve ${tab.path}` : tab.path;
}
/**
 * For other kinds the result is `false`, which React does not draw.
 */
function leadOf(tab: PanelTab) {
  if (tab.kind === 'merge') return <Icon name="branch" />;
  return tab.kind === 'file' && <FileIcon name={panelTabTitle(tab)} />;
}

/** A shell of the panel can be handed to a chat or to another shell. */
const terminalDrag = ({ id, label }: { id: string; label: string }) => ({
  draggable: true,
  onDragStart: ({ dataTransfer }: DragEvent) => {
    carryTerminal(dataTransfer, { id, title: label });
    // A drop can only copy: the tab stays in the panel, and a target that asks for a move gets no
    // drop.
    dataTransfer.effectAllowed = 'copy';
  },
});

/**
 * An address that `safeHttpsUrl` does not accept is dropped silently, and so is a failure to open
 * it.
 */
function openUrl(address: string): void {
  const url = safeHttpsUrl(address);
  if (url) bridge.shell?.openExternal?.(url).catch(() => undefined);
}
