import type { OpenProjectTab } from '@brenvik/shared-types';
import { useEffect, useMemo, useRef, useState } from 'react';
import { setAppMode } from '../app/appMode';
import { useCommandHandlers } from '../app/commandBus';
import { useCompactLayout } from '../app/compactLayout';
import { Empty } from '../app/controls/Empty';
import { isBuilt } from '../app/features/notYet';
import { useMenuContext } from '../app/menuState';
import { useSettings } from '../app/settings';
import { askingProjects } from '../app/topbar/askingProjects';
import { useMobileViewport } from '../app/useMobileViewport';
import { useStoredFlag } from '../app/useStoredFlag';
import { openFileInEditor, useWindowEvent } from '../app/windowEvents';
import { AssistantPanel } from '../assistant/feature';
import { FilesFullscreen, ReviewFullscreen } from '../files/feature';
import { HqScreen } from '../hq/feature';
import { MemorySurface } from '../memory/feature';
import { MobileProjectSheet } from './compact/MobileProjectSheet';
import { type MobileTab, MobileTabs } from './compact/MobileTabs';
import { focusShell } from './shells/focusShell';
import { ShellSearchPalette } from './shells/ShellSearchPalette';
import { useLaidOutShells } from './shells/shellLayouts';
import { TerminalHost } from './shells/TerminalHost';
import { useFinishedUnseen } from './shells/useFinishedUnseen';
import { useFollowShells, useShellActions } from './shells/useShellSurface';
import { NO_CHATS, WorkspaceSidebar } from './sidebar/WorkspaceSidebar';
import { SidePanel } from './sidePanel/SidePanel';
import { useSurface } from './surfaces';
import type { TerminalSession } from './terminal/shellList';
import { useTerminalSessions } from './terminal/useTerminalSessions';
import { divideQuestions, useWaitingTerminals } from './terminal/useWaitingTerminals';
import { useCloseRequest } from './useCloseRequest';
import { useDictationKey } from './useDictationKey';
import { gitCommands, useIsRepo } from './useGitCommands';
import { WorkspaceBar } from './WorkspaceBar';
import { WorkspaceFrame } from './WorkspaceFrame';
import { DaemonVersionBanner } from './widgets/DaemonVersionBanner';

const SIDEBAR_KEY = 'brenvik-sidebar-open';
const PANEL_KEY = 'brenvik-side-panel-open';

/** On the small screen: the surface, or a view that takes its place. */
type CompactPlace = 'work' | 'files' | 'git' | 'panel';

interface ProjectWorkspaceProps {
  tabs: readonly OpenProjectTab[];
  activePath: string;
  onSelectTab: (path: string) => void;
  onCloseTab: (path: string) => void;
  onOpenLauncher: () => void;
  assistantOpen: boolean;
  onToggleAssistant: () => void;
}

