import { basename } from 'node:path';
import { messageOf } from '@brenvik/shared-types';
import { loadGlobalState, loadProjectFields, loadSettings } from '@brenvik/state';
import { STATE_DIR } from '../stateDir';

const MOST_RECENT = 50;
const LARGE_CHARS = 64 * 1024;

/** What the devices of remote access show before they ask for more: the open projects, and the active one's tabs. */
export function stateSync(terminals: readonly string[]): object {
  try {
    const record = { ...openProjects(), terminals, ...look() };
    warnOfSize(record);
    return record;
  } catch (error) {
    console.warn(`[providerBridge] ${messageOf(error)}`);
    return {
      ...{ type: 'state-sync', activeProject: null, projects: [], recentProjects: [] },
      ...{ projectsTerminals: {}, projectsTabs: {}, projectsView: {}, terminals, settings: {} },
    };
  }
}

function openProjects() {
  const state = loadGlobalState(STATE_DIR);
  const saved = state?.savedProjects ?? [];
  const named = (path: string) => ({
    path,
    name: saved.find((one) => one.path === path)?.name ?? basename(path),
  });
  const active = state?.activeProjectPath;
  return {
    type: 'state-sync',
    activeProject: active ? named(active) : null,
    projects: (state?.openProjectPaths ?? []).map(named),
    recentProjects: saved.slice(0, MOST_RECENT).map(({ path }) => named(path)),
    ...(active ? tabsOf(active) : { projectsTerminals: {}, projectsTabs: {}, projectsView: {} }),
  };
}

function tabsOf(path: string) {
  const {
    terminalPanes,
    editorTabs = [],
    activeTab,
    currentView,
  } = loadProjectFields(STATE_DIR, path) ?? {};
  const terminals = (terminalPanes?.terminals ?? []).map(({ id, name }) => ({
    id,
    name: name || id,
  }));
  const activeTerminalId = terminalPanes?.activeTerminalId ?? null;
  const tabs = editorTabs.map(({ id, filePath, dirty }) => ({
    id,
    filePath,
    dirty: dirty === true,
  }));
  return {
    projectsTerminals: { [path]: { terminals, activeTerminalId } },
    projectsTabs: { [path]: { tabs, activeFilePath: activeTab ?? null } },
    projectsView: currentView ? { [path]: currentView } : {},
  };
}

function look() {
  const { colorTheme, appearanceMode } = loadSettings(STATE_DIR);
  return {
    settings: { colorTheme, appearanceMode },
    /** This app follows when a device resizes a terminal. */
    capabilities: { terminalResizeFollow: true },
  };
}

function warnOfSize(record: object): void {
  const { length } = JSON.stringify(record);
  if (length <= LARGE_CHARS) return;
  const sizes = Object.entries(record).map(
    ([name, value]) => `${name}: ${JSON.stringify(value)?.length ?? 0}`,
  );
  const size = (length / 1024).toFixed(1);
  console.warn(`[providerBridge] large state-sync ${size}KB — ${sizes.join(', ')}`);
}
