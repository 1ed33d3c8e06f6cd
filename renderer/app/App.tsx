/*
 * Chooses the screen that the window shows and ties commands, menu, events and buttons to one
 * small set of actions. The tabs come from useProjectTabs and are changed by handing a step to
 * change; go does the same and also brings the project to the front. The local state says what
 * lies over the workspace or beside it. The hooks come first, then the early returns for loading
 * and signed out, and last the full app. A signed-out user gets no commands.
 */
import { useState } from 'react';
import { AppNotices } from '../account/AppNotices';
import { useAuthContext } from '../account/AuthProvider';
import { ComputerScreen } from '../account/ComputerScreen';
import { ConnectionLine } from '../account/ConnectionLine';
import { SignInScreen } from '../account/SignInScreen';
import { AssistantLink } from '../assistant/AssistantLink';
import { useAssistantActs } from '../assistant/acts/useAssistantActs';
import { HqScreen } from '../hq/feature';
import { AppModeSwitch } from './AppModeSwitch';
import { setAppMode, useAppMode } from './appMode';
import { bridge } from './bridge';
import type { CommandHandlers } from './commandBus';
import { useCompactLayout, useTouchLayout } from './compactLayout';
import { Button } from './controls/Button';
import { Notice } from './controls/Notice';
import { showToast } from './controls/Toasts';
import { CoveredScreen } from './coveredScreen';
import { loadOnUse } from './loadOnUse';
import { runMenuAction } from './menu/menuActions';
import { useMenuKeys } from './menu/menuKeys';
import { useMenuContext } from './menuState';
import { CommandPalette } from './palette/CommandPalette';
import { addProject, isFolderGone, openFolderAsProject } from './projectList';
import {
  addTab,
  closeTab,
  cycleTabs,
  openTab,
  type ProjectTabs,
  reorderTabs,
  selectTab,
  tabOf,
} from './projectTabs';
import { ScreenBoundary } from './ScreenBoundary';
import { useTheme } from './theme';
import { ProjectStrip } from './topbar/ProjectStrip';
import { TopBarStart } from './topbar/slots';
import { TopBar } from './topbar/TopBar';
import { useUpdateStatus } from './updateStatus';
import { useAppCommands } from './useAppCommands';
import { useBridgeEvent } from './useBridgeEvent';
import { useClientWishes } from './useClientWishes';
import { useFocusReturn } from './useFocusReturn';
import { useLongPress } from './useLongPress';
import { useMobileViewport } from './useMobileViewport';
import { useProjectTabs } from './useProjectTabs';
import { useWebConnection } from './webConnection';
import { openFileInEditor, useWindowEvent } from './windowEvents';
import { useZoomVariable } from './zoom';
import './App.css';

// The screens load on first use, so that the first picture of the app waits for nothing that it does not show.
const ProjectWorkspace = loadOnUse(
  async () => (await import('../workspace/ProjectWorkspace')).ProjectWorkspace,
);
const ProjectLauncher = loadOnUse(
  async () => (await import('../workspace/launcher/ProjectLauncher')).ProjectLauncher,
);
const SettingsWindow = loadOnUse(
  async () => (await import('../settings/SettingsWindow')).SettingsWindow,
);

/**
 * A request can name more files than this. Of ten files, the first six open and the other four are
 * left out.
 */
const FILES_OPENED_AT_ONCE = 6;
/** The project's editor is on the screen by then. */
const EDITOR_READY_MS = 150;