/** The daily place of work. It stays while the person goes from project to project. */
export function ProjectWorkspace(props: ProjectWorkspaceProps) {
  const { tabs, activePath, assistantOpen, onToggleAssistant, onOpenLauncher } = props;
  const isCompact = useCompactLayout();
  const { surface, setSurface, toggleMemory } = useSurface(activePath);
  const isAgents = surface === 'agents';
  const isTerminal = surface === 'terminal';
  const { settings } = useSettings();

  const shells = useTerminalSessions(activePath, isTerminal);
  const actions = useShellActions(activePath, shells);
  const questions = useQuestionsHere(activePath, tabs, shells.sessions);
  const laidOut = useLaidOutShells(activePath);
  const finishedUnseen = useFinishedUnseen(shells.activeIds, isTerminal ? laidOut : []);
  useFollowShells(actions, shells, isTerminal);

  const [isSidebarOpen, setSidebarOpen] = useStoredFlag(SIDEBAR_KEY, true);
  const [isPanelOpen, setPanelOpen] = useStoredFlag(PANEL_KEY);
  const [isSearching, setSearching] = useState(false);
  const [overlay, setOverlay] = useState<'files' | 'review'>();
  const [hasSeenTerminals, setSeenTerminals] = useState(false);
  if (isTerminal && !hasSeenTerminals) setSeenTerminals(true);

  const [compactPlace, setCompactPlace] = useState<CompactPlace>('work');
  const [isDrawerOpen, setDrawerOpen] = useState(false);
  const [isSheetOpen, setSheetOpen] = useState(false);
  const [wasCompact, setWasCompact] = useState(isCompact);
  if (wasCompact !== isCompact) {
    setWasCompact(isCompact);
    setCompactPlace('work');
    setDrawerOpen(false);
    setOverlay(undefined);
  }
  const shownPlace = isAgents ? 'work' : compactPlace;
  useMobileViewport(isCompact);

  const { activeId } = shells;
  const [drawerShell, setDrawerShell] = useState(activeId);
  if (drawerShell !== activeId) {
    // What was chosen in the drawer is to be seen.
    setDrawerShell(activeId);
    setDrawerOpen(false);
  }

  /** A chat may work in a copy of the project; everything about files and changes follows it there. */
  const workingFolder = activePath;
  const isRepo = useIsRepo(workingFolder);
  useMenuContext({ hasProject: true, canCloseContext: true, isTerminalView: isTerminal, isRepo });

  const isPanelShown = !isAgents && (isCompact ? shownPlace === 'panel' : isPanelOpen);
  const panel = useRef<HTMLDivElement>(null);
  const isInPanel = useLastUseInside(panel, isPanelShown);

  function openPanel() {
    if (isCompact) setCompactPlace('panel');
    else setPanelOpen(true);
  }
  function closePanel() {
    if (panel.current?.contains(document.activeElement)) focusShell();
    if (isCompact) setCompactPlace('work');
    else setPanelOpen(false);
  }
  function openMerge(path: string) {
    openPanel();
    openFileInEditor(`${workingFolder}/${path}`);
  }
  function newShell() {
    pickTab('terminal');
    actions.create();
  }
  function showShell(id: string) {
    pickTab('terminal');
    actions.show(id);
    // A shell that is in front already does not take the focus by itself.
    focusShell();
  }
  const toggleSidebar = () =>
    isCompact ? setDrawerOpen(!isDrawerOpen) : setSidebarOpen(!isSidebarOpen);
  const togglePanel = () => (isPanelShown ? closePanel() : openPanel());

  function pickTab(tab: MobileTab) {
    setDrawerOpen(false);
    if (tab === 'agents') return setSurface('agents');
    if (tab === 'files' || tab === 'git') {
      setAppMode('editor');
      setCompactPlace(tab);
      return;
    }
    setCompactPlace('work');
    setSurface(tab);
  }
  const currentView = shownPlace === 'files' || shownPlace === 'git' ? shownPlace : undefined;
  const currentTab = isAgents ? 'agents' : (currentView ?? (isTerminal ? 'terminal' : 'chat'));

  const busyHint = useCloseRequest({
    hasOverlay: overlay !== undefined,
    isInPanel: () => isPanelShown && isInPanel(),
    focusedShell() {
      const id = isTerminal ? (actions.focusedPane() ?? shells.activeId) : undefined;
      const shell = shells.sessions.find((listed) => listed.id === id);
      return shell && { ...shell, isBusy: shells.busyIds.has(shell.id) };
    },
    closeShell: shells.close,
  });
  useDictationKey();
  useWindowEvent('brenvik:chat-prefill', () => setSurface('chat'));

  useCommandHandlers({
    'sidebar.toggle': toggleSidebar,
    'panel.toggle': isAgents ? undefined : togglePanel,
    'surface.search': isTerminal ? () => setSearching(true) : undefined,
    'project.launcher': onOpenLauncher,
    'view.chat': () => pickTab('chat'),
    'view.terminal': () => pickTab('terminal'),
    'view.memory': toggleMemory,
    'terminal.new': newShell,
    'terminal.show': (id) => typeof id === 'string' && showShell(id),
    'editor.fullscreen': isBuilt(FilesFullscreen) ? () => setOverlay('files') : undefined,
    ...gitCommands(workingFolder),
    ...Object.fromEntries(
      tabs
        .slice(0, 9)
        .map(({ path }, place) => [`project.switch${place + 1}`, () => props.onSelectTab(path)]),
    ),
  });

  const panelFolders = useOpenFolders(
    workingFolder,
    tabs.map(({ path }) => path),
  );
  const isFilesShown = overlay === 'files' || (isCompact && shownPlace === 'files');
  const isReviewShown = overlay === 'review' || (isCompact && shownPlace === 'git');
  const closeView = () => (isCompact ? pickTab('chat') : setOverlay(undefined));

  return (
    <div className="workspace">
      <WorkspaceBar
        {...{ surface, isCompact, isDrawerOpen, isPanelShown }}
        isSidebarOpen={isCompact ? isDrawerOpen : isSidebarOpen}
        projectPath={activePath}
        projectName={tabs.find(({ path }) => path === activePath)?.name}
        assistantOpen={assistantOpen}
        onToggleSidebar={toggleSidebar}
        onToggleAssistant={onToggleAssistant}
        onToggleMemory={toggleMemory}
        onTogglePanel={togglePanel}
        onOpenProjects={() => setSheetOpen(true)}
      />
      <div>
        <DaemonVersionBanner />
      </div>
      <WorkspaceFrame
        isSidebarOpen={isCompact ? isDrawerOpen : isSidebarOpen}
        isPanelOpen={isPanelShown}
        compactPlace={isCompact ? shownPlace : undefined}
        onCloseDrawer={() => setDrawerOpen(false)}
        sidebar={
          <WorkspaceSidebar
            {...{ surface, shells, questions, finishedUnseen }}
            setSurface={setSurface}
            actions={{ ...actions, show: showShell }}
            onSearch={() => setSearching(true)}
            onNew={newShell}
          />
        }
        main={
          <>
            {surface === 'chat' && <Empty icon="chat">{NO_CHATS}</Empty>}
            {surface === 'memory' && <MemorySurface projectPath={activePath} />}
            {isAgents && <HqScreen visible projects={tabs} />}
            {hasSeenTerminals && (
              <TerminalHost
                {...{ actions, shells, isCompact, busyHint }}
                visible={isTerminal && shownPlace === 'work'}
              />
            )}
          </>
        }
        panel={panelFolders.map((cwd) => {
          const isCurrent = cwd === workingFolder;
          return (
            <div key={cwd} ref={isCurrent ? panel : undefined} hidden={!isCurrent}>
              <SidePanel
                cwd={cwd}
                active={isCurrent && isPanelShown && !overlay}
                claims={isCurrent && !isAgents}
                filesElsewhere={isFilesShown}
                onOpen={openPanel}
                onClose={closePanel}
                onExpandReview={() => setOverlay('review')}
                onExpandFiles={() => setOverlay('files')}
              />
            </div>
          );
        })}
        assistant={
          assistantOpen &&
          !isCompact && <AssistantPanel projectPath={activePath} onClose={onToggleAssistant} />
        }
        assistantSide={settings?.assistantPanelPosition === 'left' ? 'left' : 'right'}
      />
      {isReviewShown && !isAgents && (
        <div className="workspace-layer">
          <ReviewFullscreen
            key={workingFolder}
            cwd={workingFolder}
            compact={isCompact}
            onClose={closeView}
            onOpenFile={(path) => {
              openPanel();
              openFileInEditor(path);
            }}
            onOpenMerge={openMerge}
          />
        </div>
      )}
      {isFilesShown && !isAgents && (
        <div className="workspace-layer">
          <FilesFullscreen
            key={workingFolder}
            cwd={workingFolder}
            compact={isCompact}
            onClose={closeView}
            onFileOpened={() => isCompact && setCompactPlace('files')}
            onOpenMerge={(path) => {
              setOverlay(undefined);
              openMerge(path);
            }}
          />
        </div>
      )}
      {isCompact && (
        <MobileTabs
          current={currentTab}
          onPick={pickTab}
          isAsking={questions.size > 0}
          isCovered={isDrawerOpen && shownPlace === 'work'}
        />
      )}
      {isSheetOpen && (
        <MobileProjectSheet
          {...{ tabs, activePath }}
          onPick={props.onSelectTab}
          onCloseTab={props.onCloseTab}
          onOpenAnother={onOpenLauncher}
          onDismiss={() => setSheetOpen(false)}
        />
      )}
      {isSearching && (
        <ShellSearchPalette
          sessions={shells.sessions}
          cwd={activePath}
          busyIds={shells.busyIds}
          aliveIds={shells.aliveIds}
          onSelect={showShell}
          onClose={() => setSearching(false)}
        />
      )}
    </div>
  );
}

