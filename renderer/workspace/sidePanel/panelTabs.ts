import { basename, isWithinFolder } from '../../app/format';
import { readStoredJson, writeStorage } from '../../app/storage';

/** One tab of a project's side panel. A tab whose id is open already only comes to the front. */
export type PanelTab =
  | { readonly kind: 'review' | 'search' | 'prs' | 'browser'; readonly id: string }
  | { readonly kind: 'terminal'; readonly id: string; readonly label: string }
  | {
      /** A file's path is as it was opened, a merge's is relative to the project. */
      readonly kind: 'file' | 'merge';
      readonly id: string;
      readonly path: string;
    }
  | {
      /** The run of a delegated agent; it does not outlive the page. */
      readonly kind: 'subagent';
      readonly id: string;
      readonly callId: string;
      readonly label: string;
    };

export interface PanelTabs {
  readonly tabs: readonly PanelTab[];
  readonly activeId: string;
  /** How many shells were ever opened here: the next one gets the next number. */
  readonly terms: number;
}

export const REVIEW_TAB: PanelTab = { kind: 'review', id: 'review' };
export const SEARCH_TAB: PanelTab = { kind: 'search', id: 'search' };
export const PULL_REQUESTS_TAB: PanelTab = { kind: 'prs', id: 'prs' };
export const BROWSER_TAB: PanelTab = { kind: 'browser', id: 'browser' };
export const fileTab = (path: string): PanelTab => ({ kind: 'file', id: `file:${path}`, path });
export const mergeTab = (path: string): PanelTab => ({ kind: 'merge', id: `merge:${path}`, path });
export const subagentTab = (callId: string, label: string): PanelTab => ({
  kind: 'subagent',
  id: `subagent:${callId}`,
  callId,
  label,
});

const FIXED_TITLES = {
  review: 'Review',
  search: 'Search',
  prs: 'Pull requests',
  browser: 'Browser',
} as const;

export function panelTabTitle(tab: PanelTab): string {
  if ('path' in tab) return basename(tab.path);
  return 'label' in tab ? tab.label : FIXED_TITLES[tab.kind];
}

export function isValidPanelTab(value: unknown): value is PanelTab {
  if (typeof value !== 'object' || value === null) return false;
  const { kind, id, path, label } = value as Record<string, unknown>;
  if (typeof id !== 'string' || typeof kind !== 'string') return false;
  if (Object.hasOwn(FIXED_TITLES, kind)) return id === kind;
  if (kind === 'file' || kind === 'merge') return typeof path === 'string';
  return kind === 'terminal' && typeof label === 'string';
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
    if (tab.kind !== 'file' || !isWithinFolder(tab.path, oldPath)) return tab;
    const moved = fileTab(newPath + tab.path.slice(oldPath.length));
    ids.set(tab.id, moved.id);
    return moved;
  });
  return { state: { ...state, tabs, activeId: ids.get(state.activeId) ?? state.activeId }, ids };
}

export const deletePanelFiles = (state: PanelTabs, path: string): PanelTabs =>
  withTabs(
    state,
    state.tabs.filter((tab) => tab.kind !== 'file' || !isWithinFolder(tab.path, path)),
  );

export const closePanelBrowser = (state: PanelTabs): PanelTabs =>
  withTabs(
    state,
    state.tabs.filter(({ kind }) => kind !== 'browser'),
  );
