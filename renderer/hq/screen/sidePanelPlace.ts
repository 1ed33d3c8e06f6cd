import {
  type HqCompany,
  isSpaceRoom,
  type OfficeTicket,
  type OpenProjectTab,
} from '@brenvik/shared-types';
import { readStoredJson, readStoredNumber, writeStorage } from '../../app/storage';
import { FINISHED_STAGES, partsOf } from '../store/stages';

const PLACE_KEY = 'brenvik-hq-side-panel-place';
export const HQ_SIDE_PANEL_WIDTH_KEY = 'brenvik-hq-side-panel-width';
const DEFAULT_WIDTH = 480;
const MIN_WIDTH = 340;
/** What the rest of the screen keeps. */
const ROOM_BESIDE = 420;

/** The folder that the side panel of the company shows, also while the user looks at other tickets. */
export interface HqSidePanelPlace {
  readonly project: string;
  /** The working tree of one of its tickets. */
  readonly worktree?: string;
}

export function loadHqSidePanelPlace(): HqSidePanelPlace | null {
  const { project, worktree }: Record<string, unknown> = Object(readStoredJson(PLACE_KEY));
  if (typeof project !== 'string') return null;
  return { project, ...(typeof worktree === 'string' && { worktree }) };
}
export const saveHqSidePanelPlace = (place: HqSidePanelPlace | null) =>
  writeStorage(PLACE_KEY, place ? JSON.stringify(place) : undefined);

export const clampHqSidePanelWidth = (width: number, windowWidth = window.innerWidth) =>
  Math.round(Math.max(MIN_WIDTH, Math.min(width, windowWidth - ROOM_BESIDE)));
export const loadHqSidePanelWidth = () =>
  clampHqSidePanelWidth(readStoredNumber(HQ_SIDE_PANEL_WIDTH_KEY, DEFAULT_WIDTH));

/** A folder that the side panel can show. */
interface PanelProject {
  readonly path: string;
  readonly name: string;
  /** Only of those that the company works in. */
  readonly projectId?: string;
}
type Tickets = readonly OfficeTicket[];

/** The projects of the company, then the other open ones. Rooms without code have no changes to look at. */
export function panelProjects(
  { grants }: Pick<HqCompany, 'grants'>,
  open: readonly OpenProjectTab[],
): readonly PanelProject[] {
  const projects = new Map<string, PanelProject>();
  for (const grant of grants) {
    const { path, name, projectId } = grant;
    if (path && !isSpaceRoom(grant) && !projects.has(path))
      projects.set(path, { path, name, projectId });
  }
  for (const { path, name } of open) if (!projects.has(path)) projects.set(path, { path, name });
  return [...projects.values()];
}

/** A ticket that is being built in a folder of its own. */
type BuiltTicket = OfficeTicket & { readonly detail: { readonly worktree: string } };
const isBeingBuilt = (ticket: OfficeTicket): ticket is BuiltTicket =>
  Boolean(ticket.detail.worktree) && !FINISHED_STAGES.has(ticket.stage);

/** The newest first. */
export const workingTrees = (
  project: PanelProject | undefined,
  tickets: Tickets,
): readonly BuiltTicket[] =>
  tickets
    .filter(isBeingBuilt)
    .filter(({ ref }) => ref.projectId === project?.projectId)
    .sort((one, other) => other.updatedAt - one.updatedAt);

/** What the user looks at on the floor or the board. Nothing when it is in none of the projects. */
export function placeInFocus(
  projects: readonly PanelProject[],
  tickets: Tickets,
  { ticketId, projectId }: { readonly ticketId: string | null; readonly projectId: string | null },
): HqSidePanelPlace | undefined {
  const ticket = ticketId ? tickets.find(({ ref }) => ref.id === ticketId) : undefined;
  const wanted = ticket?.ref.projectId ?? projectId;
  const project = wanted ? projects.find((other) => other.projectId === wanted) : undefined;
  if (!project) return undefined;
  // A split ticket has no folder of its own: its parts are built, each in one.
  const built = ticket && [ticket, ...partsOf(tickets, ticket.ref.id)].find(isBeingBuilt);
  return { project: project.path, ...(built && { worktree: built.detail.worktree }) };
}

/** What is shown for a place. Its project or its working tree may be gone by now. */
export function shownPlace(
  projects: readonly PanelProject[],
  tickets: Tickets,
  place: HqSidePanelPlace | undefined,
) {
  const project = projects.find(({ path }) => path === place?.project) ?? projects[0];
  const trees = workingTrees(project, tickets);
  const tree =
    place?.worktree && place.project === project?.path
      ? trees.find(({ detail }) => detail.worktree === place.worktree)
      : undefined;
  return { project, trees, tree, folder: tree?.detail.worktree ?? project?.path };
}