/** What the shells of the project ask. Those of the other open projects light the lamps of their tabs. */
function useQuestionsHere(
  activePath: string,
  tabs: readonly OpenProjectTab[],
  sessions: readonly TerminalSession[],
) {
  const questions = useWaitingTerminals();
  const { here, elsewhere } = useMemo(() => {
    const others = tabs.map(({ path }) => path).filter((path) => path !== activePath);
    const ownIds = sessions.map(({ id }) => id);
    return divideQuestions(questions, ownIds, others);
  }, [questions, activePath, tabs, sessions]);
  const asking = JSON.stringify(elsewhere);
  useEffect(() => askingProjects.set(JSON.parse(asking)), [asking]);
  return here;
}

/** Whether the last press or focus of the person was inside, since it came to the screen. */
function useLastUseInside(
  area: { readonly current: HTMLElement | null },
  isShown: boolean,
): () => boolean {
  const isInside = useRef(false);
  useEffect(() => {
    if (!isShown) isInside.current = false;
  }, [isShown]);
  useEffect(() => {
    const listening = new AbortController();
    const follow = ({ target }: Event) => {
      // What is chosen in a menu is for the place that was used before it.
      const menus = '.topbar [aria-haspopup="menu"], [role="menubar"], .layer-menu';
      if (!(target instanceof Element) || target.closest(menus)) return;
      isInside.current = Boolean(area.current?.contains(target));
    };
    for (const kind of ['pointerdown', 'focusin'])
      window.addEventListener(kind, follow, { capture: true, signal: listening.signal });
    return () => listening.abort();
  }, [area]);
  return () => isInside.current;
}

/**
 * The folders that were worked in and are still open. Each keeps its side panel, with the editors and what was typed
 * into them, while the person is in another project.
 */
function useOpenFolders(current: string, openPaths: readonly string[]): readonly string[] {
  const [folders, setFolders] = useState<readonly string[]>([current]);
  const isIn = (folder: string) => folder === current || openPaths.includes(folder);
  const next = folders.includes(current)
    ? folders.filter(isIn)
    : [...folders.filter(isIn), current];
  if (next.length === folders.length && next.every((folder) => folders.includes(folder)))
    return folders;
  setFolders(next);
  return next;
}