/** Decides what the window shows, and holds its open projects. */
export function App() {
  const { isAuthenticated, isLoading } = useAuthContext();
  const { tabs, activePath, phase, change, reload } = useProjectTabs();
  const [isLauncherOpen, setLauncherOpen] = useState(false);
  const [isSettingsOpen, setSettingsOpen] = useState(false);
  const [settingsPane, setSettingsPane] = useState<{ readonly id: string }>();
  const [isPaletteOpen, setPaletteOpen] = useState(false);
  const [isAssistantOpen, setAssistantOpen] = useState(false);
  const mode = useAppMode();
  const isCompact = useCompactLayout();
  const isTouched = useTouchLayout();
  const connection = useWebConnection();
  const hasUpdate = useUpdateStatus().status === 'downloaded';
  // Undefined when no tab has the active path, for example with no project open. The launcher or
  // the agents then take the place of the workspace.
  const active = tabs.find(({ path }) => path === activePath);
  // The palette and the assistant do not count, because they leave the workspace in use.
  const isCovered = isSettingsOpen || isLauncherOpen;
  const workspace = useFocusReturn(isCovered);

  // Setting state while rendering makes React render this component again at once, before its
  // children. The test for an open screen is what ends it: after the three calls it is false, and
  // without it the renders would not stop.
  if (!isAuthenticated && (isLauncherOpen || isSettingsOpen || isPaletteOpen)) {
    // The next user begins in front of the projects.
    setLauncherOpen(false);
    setSettingsOpen(false);
    setPaletteOpen(false);
  }

  function uncover() {
    setLauncherOpen(false);
    setSettingsOpen(false);
  }
  /** Changes the tabs, and brings the active project to the front. */
  function go(step: (now: ProjectTabs) => ProjectTabs) {
    change(step);
    uncover();
    setAppMode('editor');
  }
  const select = (path: string) => go((now) => selectTab(now, path));
  // Uses change and not go, so a project closed from elsewhere leaves the screen in front as it
  // is.
  const close = (path: string) => change((now) => closeTab(now, path));
  function openLauncher() {
    setLauncherOpen(true);
    // Settings win over the launcher when both are open, so they have to close for the launcher to
    // be seen.
    setSettingsOpen(false);
  }
  function toggleAssistant() {
    // Under a cover the panel cannot be seen, so the command opens it even if it counts as open.
    // With nothing in front, an open panel closes and a closed one opens.
    setAssistantOpen(isCovered || !isAssistantOpen);
    uncover();
  }
  /** Whoever opens a project wants to see it. */
  function show(path: string, name?: string) {
    go((now) => openTab(now, tabOf(path, name)));
    // So that the launcher knows it from now on. If it cannot be noted, the project still opens.
    addProject(tabOf(path, name)).catch(() => undefined);
  }
  function showAgents() {
    uncover();
    setAppMode('agents');
  }

  // This hook and those below stay above the early returns, because React needs the same hooks on
  // each render, signed in or not.
  useMobileViewport(isTouched);
  useLongPress(isTouched);
  useZoomVariable();
  useMenuKeys();
  useMenuContext({ hasProject: !!active, hasOpenProjects: tabs.length > 0, hasUpdate });
  useBridgeEvent(bridge.menu?.onAction, runMenuAction);
  useClientWishes({ show, close });
  const theme = useTheme();
  useAssistantActs(isAuthenticated ? { tabs, activePath, select, show, ...theme } : undefined);
  // The entry for the assistant is undefined without an active project, since its panel is part of
  // the workspace. Only the first nine tabs get a switch command: two tabs give project.switch1
  // and project.switch2. The command for the agents goes back to the editor when they are already
  // in plain sight, and otherwise brings them to the front.
  const commands: CommandHandlers = {
    'app.settings': () => setSettingsOpen((isOpen) => !isOpen),
    'view.assistant': active && toggleAssistant,
    'project.commandPalette': () => setPaletteOpen(true),
    'project.open': async () => {
      const chosen = await openFolderAsProject();
      // When no folder was chosen, the tabs stay as they are.
      if (chosen) show(chosen.path, chosen.name);
    },
    'project.add': async () => {
      const chosen = await openFolderAsProject();
      // Unlike project.open, this leaves the mode and whatever lies in front alone.
      if (chosen) change((now) => addTab(now, tabOf(chosen.path, chosen.name)));
    },
    'project.launcher': openLauncher,
    ...Object.fromEntries(
      tabs.slice(0, 9).map(({ path }, index) => [`project.switch${index + 1}`, () => select(path)]),
    ),
    'project.nextTab': () => go((now) => cycleTabs(now, 1)),
    'project.prevTab': () => go((now) => cycleTabs(now, -1)),
    'view.agents': () => (mode === 'agents' && !isCovered ? setAppMode('editor') : showAgents()),
  };
  // Signed out, no handlers are given, so neither a key nor the menu can open something behind the
  // sign-in screen.
  useAppCommands(isAuthenticated ? commands : undefined);
  useWindowEvent('brenvik:open-settings', (pane) => {
    // Another object each time: the same pane may be asked for again.
    if (pane) setSettingsPane({ id: pane });
    // Also runs when no pane is named, and settingsPane then keeps its last value.
    setSettingsOpen(true);
  });
  useWindowEvent('brenvik:open-in-editor', async ({ path, files = [] }) => {
    // A project that already has a tab opens without a look at the disk. Only an unknown path is
    // checked, so that no tab is made for a folder that is gone.
    const isOpen = tabs.some((tab) => tab.path === path);
    if (!isOpen && (await isFolderGone(path))) {
      showToast({ tone: 'danger', text: `There is no folder at ${path} any more.` });
      return;
    }
    show(path);
    // Slashes at the end go, so that "/code/tidebook/" and "a.ts" join to "/code/tidebook/a.ts"
    // with one slash between them.
    const folder = path.replace(/\/+$/, '');
    setTimeout(() => {
      for (const file of files.slice(0, FILES_OPENED_AT_ONCE))
        openFileInEditor(`${folder}/${file}`);
    }, EDITOR_READY_MS);
  });

  // Until the account is known nothing is drawn, or a signed-in user would see the sign-in screen
  // for a moment.
  if (isLoading) return null;
  // The projects are still awaited and the web connection to the computer is not up.
  // ComputerScreen is shown then, where the line for loading below would leave the window blank.
  // Once the projects are there, a lost connection no longer leads here.
  const isFar = phase === 'loading' && connection && connection.state.kind !== 'connected';
  if (!isAuthenticated || isFar) {
    return (
      <div className="app app-signed-out">
        <TopBar plain />
        <div className="app-body">
          {isAuthenticated && connection ? (
            <ComputerScreen connection={connection} />
          ) : (
            <SignInScreen />
          )}
        </div>
      </div>
    );
  }
  // Waits with an empty window. A failed read goes on from here, and gets the notice with its
  // button to try again.
  if (phase === 'loading') return null;

  // The agents have this screen to themselves only without an active project. With one, the
  // workspace is drawn in either mode.
  const isAgentsOnly = mode === 'agents' && !active && !isCovered;
  // With no active project the launcher shows by itself. If the settings are opened over an open
  // launcher, it gives way and comes back when they close.
  const isLauncherShown = (isLauncherOpen || !active) && !isSettingsOpen && !isAgentsOnly;
  // Shared by the bar at the top and the workspace, so that a tab acts the same in both.
  const strip = {
    tabs,
    onSelectTab: select,
    onCloseTab: close,
    onReorderTabs: (paths: readonly string[]) => change((now) => reorderTabs(now, paths)),
    onOpenLauncher: openLauncher,
  };
  // The workspace stays mounted under a cover, so that its state is kept, and inert takes clicks
  // and focus away from it. The launcher and the settings are mounted only while they are shown.
  return (
    <div className="app">
      <TopBar plain={isLauncherShown}>
        {active && !isCovered && mode === 'editor' && !isCompact && (
          <ProjectStrip {...strip} activePath={active.path} />
        )}
      </TopBar>
      <div>
        <ConnectionLine />
        <AppNotices />
        {phase === 'failed' && (
          <Notice
            className="app-notice"
            tone="danger"
            action={
              <Button small onClick={reload}>
                Try again
              </Button>
            }
          >
            Brenvik could not read which projects were open. They are still stored.
          </Notice>
        )}
      </div>
      <div className="app-body">
        {active && (
          <div className="app-screen" ref={workspace} inert={isCovered}>
            <CoveredScreen covered={isCovered}>
              <ScreenBoundary name="the workspace">
                <ProjectWorkspace
                  {...strip}
                  activePath={active.path}
                  assistantOpen={isAssistantOpen}
                  onToggleAssistant={toggleAssistant}
                />
              </ScreenBoundary>
            </CoveredScreen>
          </div>
        )}
        {isAgentsOnly && (
          <div className="app-screen">
            <TopBarStart>
              <AppModeSwitch />
            </TopBarStart>
            <ScreenBoundary name="the company of agents">
              <HqScreen visible projects={tabs} alone />
            </ScreenBoundary>
          </div>
        )}
        {isLauncherShown && (
          <div className="app-screen">
            <ScreenBoundary name="your projects">
              <ProjectLauncher
                onOpenProject={({ path, name }) => show(path, name)}
                onOpenAgents={showAgents}
                onDismiss={active && (() => setLauncherOpen(false))}
                dismissLabel={active?.name}
              />
            </ScreenBoundary>
          </div>
        )}
        {isSettingsOpen && (
          <div className="app-screen">
            <ScreenBoundary name="the settings">
              <SettingsWindow askedPane={settingsPane} onClose={() => setSettingsOpen(false)} />
            </ScreenBoundary>
          </div>
        )}
      </div>
      <AssistantLink
        isCovered={isCovered || !active}
        onOpenPanel={() => {
          // Sets the panel open and does not toggle it, so asking for it twice cannot close it.
          // The cover has to go too, because the panel lies in the workspace.
          setAssistantOpen(true);
          uncover();
        }}
      />
      {isPaletteOpen && (
        <ScreenBoundary name="the command palette">
          <CommandPalette
            projectPath={activePath}
            tabs={tabs}
            onSelectTab={select}
            onClose={() => setPaletteOpen(false)}
          />
        </ScreenBoundary>
      )}
    </div>
  );
}
