export type HqWindowKind = 'agent' | 'project' | 'work' | 'channel' | 'inbox';

export interface ScreenPoint {
  readonly x: number;
  readonly y: number;
}

/** Asks a window to show one of its tabs. `n` differs for each request, so the same one can be made again. */
export interface TabRequest {
  readonly tab: string;
  readonly n: number;
}

/** An open floating window of the company's screen. */
export interface HqWindowEntry {
  readonly key: string;
  readonly kind: HqWindowKind;
  readonly agentId?: string;
  readonly projectId?: string;
  /** The ticket that the window brings into view. */
  readonly focusTicket: string | null;
  /** Where the user clicked to open it. */
  readonly at?: ScreenPoint;
  readonly tabRequest?: TabRequest;
  /** The highest one is in front. */
  readonly z: number;
}

interface HqWindows {
  readonly widgets: readonly HqWindowEntry[];
  /** The kind of the window in front. */
  readonly panel: HqWindowKind | null;
}

interface OpenWindowOptions {
  readonly agentId?: string;
  readonly projectId?: string;
  readonly focusTicket?: string;
  readonly at?: ScreenPoint;
  readonly tab?: string;
}

const MAX_WINDOWS = { single: 1, multi: 4 } as const;

/** The z value that the newest window has got. */
let newestZ = 0;
export const isNewestWindow = (entry: HqWindowEntry) => entry.z === newestZ;

export function windowKey(
  kind: HqWindowKind,
  { agentId, projectId }: Pick<OpenWindowOptions, 'agentId' | 'projectId'> = {},
): string {
  switch (kind) {
    case 'agent':
      return `agent:${agentId}`;
    case 'project':
      return `project:${projectId}`;
    case 'work':
      return `work:${projectId ?? 'all'}`;
    default:
      return kind;
  }
}

export const topWindow = (widgets: readonly HqWindowEntry[]): HqWindowEntry | undefined =>
  widgets.reduce<HqWindowEntry | undefined>(
    (top, entry) => (top && top.z > entry.z ? top : entry),
    undefined,
  );
const topWindowKind = (widgets: readonly HqWindowEntry[]): HqWindowKind | null =>
  topWindow(widgets)?.kind ?? null;

const withWidgets = (widgets: readonly HqWindowEntry[]): HqWindows => ({
  widgets,
  panel: topWindowKind(widgets),
});

/** The windows after one more was opened, or an open one was brought to the front. */
export function openWidget(
  { widgets, multiWindow }: Pick<HqWindows, 'widgets'> & { readonly multiWindow: boolean },
  kind: HqWindowKind,
  { agentId, projectId, focusTicket, at, tab }: OpenWindowOptions = {},
): HqWindows {
  const key = windowKey(kind, { agentId, projectId });
  newestZ += 1;
  const z = newestZ;
  const tabRequest = tab ? { tab, n: z } : undefined;
  const open = widgets.find((entry) => entry.key === key);
  if (open) {
    const raised = {
      ...open,
      z,
      focusTicket: focusTicket ?? open.focusTicket,
      tabRequest: tabRequest ?? open.tabRequest,
    };
    return withWidgets(widgets.map((entry) => (entry === open ? raised : entry)));
  }
  const entry: HqWindowEntry = {
    key,
    kind,
    agentId,
    projectId,
    focusTicket: focusTicket ?? null,
    at,
    tabRequest,
    z,
  };
  const most = multiWindow ? MAX_WINDOWS.multi : MAX_WINDOWS.single;
  const kept = [...widgets].sort((a, b) => b.z - a.z).slice(0, most - 1);
  return withWidgets([...widgets.filter((other) => kept.includes(other)), entry]);
}

export function raisedWidget(widgets: readonly HqWindowEntry[], key: string): HqWindows {
  newestZ += 1;
  const z = newestZ;
  return withWidgets(widgets.map((entry) => (entry.key === key ? { ...entry, z } : entry)));
}

export const closeWidgets = (
  widgets: readonly HqWindowEntry[],
  isClosed: (entry: HqWindowEntry) => boolean,
): HqWindows => withWidgets(widgets.filter((entry) => !isClosed(entry)));
