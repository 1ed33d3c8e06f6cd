/*
 * Turns the floor into a list of rooms with the people in them. It first lists the areas, then
 * gives each agent an area id from their presence and a state from their phase or tag, and at last
 * sorts the people into the areas by that id.
 */
import {
  type HqCompany,
  isSpaceRoom,
  type OfficeState,
  type StaffAgent,
} from '@brenvik/shared-types';
import type { IconName } from '../../app/controls/Icon';
import { LOUNGE_ID, OFFICE_ID, projectAreaId } from '../office/plan/officePlan';
import type { Presence } from '../office/scene/officePeople';
import { AGENT_PHASE_LABELS } from '../store/labels';
import type { FloorTag } from './floorTags';

export interface FloorPerson extends Pick<FloorTag, 'state' | 'text'> {
  readonly agent: StaffAgent;
  readonly kind?: FloorTag['kind'];
}
/** An area of the floor with those who are in it. */
export interface FloorRoom {
  readonly id: string;
  readonly name: string;
  readonly icon: IconName;
  readonly people: readonly FloorPerson[];
}

interface Floor {
  readonly company: HqCompany;
  readonly roster: readonly StaffAgent[];
  readonly agents: OfficeState['agents'];
  readonly presence: ReadonlyMap<string, Presence>;
  readonly tags: readonly FloorTag[];
}

/** The floor in words: the same rooms with the same people as the picture. */
export function floorRooms({ company, roster, agents, presence, tags }: Floor): FloorRoom[] {
  const assistant = roster.find(({ position }) => position === 'assistant');
  // The office is listed only when somebody in the roster is the assistant; the lounge is there
  // even in a company without projects.
  const areas = [
    ...(assistant
      ? [{ id: OFFICE_ID, name: `${assistant.name}'s office`, icon: 'user' as const }]
      : []),
    { id: LOUNGE_ID, name: 'Lounge', icon: 'cup' as const },
    ...company.grants.map((grant) => ({
      ...{ id: projectAreaId(grant.projectId), name: grant.name },
      icon: isSpaceRoom(grant) ? ('building' as const) : ('folder' as const),
    })),
  ];
  const tagOf = new Map(tags.map((tag) => [tag.id, tag]));
  // The order of the spreads matters: the tag comes last, so its state and text replace the plain
  // phase label. Without a tag the spread adds nothing, and an agent without a view counts as
  // idle.
  const people = roster.map((agent) => ({
    areaId: areaOf(agent, presence.get(agent.id)),
    ...{ agent, text: '', state: AGENT_PHASE_LABELS[agents[agent.id]?.phase ?? 'idle'] },
    ...tagOf.get(agent.id),
  }));
  return areas.map((area) => ({
    ...area,
    people: people.filter(({ areaId }) => areaId === area.id),
  }));
}

/**
 * A project comes first. Without one, an assistant is in the office unless sent to the lounge, and
 * the others are in the lounge unless sent to the office.
 */
function areaOf({ position }: StaffAgent, { projectId, lounge, office }: Presence = {}): string {
  if (projectId) return projectAreaId(projectId);
  return office || (position === 'assistant' && !lounge) ? OFFICE_ID : LOUNGE_ID;
}
