import { isSpaceRoom, type ProjectGrant, type StaffAgent } from '@brenvik/shared-types';
import type { AgentRights } from '../agents/agentOrder';
import { findRepository } from '../git/repository';

interface RightsFacts {
  readonly agent: Pick<StaffAgent, 'mode' | 'tools' | 'position'>;
  /** Missing for work that concerns no project. */
  readonly grant?: Pick<ProjectGrant, 'scope' | 'kind' | 'web' | 'installs'>;
  /** The most that the step allows. */
  readonly step: AgentRights;
  /** What the user said to the change that was announced. */
  readonly userReply?: string;
  readonly isOutsider?: true;
}

/** The assistant answers and plans. It changes no files, whatever its mode. */
const NO_HANDS = 'assistant';
const REFUSAL = /^\W*(no|nope|not|don['’]?t|do not|never|stop|wait|leave)\b/i;

/** Someone in the mode "ask" announces a change, and makes it when the user has agreed. */
export const mustAnnounce = ({ agent, step, userReply }: RightsFacts) =>
  agent.mode === 'ask' && step.edit && (!userReply?.trim() || REFUSAL.test(userReply));

/** Whether a person ever changes files, wherever it works. */
export const changesFiles = ({ position, mode, tools }: RightsFacts['agent']) =>
  position !== NO_HANDS && mode !== 'plan' && (tools.includes('Edit') || tools.includes('Write'));

/** The tightest of the project's scope, the person's mode and tools, and the step. */
export function rightsFor(facts: RightsFacts): AgentRights {
  const { agent, grant, step } = facts;
  const has = (...names: readonly string[]) => names.some((name) => agent.tools.includes(name));
  const edit =
    step.edit && changesFiles(agent) && (grant?.scope ?? 'read') !== 'read' && !mustAnnounce(facts);
  const mayRun = grant?.scope === 'run' && agent.position !== NO_HANDS && has('Bash');
  // Who knows the code could tell it to any web page.
  const hasWeb = !grant || facts.isOutsider || (isSpaceRoom(grant) && grant.web !== false);
  return {
    edit,
    run: mayRun ? step.run : 'never',
    // Package registries are all that commands may reach.
    network: false,
    ...(mayRun && grant?.installs && step.run !== 'never' && { registries: true as const }),
    ...(step.isScratch && { isScratch: true as const }),
    ...(hasWeb && has('WebSearch', 'WebFetch') && { web: true as const }),
  };
}

/** A working copy of a project has no packages and no history of its own, so commands also see where these lie. */
export async function projectFolders({
  path,
  projectId,
}: Pick<ProjectGrant, 'path' | 'projectId'>): Promise<readonly string[]> {
  const project = path ?? projectId;
  const found = await findRepository(project);
  return found.success ? [project, found.repository.root] : [project];
}
