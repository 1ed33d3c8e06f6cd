/*
 * Picks the models that may do a task and tries them in order until one gives a usable answer. The
 * task's rights and budgets are checked first, then each model is passed to `converse`, unless a
 * record in the company log says that it is away. Failures write such records, which other tasks
 * read as well, and a later success removes them. When no model is left, the type of the error
 * tells the caller whether to wait, to ask the user or to give up.
 */
import {
  type AgentModelRef,
  type ConnectedModel,
  IPC,
  type ProjectGrant,
  type QuotaInfo,
  type StaffAgent,
} from '@brenvik/shared-types';
import type { AgentFailure } from '../agents/agentOrder';
import type { HostCore } from '../hostCore';
import { OWN_REQUEST } from '../ownRequest';
import { recently } from '../providers/recently';
import { type AgentAnswer, type AgentTask, type AskAgent, NeedsUser, NotNow } from './askAgent';
import { type ConversationTools, checkCost, createConverse, stepOf } from './converse';
import { EMPTY_COMPANY } from './delivery';
import { chainFor } from './modelChain';
import { countUse } from './pool';
import { recordAs } from './records';
import { mustAnnounce, rightsFor } from './rights';

const MINUTE_MS = 60_000;
/** How long a model is left alone when nobody says when it is back. */
const AWAY_MS: Partial<Record<AgentFailure['errorKind'], number>> = {
  'rate-limit': 5 * MINUTE_MS,
  ...{ 'auth-expired': 5 * MINUTE_MS, 'auth-missing': 5 * MINUTE_MS },
  ...{ 'cli-missing': 5 * MINUTE_MS, 'cli-outdated': 30 * MINUTE_MS },
  ...{ 'model-not-found': 60 * MINUTE_MS, network: MINUTE_MS, timeout: MINUTE_MS },
};
const labelOf = ({ provider, model }: AgentModelRef) => `${provider} · ${model}`;
/**
 * The name holds provider and model, so a limit on one model does not hold back another of the
 * same provider.
 */
const awayName = ({ provider, model }: AgentModelRef) => `away:${provider}/${model}` as const;

