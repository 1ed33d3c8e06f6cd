/*
 * Holds the skill catalogue and works out the skill ids of an agent that has no list of its own.
 * defaultSkills decides by position. A developer with a focus takes the list of a stack or track
 * from hq-roles, and one without a focus goes through skillsForAreas, which merges lists by area.
 */
import { type AgentRole, stackOf, trackOf } from './hq-roles';

export { SKILL_GUIDES } from './hq-skill-guides';

export interface SkillCatalogEntry {
  /**
   * Also the key of the skill's text in SKILL_GUIDES.
   */
  readonly id: string;
  readonly name: string;
  /** When the skill applies, in one sentence. */
  readonly when: string;
  /** The author and the licence, joined by " · ". For the product's own skills it is the product's name. */
  readonly by: string;
}

export const SKILL_CATALOG: readonly SkillCatalogEntry[] = [
  {
    id: 'frontend-design',
    name: 'Frontend design',
    when: 'Building or reshaping a user interface: visual direction, typography, layout, details.',
    by: 'Brenvik',
  },
  {
    id: 'web-interface-guidelines',
    name: 'Web interface guidelines',
    when: 'Building or checking web UI for accessibility, focus, forms, motion and layout.',
    by: 'Brenvik',
  },
  {
    id: 'react-best-practices',
    name: 'React best practices',
    when: 'Writing or reviewing React or Next.js code: rendering, data fetching, bundle size, performance.',
    by: 'Brenvik',
  },
  {
    id: 'react-native',
    name: 'React Native',
    when: 'Writing React Native or Expo code: lists, animations, navigation, native modules, performance.',
    by: 'Brenvik',
  },
  {
    id: 'postgres-best-practices',
    name: 'Postgres best practices',
    when: 'Before changing anything in a Postgres database: schema, migrations, indexes, RLS, queries.',
    by: 'Brenvik',
  },
  {
    id: 'security-audit',
    name: 'Security attack classes',
    when: 'Hunting vulnerabilities: pick the attack classes that fit the system, then read their guides.',
    by: 'Brenvik',
  },
  {
    id: 'ffmpeg',
    name: 'Video with ffmpeg',
    when: 'Inspecting, cutting, joining, reframing or exporting video and audio.',
    by: 'Brenvik',
  },
];

/** The skills of an agent without a list of its own. */
export function defaultSkills(agent: AgentRole): readonly string[] {
  switch (agent.position) {
    case 'developer':
      // The stack's list replaces the track's and is not added to it. If neither is found the
      // result is empty, without falling back to specialties.
      return agent.focus
        ? ((stackOf(agent) ?? trackOf(agent))?.skills ?? [])
        : skillsForAreas(agent.specialties ?? []);
    case 'qa':
      return ['web-interface-guidelines'];
    case 'security':
      return ['security-audit'];
    case 'specialist':
      return agent.template === 'video' || agent.template === 'reviewer' ? ['ffmpeg'] : [];
    default:
      return [];
  }
}

const INTERFACE_SKILLS = [
  'frontend-design',
  'web-interface-guidelines',
  'react-best-practices',
  'react-native',
];

/**
 * Areas that match no group add nothing, so an empty list gives an empty result.
 */
function skillsForAreas(areas: readonly string[]): readonly string[] {
  const worksOn = (...some: string[]) => some.some((area) => areas.includes(area));
  // The Set drops repeats and keeps first positions, so the order follows the groups below, not
  // the areas passed in. For ['mobile', 'frontend'] the first group adds four ids and the mobile
  // group adds nothing new; 'mobile' alone gives 'react-native', then 'frontend-design'.
  return [
    ...new Set([
      ...(worksOn('frontend', 'fullstack') ? INTERFACE_SKILLS : []),
      ...(worksOn('mobile') ? ['react-native', 'frontend-design'] : []),
      ...(worksOn('backend', 'fullstack', 'devops') ? ['postgres-best-practices'] : []),
    ]),
  ];
}
