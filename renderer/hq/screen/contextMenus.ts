/*
 * Opens the context menus for a project, for one agent and for several picked agents, and carries
 * out what was chosen. Each function waits for the id of the chosen entry and maps it to a call on
 * `hqActions`. Removing asks for confirmation first. A menu that is closed without a choice
 * matches no branch, so nothing changes.
 */
import type { HqCompany, ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { askToConfirm } from '../../app/dialogs/askToConfirm';
import { showContextMenu } from '../../app/menu/showContextMenu';
import { probeWebGL } from '../office/scene/webgl';
import { hqActions } from '../store/hqActions';

const LINE = { type: 'separator' } as const;
/**
 * A disabled entry that serves as a title inside the menu and cannot be chosen.
 */
const heading = (label: string) => ({ id: '', label, enabled: false });

/** Without a floor, the window of the project opens. */
export function showRoom(projectId: string): void {
  // The room id is the project id behind `project:`, while the second argument is the bare id.
  if (probeWebGL()) hqActions.focusRoom(`project:${projectId}`, projectId);
  else hqActions.selectProject(projectId);
}

export const askToRemoveProject = async ({ projectId, name }: ProjectGrant): Promise<void> => {
  const isSure = await askToConfirm({
    title: `Remove ${name} from the company?`,
    message: "Its room and board go; the project's files are not touched.",
    action: 'Remove',
  });
  if (isSure) hqActions.revokeGrant(projectId);
};

/** For a project or room of the company. */
export async function showProjectMenu(grant: ProjectGrant): Promise<void> {
  // With the scope `read` the entry for a new ticket is left out, as the company may not change
  // anything there.
  const { projectId, name, scope } = grant;
  const choice = await showContextMenu([
    { id: 'focus', label: probeWebGL() ? 'Show on the floor' : 'Open' },
    { id: 'board', label: 'Open board' },
    ...(scope === 'read' ? [] : [{ id: 'ticket', label: 'New ticket…' }]),
    LINE,
    { id: 'settings', label: 'Team & settings…' },
    LINE,
    { id: 'remove', label: `Remove ${name}…` },
  ]);
  if (choice === 'focus') showRoom(projectId);
  else if (choice === 'board') hqActions.showBoard(projectId);
  else if (choice === 'ticket') hqActions.openTicket(projectId);
  else if (choice === 'settings') hqActions.openGrant(projectId);
  else if (choice === 'remove') await askToRemoveProject(grant);
}

/**
 * The assistant has no entry for removal: `HqScreen` takes a roster without one for a company that
 * is not set up.
 */
export async function showAgentMenu({ id, name, position }: StaffAgent): Promise<void> {
  const choice = await showContextMenu([
    { id: 'open', label: 'Open' },
    { id: 'message', label: `Message ${name}` },
    LINE,
    { id: 'settings', label: 'Settings…' },
    { id: 'look', label: 'Change look…' },
    ...(position === 'assistant' ? [] : [LINE, { id: 'remove', label: `Remove ${name}…` }]),
  ]);
  // Opening, messaging and settings all select the agent; the third argument names the part of the
  // window to open at.
  if (choice === 'open') hqActions.selectAgent(id);
  else if (choice === 'message') hqActions.selectAgent(id, undefined, 'chat');
  else if (choice === 'settings') hqActions.selectAgent(id, undefined, 'profile');
  else if (choice === 'look') hqActions.openStudio(id);
  else if (choice === 'remove') {
    const isSure = await askToConfirm({
      title: `Remove ${name}?`,
      message: "They leave every project's team.",
      action: 'Remove',
    });
    if (isSure) await hqActions.removeAgent(id);
  }
}

interface PickedPeople {
  readonly agents: readonly StaffAgent[];
  readonly grants: readonly ProjectGrant[];
  readonly departments: HqCompany['departments'];
  /** The user has chosen something for them. */
  readonly onDone: () => void;
}

export async function showAgentsMenu(people: PickedPeople): Promise<void> {
  // The ids are taken before the menu opens, so the action applies to the people who were picked
  // then, even if the picks change while the menu is up.
  const { agents, grants, departments, onDone } = people;
  const ids = agents.map(({ id }) => id);
  // Ids of projects and departments get a prefix, which keeps them apart from each other and from
  // the fixed `staff` and `remove`. Departments are listed from two on, since with one there is
  // nowhere to move.
  const choice = await showContextMenu([
    heading('Move to project'),
    ...grants.map(({ projectId, name }) => ({ id: `project:${projectId}`, label: name })),
    { id: 'staff', label: 'Company staff (lounge)' },
    ...(departments.length > 1
      ? [
          LINE,
          heading('Move to department'),
          ...departments.map(({ id, name }) => ({ id: `department:${id}`, label: name })),
        ]
      : []),
    LINE,
    { id: 'remove', label: `Remove ${ids.length} people…` },
  ]);
  // Splits the prefix from the id. `project:a:b` gives the kind `project` and the target `a:b`,
  // because the rest is taken whole, colons and line breaks included. `staff`, `remove` and a
  // closed menu do not match and leave `kind` undefined, so the later branches compare `choice`
  // itself.
  const [, kind, target = ''] = /^(project|department):(.*)$/s.exec(choice ?? '') ?? [];
  if (kind === 'project') hqActions.bindAgents(ids, target);
  else if (kind === 'department') hqActions.setDepartment(ids, target);
  else if (choice === 'staff') hqActions.bindAgents(ids, null);
  else if (choice === 'remove') {
    const names = agents.map(({ name }) => name).join(', ');
    const isSure = await askToConfirm({
      title: `Remove ${ids.length} people?`,
      message: `${names} leave every project's team.`,
      action: `Remove ${ids.length}`,
    });
    // Whoever declines keeps the picks, because `onDone` is not reached. A closed menu ends the
    // same way in the last branch.
    if (!isSure) return;
    // The removal is not awaited, so `onDone` runs while it is still under way.
    void hqActions.removeAgents(ids);
  } else return;
  onDone();
}