/** Goes through the models that can do a task, until one of them has done it. */
export function createAskAgent(core: HostCore, tools: ConversationTools): AskAgent {
  const { router } = core;
  const { log, runLogs, budgets } = tools;
  const converse = createConverse(core, tools);
  const connected = recently(
    20_000,
    async () =>
      (await router.invoke(
        OWN_REQUEST,
        IPC.providers.listConnectedModels,
        [],
      )) as readonly ConnectedModel[],
  );

  async function askAgent(task: AgentTask): Promise<AgentAnswer> {
    const { agent, runId, projectId, signal, author } = task;
    const company = log.record('company') ?? EMPTY_COMPANY;
    const grant = company.grants.find((one) => one.projectId === projectId);
    const of = { agentId: agent.id, runId };
    // This throws before a model is chosen, so a refused task leaves no started run in the log.
    checkTask(task, grant);

    const known = await connected.get();
    const chain = chainFor({
      ...{ agent, pool: company.pool, connected: known, isSmall: task.isSmall },
      authorModel: author ? log.office().agents[author]?.model : undefined,
    });
    const isAllowed = ({ provider }: AgentModelRef) => canHideKeys(provider, grant);
    // Filtered apart from the chain, so that `lackOfModel` can tell models that are not connected
    // from models that are not allowed.
    const models = chain.filter(isAllowed);
    if (models.length === 0) {
      // The user may connect one in the next minute.
      connected.forget();
      throw new NotNow(lackOfModel(agent, chain), Date.now() + MINUTE_MS);
    }

    const view = log.office().agents[agent.id];
    // The run id must match too, since the agent's view may show another run by now.
    const isPaused = view?.runId === runId && view.phase === 'paused';
    // Conversations are kept by step: run `T-1:2/a` belongs to step `T-1:2`, so another run of
    // that step finds the same one. An empty reply still counts as a reply.
    const earlier =
      isPaused || task.userReply !== undefined ? runLogs.conversation(stepOf(runId)) : undefined;
    const problems: string[] = [];
    // A paused run begins with the model it had. Going on with that model is then logged as a
    // phase, not as a second start.
    let current = view?.runId === runId && isPaused ? view.model : undefined;
    for (const model of models) {
      const away = log.record(awayName(model));
      // A record whose time has passed no longer holds the model back. It stays until the model
      // succeeds or a new failure replaces it.
      if (away && away.until > Date.now()) {
        problems.push(away.reason);
        continue;
      }
      signal.throwIfAborted();
      begin(model);
      const turn = await converse(task, model, grant, earlier);
      // A stop comes before whatever the model returned. Otherwise the failure that it caused
      // could mark a working model as away.
      signal.throwIfAborted();
      if ('answer' in turn) {
        if (away) log.write([], recordAs(awayName(model), undefined));
        return { ...turn.answer, model };
      }
      // An unusable answer only moves the task on to the next model. It does not mark the model as
      // away for other tasks.
      problems.push('problem' in turn ? turn.problem : markAway(model, turn.failure));
    }
    // Read again, because the loop may have written new records. A model without one counts as 0,
    // which means that it is there now.
    const times = models.map((model) => log.record(awayName(model))?.until ?? 0);
    const reason = problems.at(-1) ?? 'No model answered.';
    // One of them is there, but did not manage the task.
    if (times.some((until) => until <= Date.now())) throw new Error(reason);
    // The work can go on as soon as the first model is back: with waits of 5 and 30 minutes, after
    // 5.
    throw new NotNow(`No model is left for ${agent.name}: ${reason}`, Math.min(...times));

    function begin(model: AgentModelRef) {
      if (task.isAside) return;
      if (!current) {
        const { reason: why } = task;
        log.write([{ kind: 'run.started', ...of, projectId, reason: why, model }]);
      } else if (labelOf(current) !== labelOf(model)) {
        // The last problem is the reason why the model before this one was left.
        const why = problems.at(-1) ?? 'unavailable';
        log.write(
          [{ kind: 'run.fallback', ...of, from: current, to: model, reason: why }],
          countUse(log, [
            [current.provider, { fallbacksFrom: 1 }],
            [model.provider, { fallbacksTo: 1 }],
          ]),
        );
      } else {
        log.write([{ kind: 'run.phase', ...of, phase: 'thinking' }]);
      }
      current = model;
    }
  }

  /** What no model could help with. */
  function checkTask({ agent, may, userReply, runId }: AgentTask, grant?: ProjectGrant): void {
    const facts = { agent, grant, step: may, userReply };
    // An agent that must announce its changes passes without the right to edit, since its turn
    // ends in a question to the user.
    if (may.edit && !rightsFor(facts).edit && !mustAnnounce(facts)) {
      const [reason, place] =
        grant?.scope === 'read'
          ? [`${grant.name} may only be read`, "the project's rules"]
          : [`${agent.name} may only read`, 'the profile'];
      throw new NeedsUser(`${reason}, and this needs changes. You can allow them in ${place}.`);
    }
    if (grant && budgets.isProjectSpent(grant.projectId)) {
      throw new NeedsUser(`${grant.name} has reached its daily spending limit.`);
    }
    checkCost(budgets, agent, runId);
  }

  /** The others can use it again when it is back. Answers the reason. */
  function markAway(model: AgentModelRef, { errorKind, error }: AgentFailure): string {
    const isLimit = errorKind === 'rate-limit';
    const reason = isLimit ? `${labelOf(model)} has reached its usage limit.` : error;
    const awayMs = AWAY_MS[errorKind];
    // Kinds without a time, such as 'unknown', leave no record, so the next task may try the model
    // at once.
    if (!awayMs) return reason;
    log.write([], recordAs(awayName(model), { until: Date.now() + awayMs, reason }));
    // Not awaited, so the next model can start right away. The default time holds until the
    // provider's own time replaces it.
    if (isLimit)
      waitForReset(model, reason).catch(() => {
        // The provider does not tell, or the service has stopped.
      });
    return reason;
  }
  /** The provider may tell when its limit ends. */
  async function waitForReset(model: AgentModelRef, reason: string): Promise<void> {
    const asked = router.invoke(OWN_REQUEST, IPC.providers.quota, [model.provider]);
    const { windows = [] } = (await asked) as QuotaInfo;
    const full = windows.filter(({ utilization = 0 }) => utilization >= 1);
    // All full windows must have reset, so the latest one counts: resets at 14:00 and 18:00 give
    // 18:00. With no full window this is minus infinity, and nothing is written.
    const until = Math.max(...full.map(({ resetsAt = 0 }) => resetsAt));
    // The record may have been removed while the provider was asked. It is not brought back then.
    if (until > Date.now() && log.record(awayName(model)))
      log.write([], recordAs(awayName(model), { until, reason }));
  }

  return askAgent;
}

/** The commands of these programs could read the user's keys. The user can allow that for a project. */
function canHideKeys(provider: string, grant?: ProjectGrant): boolean {
  const isOpen = provider === 'openai' && process.platform !== 'darwin';
  // A task without a grant has nobody's permission, so it counts as not allowed.
  return !isOpen || grant?.allowPartialSandbox === true;
}

function lackOfModel({ name }: StaffAgent, chain: readonly AgentModelRef[]): string {
  if (chain.length === 0) return `${name} has no model: none of its models is connected.`;
  // The chain had models here, but `canHideKeys` turned down each of them.
  return `${name} is not taking work here: commands of Codex could read your keys. You can allow that in the settings of the project.`;
}
