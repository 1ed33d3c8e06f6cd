import { isWithinFolder } from '@brenvik/shared-types/paths';
import { panelPageOf } from '../../app/features/features';
import { basename } from '../../app/format';
import { readStoredJson, writeStorage } from '../../app/storage';

interface TerminalTab {
  readonly kind: 'terminal';
  readonly id: string;
  readonly label: string;
}
interface FileTab {
  readonly kind: 'file' | 'merge';
  readonly id: string;
  /** A file's path is as it was opened, a merge's is relative to the project. */
  readonly path: string;
}
/** One tab of a project's side panel. A tab whose id is open already only comes to the front. */
export type PanelTab =
  | {
      /** A page that a feature brings. Its id is its kind. */
      readonly kind: string;
      readonly id: string;
    }
  | TerminalTab
  | FileTab
  | {
      /** The run of a delegated agent; it does not outlive the page. */
      readonly kind: 'subagent';
      readonly id: string;
      readonly callId: string;
      readonly label: string;
    };

export const isPanelTerminal = (tab: PanelTab): tab is TerminalTab => tab.kind === 'terminal';
export const isPanelFile = (tab: PanelTab): tab is FileTab => tab.kind === 'file';

export interface PanelTabs {
  readonly tabs: readonly PanelTab[];
  readonly activeId: string;
  /** How many shells were ever opened here: the next one gets the next number. */
  readonly terms: number;
}

export const pageTab = (kind: string): PanelTab => ({ kind, id: kind });
export const REVIEW_TAB = pageTab('review');
export const SEARCH_TAB = pageTab('search');
export const BROWSER_TAB = pageTab('browser');
export const fileTab = (path: string): PanelTab => ({ kind: 'file', id: `file:${path}`, path });
export const mergeTab = (path: string): PanelTab => ({ kind: 'merge', id: `merge:${path}`, path });
export const subagentTab = (callId: string, label: string): PanelTab => ({
  kind: 'subagent',
  id: `subagent:${callId}`,
  callId,
  label,
});

export function panelTabTitle(tab: PanelTab): string {
  if ('path' in tab) return basename(tab.path);
  return 'label' in tab ? tab.label : (panelPageOf(tab.kind)?.title ?? tab.kind);
}

export function isValidPanelTab(value: unknown): value is PanelTab {
  if (typeof value !== 'object' || value === null) return false;
  const { kind, id, path, label } = value as Record<string, unknown>;
  if (typeof id !== 'string' || typeof kind !== 'string') return false;
  if (kind === 'file' || kind === 'merge') return typeof path === 'string';
  if (kind === 'terminal') return typeof label === 'string';
  return id === kind && panelPageOf(kind) !== undefined;
}

const keyOf = (cwd: string) => `brenvik-panel-tabs:${cwd}`;
const START: PanelTabs = { tabs: [REVIEW_TAB], activeId: REVIEW_TAB.id, terms: 0 };

export function loadPanelTabs(cwd: string): PanelTabs {
  const stored: Record<string, unknown> = Object(readStoredJson(keyOf(cwd)));
  const tabs = Array.isArray(stored.tabs) ? stored.tabs.filter(isValidPanelTab) : [];
  const [first] = tabs;
  if (!first) return START;
  const { activeId, terms } = stored;
  const shells = tabs.filter(({ kind }) => kind === 'terminal').length;
  return {
    tabs,
    activeId: tabs.find(({ id }) => id === activeId)?.id ?? first.id,
    terms: typeof terms === 'number' && terms >= 0 ? terms : shells,
  };
}
export const savePanelTabs = (cwd: string, state: PanelTabs) =>
  writeStorage(keyOf(cwd), JSON.stringify(state));

export const openPanelTab = (state: PanelTabs, tab: PanelTab): PanelTabs => ({
  ...state,
  tabs: state.tabs.some(({ id }) => id === tab.id) ? state.tabs : [...state.tabs, tab],
  activeId: tab.id,
});

/** A delegated agent can get its task after its tab was opened. */
export const labelPanelAgent = (state: PanelTabs, id: string, label: string): PanelTabs => ({
  ...state,
  tabs: state.tabs.map((tab) => (tab.id === id && 'callId' in tab ? { ...tab, label } : tab)),
});

export function openPanelTerminal(state: PanelTabs, now = Date.now()): PanelTabs {
  const terms = state.terms + 1;
  const label = terms === 1 ? 'Terminal' : `Terminal ${terms}`;
  return openPanelTab({ ...state, terms }, { kind: 'terminal', id: `term:${now}:${terms}`, label });
}

/** The panel is never empty: without any other tab it holds the review. */
const withTabs = (state: PanelTabs, tabs: readonly PanelTab[], next?: PanelTab): PanelTabs => {
  const active = tabs.find(({ id }) => id === state.activeId) ?? next ?? tabs[0];
  return active
    ? { ...state, tabs, activeId: active.id }
    : { ...state, tabs: [REVIEW_TAB], activeId: REVIEW_TAB.id };
};

/** Whoever closes the tab in front goes on with the one that takes its place. */
export function closePanelTab(state: PanelTabs, id: string): PanelTabs {
  const place = state.tabs.findIndex((tab) => tab.id === id);
  if (place < 0) return state;
  const tabs = state.tabs.toSpliced(place, 1);
  return withTabs(state, tabs, tabs[place] ?? tabs.at(-1));
}

/** A file or a folder has another name now. The map tells which tabs have another id. */
export function renamePanelFiles(
  state: PanelTabs,
  oldPath: string,
  newPath: string,
): { state: PanelTabs; ids: ReadonlyMap<string, string> } {
  const ids = new Map<string, string>();
  const tabs = state.tabs.map((tab) => {
    if (!isPanelFile(tab) || !isWithinFolder(tab.path, oldPath)) return tab;
    const moved = fileTab(newPath + tab.path.slice(oldPath.length));
    ids.set(tab.id, moved.id);
    return moved;
  });
  return { state: { ...state, tabs, activeId: ids.get(state.activeId) ?? state.activeId }, ids };
}

export const deletePanelFiles = (state: PanelTabs, path: string): PanelTabs =>
  withTabs(
    state,
    state.tabs.filter((tab) => !isPanelFile(tab) || !isWithinFolder(tab.path, path)),
  );

export const closePanelBrowser = (state: PanelTabs): PanelTabs =>
  withTabs(
    state,
    state.tabs.filter(({ kind }) => kind !== 'browser'),
  );
