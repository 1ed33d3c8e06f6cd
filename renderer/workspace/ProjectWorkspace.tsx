/*
 * Draws the window of the open projects and holds the state its parts share: the chosen surface,
 * and a view with sidebar, panel, full screens and dialogs. Its hooks build on each other: the
 * surface tells the shells whether the terminal is shown, the active shell goes into the view, and
 * the surface decides which folder the files come from. Buttons, commands and window events end in
 * `show`, `choose`, `closePanel` or `change`, and the next render hands the new state to the bar,
 * the frame and the layers above it. The shells are gathered once and reach the parts below
 * through `ShellsProvider`.
 */
import type { OpenProjectTab } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import { dispatchAppCommand } from '../app/commandBus';
import { CoveredScreen } from '../app/coveredScreen';
import { counted } from '../app/format';
import { useMenuContext } from '../app/menuState';
import { useSettings } from '../app/settings';
import { openFileInEditor, useWindowEvent } from '../app/windowEvents';
import { AssistantPanel } from '../assistant/feature';
import { pushTerminalTitles } from '../assistant/pushTerminalTitles';
import { useChatFolder } from '../chat/feature';
import { FilesFullscreen, ReviewFullscreen } from '../files/feature';
import { MobileProjectSheet } from './compact/MobileProjectSheet';
import { MobileTabs } from './compact/MobileTabs';
import { useOpenWorkspace } from './openWorkspace';
import { focusShell } from './shells/focusShell';
import { ShellsProvider } from './shells/shellsContext';
import { useShellsHere } from './shells/useShellsHere';
import { WorkspaceSidebar } from './sidebar/WorkspaceSidebar';
import { SidePanels } from './sidePanel/SidePanels';
import { useLastUseInside } from './sidePanel/useLastUseInside';
import { SURFACES, useSurface } from './surfaces';
import { useCloseRequest } from './useCloseRequest';
import { useDictationKey } from './useDictationKey';
import { useIsRepo } from './useGitCommands';
import { useWorkspaceCommands } from './useWorkspaceCommands';
import { useWorkspaceView } from './useWorkspaceView';
import { WorkspaceBar } from './WorkspaceBar';
import { WorkspaceFrame } from './WorkspaceFrame';
import { DaemonVersionBanner } from './widgets/DaemonVersionBanner';
import {
  closeFullScreen,
  hidePanel,
  isPanelShown,
  isSidebarShown,
  openDialog,
  openFullScreen,
  showPanel,
  showSurface,
  toggleSidebar,
} from './workspaceView';

interface ProjectWorkspaceProps {
  tabs: readonly OpenProjectTab[];
  /**
   * Looked up among `tabs` to find the project name. Without a match the name is undefined, and
   * the bar has to cope with that.
   */
  activePath: string;
  onSelectTab: (path: string) => void;
  onCloseTab: (path: string) => void;
  onOpenLauncher: () => void;
  assistantOpen: boolean;
  /**
   * Must flip `assistantOpen`, because it also serves as the assistant panel's own close handler.
   */
  onToggleAssistant: () => void;
}

