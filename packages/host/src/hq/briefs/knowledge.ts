import { defaultSkills, SKILL_GUIDES, type StaffAgent } from '@brenvik/shared-types';
import type { CompanyLog } from '../companyLog';
import { readProjectText } from '../projectText';
import { readAddedSkill } from '../skills/startSkills';
import { readTraits, usesSkill } from '../stacks';
import { quoted } from './facts';

/** Where projects write down how agents work in them. Codex reads the first one by itself. */
const RULES = ['AGENTS.md', 'CLAUDE.md'];
const MOST_BYTES = 40_000;

async function skillText(log: CompanyLog, id: string): Promise<string | undefined> {
  return Object.hasOwn(SKILL_GUIDES, id) ? SKILL_GUIDES[id] : readAddedSkill(log, id);
}

/** The skills of a person that fit the project. Without a project, all of them. */
export async function skillsOf(
  log: CompanyLog,
  agent: StaffAgent,
  projectPath?: string,
): Promise<readonly string[]> {
  const traits = projectPath && (await readTraits(projectPath));
  const ids = (agent.skills ?? defaultSkills(agent)).filter(
    (id) => !traits || usesSkill(traits, id),
  );
  const texts = await Promise.all(ids.map((id) => skillText(log, id)));
  return texts.flatMap((text) => text ?? []);
}

/** The project's own rules for agents, from the top of the folder that they work in. */
export async function projectRules(folder: string, providerId: string): Promise<readonly string[]> {
  const names = providerId === 'openai' ? RULES.slice(1) : RULES;
  const texts = await Promise.all(
    // A project without such a file, or with a book in its place.
    names.map((name) => readProjectText(folder, name, MOST_BYTES).catch(() => undefined)),
  );
  return texts.flatMap((text) => quoted('project-rules', text) || []);
}
