import { runCommand } from '../agents/ownLoop/runCommand';
import { newRun } from '../agents/program/runProcesses';
import type { AgentAction, AgentTask, AskAgent } from '../hq/askAgent';
import type { CompanyLog } from '../hq/companyLog';
import { openRuns } from '../hq/runs';

export type Role = 'planner' | 'developer' | 'reviewer' | 'tester' | 'lead' | 'other';

const ROLES: readonly (readonly [RegExp, Role])[] = [
  [/^Plan this ticket/, 'planner'],
  [/^Build this/, 'developer'],
  [/^Review this change/, 'reviewer'],
  [/^Test this change/, 'tester'],
  [/^All parts of this ticket/, 'lead'],
];
export const roleOf = ({ brief }: AgentTask): Role =>
  ROLES.find(([words]) => words.test(brief))?.[1] ?? 'other';

/** A shell script for a developer, actions for the others. Without any, everything is fine as it is. */
export type Script = (
  role: Role,
  task: AgentTask,
) => string | readonly AgentAction[] | undefined | Promise<readonly AgentAction[]>;

const USUAL: Readonly<Record<Role, readonly AgentAction[]>> = {
  planner: [],
  developer: [],
  reviewer: [{ type: 'verdict', verdict: 'approve', comments: ['Fine.'] }],
  tester: [{ type: 'verdict', verdict: 'pass', note: 'Tried it.' }],
  lead: [{ type: 'verdict', verdict: 'approve', comments: [] }],
  other: [],
};

/** People who do what a test says, with real files and the events of a real run. */
export const scriptedPeople =
  (log: CompanyLog, script: Script): AskAgent =>
  async (task) => {
    const { agent, runId, reason, projectId, ticket, folder, signal } = task;
    const of = { agentId: agent.id, runId };
    const isHeld = openRuns(log).some((run) => run.runId === runId);
    log.write([
      isHeld
        ? { kind: 'run.phase', ...of, phase: 'thinking' }
        : { kind: 'run.started', ...of, projectId, reason, model: agent.model },
    ]);
    await task.prepare?.();
    signal.throwIfAborted();
    const role = roleOf(task);
    // What happens beside the tickets is no part of these tests.
    const said = role === 'other' ? undefined : await script(role, task);
    if (typeof said === 'string') await runScript(said, folder, signal);
    signal.throwIfAborted();
    log.write([{ kind: 'run.usage', ...of, tokens: 1000, costUsd: 0.05, projectId, ticket }]);
    const actions = typeof said === 'object' ? said : USUAL[role];
    return { reply: `${agent.name} is done.`, actions, model: agent.model };
  };

/** Like the commands of an agent, these are found and ended when the service was killed. */
async function runScript(script: string, folder: string, signal: AbortSignal) {
  const running = runCommand(['sh', '-c', script], folder, newRun(), signal);
  for (;;) {
    const { done, value } = await running.next();
    if (!done) continue;
    signal.throwIfAborted();
    if (value.code !== 0) throw new Error(`The script failed: ${value.output}`);
    return;
  }
}