/** The screen of the open projects. It stays while the user goes from project to project. */
export function ProjectWorkspace(props: ProjectWorkspaceProps) {
  const { tabs, activePath, assistantOpen, onToggleAssistant, onOpenLauncher } = props;
  const { settings } = useSettings();
  // `lastWorkId` is the way back from a top bar surface. When such a surface is shown with nothing
  // in front, choosing it again makes `choose` show `lastWorkId`; with a full screen in front, the
  // same click shows the surface itself.
  const { surface, setSurface, lastWorkId } = useSurface(activePath);
  const isTerminal = surface.id === 'terminal';
  /** The company of agents has the whole window: no side panel, and nothing lies over it. */
  const hasWholeWindow = surface.chosenIn === 'mode switch';

  const shellsHere = useShellsHere({
    projectPath: activePath,
    projects: tabs,
    isShown: isTerminal,
    // To be called after this render, not during it: `show` uses `change`, which is declared
    // further down because it needs the active shell from here.
    onShow: () => show('terminal'),
  });
  const { shells, actions, questions } = shellsHere;
  // The key is a surface id. With no open question the entry is undefined, not a text that counts
  // zero.
  const asking = {
    terminal:
      questions.size > 0 ? `${counted(questions.size, 'shell')} waiting for you` : undefined,
  };

  const [openView, change] = useWorkspaceView(shells.activeId);
  // The front and the panel are masked, not closed. `openView` keeps `hasPanel: true` while `view`
  // says false, so the mask alone loses nothing when the user leaves the surface. `views` stays as
  // it is, so opened layers remain mounted but hidden.
  const view = hasWholeWindow ? { ...openView, front: undefined, hasPanel: false } : openView;
  const { isCompact, front, views, dialog } = view;
  const [seenIds, setSeenIds] = useState<readonly string[]>([]);
  // Setting state while rendering makes React run this component again before its children. The
  // `includes` check ends that after one extra pass; without it the render would loop.
  if (!seenIds.includes(surface.id)) setSeenIds([...seenIds, surface.id]);

  /** A chat may work in a copy of the project; everything about files and changes follows it there. */
  const workingFolder = useChatFolder(activePath, surface.id === 'chat');
  // Asks about the working folder, not the project path. The same folder is the `key` of the
  // review and files layers, so a change of folder mounts both anew and drops their state.
  const isRepo = useIsRepo(workingFolder);
  useMenuContext({ canCloseContext: true, isTerminalView: isTerminal, isRepo });

  const panel = useRef<HTMLDivElement>(null);
  const isInPanel = useLastUseInside(panel, isPanelShown(view));

  // The view and the surface are separate states, so both must be told. Setting the surface alone
  // would leave the view as it was.
  function show(surfaceId: string) {
    change(showSurface);
    setSurface(surfaceId);
  }
  /** A surface of the top bar is left by the button that leads to it. */
  const choose = (surfaceId: string) =>
    show(
      surface.id === surfaceId && !front && surface.chosenIn === 'top bar' ? lastWorkId : surfaceId,
    );
  function closePanel() {
    // Comes before hiding, since a hidden element can't keep the focus and typing would go
    // nowhere. Focus that is outside the panel is left where it is.
    if (panel.current?.contains(document.activeElement)) focusShell();
    change(hidePanel);
  }
  const togglePanel = () => (isPanelShown(view) ? closePanel() : change(showPanel));
  function openMerge(path: string) {
    change(showPanel);
    // `path` is relative here: `src/a.ts` in `/work/app` becomes `/work/app/src/a.ts`. The
    // review's `onOpenFile` passes its path on unchanged.
    openFileInEditor(`${workingFolder}/${path}`);
  }
  // Returns the handler, so `closeView('review')` can be given directly to `onClose`. On a small
  // screen the full screens are tabs, so closing one has to lead to another tab, the chat.
  const closeView = (closed: 'files' | 'review') => () => {
    change(closeFullScreen, closed);
    if (isCompact) show('chat');
  };

  // The assistant calls the shells by the names that the user sees.
  useEffect(() => {
    if (shells.sessions.length > 0) pushTerminalTitles();
  }, [shells.sessions]);

  const busyHint = useCloseRequest({
    hasOverlay: front === 'files' || front === 'review',
    // Both tests are needed: the last use may have been inside a panel that has since been hidden.
    isInPanel: () => isPanelShown(view) && isInPanel(),
    focusedShell() {
      // The pane with the focus wins over the active shell. Away from the terminal there is no id,
      // so no shell is offered for closing.
      const id = isTerminal ? (actions.focusedPane() ?? shells.activeId) : undefined;
      const shell = shells.sessions.find((listed) => listed.id === id);
      // A copy with the busy flag added, so the listed session is not changed. An id that is not
      // in the list gives undefined.
      return shell && { ...shell, isBusy: shells.busyIds.has(shell.id) };
    },
    closeShell: shells.close,
  });
  useOpenWorkspace({ projectPath: activePath, shells, actions, show });
  useDictationKey();
  useWindowEvent('brenvik:chat-prefill', () => show('chat'));
  useWorkspaceCommands({
    ...{ surface, projectPath: activePath, workingFolder, change, shellsHere },
    onChoose: choose,
    onTogglePanel: togglePanel,
  });

  const isFullScreen = front === 'files' || front === 'review';
  // With the review in front the tab is `review`; on a top bar surface, which has no tab of its
  // own, it is `chat`; otherwise it is the surface's id, also when the side panel is in front.
  const currentTab = isFullScreen ? front : surface.chosenIn === 'top bar' ? 'chat' : surface.id;
  const project = { projectPath: activePath, projects: tabs };
  // The capital letter lets JSX treat the value as a component. A surface without a picker draws
  // nothing, even if the dialog is `picker`.
  const Picker = dialog === 'picker' ? surface.picker : undefined;
  return (
    <ShellsProvider value={{ ...shellsHere, busyHint }}>
      <div className="workspace">
        <WorkspaceBar
          {...{ surface, isCompact, assistantOpen, onToggleAssistant }}
          isSidebarOpen={isSidebarShown(view)}
          isPanelShown={isPanelShown(view)}
          projectPath={activePath}
          projectName={tabs.find(({ path }) => path === activePath)?.name}
          onToggleSidebar={() => change(toggleSidebar)}
          onChoose={choose}
          onTogglePanel={togglePanel}
          onOpenProjects={() => change(openDialog, 'projects')}
        />
        <div>
          <DaemonVersionBanner />
        </div>
        <WorkspaceFrame
          view={view}
          onCloseDrawer={() => change(toggleSidebar)}
          sidebar={<WorkspaceSidebar {...{ ...project, surface, asking }} onShow={show} />}
          main={
            <CoveredScreen covered={front !== undefined}>
              {SURFACES.map(({ id, main: Main, stays }) => {
                // A surface is mounted on its first visit. One with `stays` then remains mounted
                // with `visible` false and keeps its state; others are unmounted when left. On a
                // small screen even the current surface is not visible while something is in
                // front.
                const isShown = id === surface.id;
                return (
                  (isShown || (stays && seenIds.includes(id))) && (
                    <Main key={id} {...project} visible={isShown && !(isCompact && front)} />
                  )
                );
              })}
            </CoveredScreen>
          }
          panel={
            <SidePanels
              ref={panel}
              folder={workingFolder}
              projectPaths={tabs.map(({ path }) => path)}
              active={isPanelShown(view)}
              claims={!hasWholeWindow}
              filesElsewhere={isCompact || front === 'files'}
              onOpen={() => change(showPanel)}
              onClose={closePanel}
              onExpandReview={() => change(openFullScreen, 'review')}
              onExpandFiles={() => change(openFullScreen, 'files')}
            />
          }
          assistant={
            assistantOpen && <AssistantPanel projectPath={activePath} onClose={onToggleAssistant} />
          }
          assistantSide={settings?.assistantPanelPosition === 'left' ? 'left' : 'right'}
        />
        {views.includes('review') && (
          <div className="workspace-layer" hidden={front !== 'review'}>
            <CoveredScreen covered={front !== 'review'}>
              <ReviewFullscreen
                key={workingFolder}
                cwd={workingFolder}
                compact={isCompact}
                onClose={closeView('review')}
                onOpenFile={(path) =>
                  isCompact ? dispatchAppCommand('file.open', path) : openFileInEditor(path)
                }
                onOpenMerge={openMerge}
              />
            </CoveredScreen>
          </div>
        )}
        {views.includes('files') && (
          <div className="workspace-layer" hidden={front !== 'files'}>
            {/* On the small screen it opens files for the other views also while it is hidden. */}
            <CoveredScreen covered={front !== 'files' && !isCompact}>
              <FilesFullscreen
                key={workingFolder}
                cwd={workingFolder}
                active={front === 'files'}
                compact={isCompact}
                onClose={closeView('files')}
                onFileOpened={() => isCompact && change(openFullScreen, 'files')}
                onOpenMerge={openMerge}
              />
            </CoveredScreen>
          </div>
        )}
        {isCompact && (
          <MobileTabs
            current={currentTab}
            onPick={(id) => {
              // The check matters because the callback is a toggle: without it, picking a tab
              // would open a closed assistant.
              if (assistantOpen) onToggleAssistant();
              // These two ids are full screens of the view, not surfaces, so they must not reach
              // `show`.
              if (id === 'files' || id === 'review') change(openFullScreen, id);
              else show(id);
            }}
            asking={asking}
            isCovered={view.hasDrawer && !front}
          />
        )}
        {dialog === 'projects' && (
          <MobileProjectSheet
            {...{ tabs, activePath }}
            onPick={props.onSelectTab}
            onCloseTab={props.onCloseTab}
            onOpenAnother={onOpenLauncher}
            onDismiss={() => change(openDialog, undefined)}
          />
        )}
        {Picker && (
          <Picker projectPath={activePath} onClose={() => change(openDialog, undefined)} />
        )}
      </div>
    </ShellsProvider>
  );
}
