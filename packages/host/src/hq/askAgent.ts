import {
  type AgentModelRef,
  type ConnectedModel,
  type HistoryMessage,
  IPC,
  isSpaceRoom,
  type ProjectGrant,
  type QuotaInfo,
  type StaffAgent,
} from '@brenvik/shared-types';
import type { AgentAdapter, AgentFailure, AgentOrder, AgentRights } from '../agents/agentOrder';
import { runAgent } from '../agents/runAgent';
import { findRepository } from '../git/repository';
import type { HostCore } from '../hostCore';
import { createSessionMemory } from '../memory/sessionMemory';
import { modelParameters } from '../providers/modelParameters';
import { providerAccess } from '../providers/providerAccess';
import { recently } from '../providers/recently';
import { ASK_USER, answerForm, questionOf, type readAnswer } from './briefs/answer';
import { instructionsFor } from './briefs/instructions';
import type { Budgets } from './budgets';
import type { CompanyLog } from './companyLog';
import { EMPTY_COMPANY } from './delivery';
import { chainFor } from './modelChain';
import { countUse, OWN_REQUEST } from './pool';
import { recordAs } from './records';
import { mustAnnounce, rightsFor } from './rights';
import type { Conversation, RunLogs } from './runLogs';
import { createRunTeller } from './runTeller';

/** One turn of a person of the company. */
export interface AgentTask {
  readonly agent: StaffAgent;
  /**
   * A run that is open goes on, in the same conversation with the model if that is still there. `askAgent` begins a run,
   * and its end is written together with the outcome of the step. A run that has ended with a question to the user is
   * begun again with the same id and `userReply`, and its conversation goes on.
   */
  readonly runId: string;
  /** Contains the key of the ticket, and no other word of it. */
  readonly reason: string;
  readonly projectId?: string;
  /** The ticket's key. */
  readonly ticket?: string;
  /** The task and its facts, from `briefs/`. The person's own instructions are added to it. */
  readonly brief: string;
  /** What was said since the run asked: the user's answer to its question. */
  readonly userReply?: string;
  readonly folder: string;
  /**
   * Brings the folder into the state in which the task begins. Called before each conversation that begins anew, also
   * when another model takes over, and not before one that goes on.
   */
  readonly prepare?: () => Promise<void>;
  /** The most that this step allows. The person's mode and tools and the project's scope limit it further. */
  readonly may: AgentRights;
  /** A short reply beside the person's work. It writes its log and its costs, but no events of a run. */
  readonly isAside?: true;
  /** The person learns nothing of the project but what the brief says: no map, no notes, no memory. */
  readonly isOutsider?: true;
  /** Why an answer cannot be used, for one more question. Undefined when it can. */
  readonly check?: (answer: AgentAnswer) => string | undefined;
  /** A summary or a short reply, for which a fast model is enough. */
  readonly isSmall?: true;
  /** The person whose work is looked at. A model of another provider finds other faults. */
  readonly author?: string;
  readonly signal: AbortSignal;
}

/** An action that a model has asked for. It is outside text: whoever carries it out checks it first. */
export interface AgentAction {
  readonly type: string;
  readonly [field: string]: unknown;
}
export interface AgentAnswer {
  /** For people. */
  readonly reply: string;
  readonly actions: readonly AgentAction[];
  /** Who has answered. */
  readonly model?: AgentModelRef;
}

/** The model cannot be had now. The step stays due, and begins again when it can. */
export class NotNow extends Error {
  constructor(
    message: string,
    readonly until: number,
  ) {
    super(message);
  }
}
/** Trying again would not help, or would cost again what is too much already. The user has to do something. */
export class NeedsUser extends Error {}

/** Asks the models of a person's chain, writes the run's events and its log, and counts the money. */
export type AskAgent = (task: AgentTask) => Promise<AgentAnswer>;

export interface AgentTools {
  readonly log: CompanyLog;
  readonly runLogs: RunLogs;
  readonly budgets: Budgets;
  readonly work?: AgentAdapter;
}

const MINUTE_MS = 60_000;
/** How long a model is left alone when nobody says when it is back. */
const AWAY_MS: Partial<Record<AgentFailure['errorKind'], number>> = {
  'rate-limit': 5 * MINUTE_MS,
  ...{ 'auth-expired': 5 * MINUTE_MS, 'auth-missing': 5 * MINUTE_MS },
  ...{ 'cli-missing': 5 * MINUTE_MS, 'cli-outdated': 30 * MINUTE_MS },
  ...{ 'model-not-found': 60 * MINUTE_MS, network: MINUTE_MS, timeout: MINUTE_MS },
};
/** These often pass at once. */
const WORTH_A_RETRY = new Set<AgentFailure['errorKind']>(['network', 'timeout', 'killed']);
/** An agent that repeats itself without end is stopped here. */
const MOST_CHARS = 2_000_000;
const GO_ON = 'You were interrupted. Go on where you stopped.';

/** What a turn with one model came to. */
type Turn =
  | { readonly answer: AgentAnswer }
  | { readonly failure: AgentFailure }
  /** It answered, but nothing that can be used. */
  | { readonly problem: string };

type Talk =
  | { readonly failure: AgentFailure }
  | (ReturnType<typeof readAnswer> & { readonly conversation: Conversation });

const labelOf = ({ provider, model }: AgentModelRef) => `${provider} · ${model}`;
const awayName = ({ provider, model }: AgentModelRef) => `away:${provider}/${model}` as const;
/** A step's conversation outlives its runs. */
const stepOf = (runId: string) => runId.replace(/\/[^/]*$/, '');

export function createAskAgent(
  core: HostCore,
  { log, runLogs, budgets, work = runAgent }: AgentTools,
): AskAgent {
  const { router, stateDir } = core;
  const memory = createSessionMemory(core);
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
    checkTask(task, grant);

    const known = await connected.get();
    const chain = chainFor({
      ...{ agent, pool: company.pool, connected: known, isSmall: task.isSmall },
      authorModel: author ? log.office().agents[author]?.model : undefined,
    });
    const isAllowed = ({ provider }: AgentModelRef) => canHideKeys(provider, grant);
    const models = chain.filter(isAllowed);
    if (models.length === 0) {
      // The user may connect one in the next minute.
      connected.forget();
      throw new NotNow(lackOfModel(agent, chain), Date.now() + MINUTE_MS);
    }

    const view = log.office().agents[agent.id];
    const isPaused = view?.runId === runId && view.phase === 'paused';
    const earlier =
      isPaused || task.userReply !== undefined ? runLogs.conversation(stepOf(runId)) : undefined;
    const problems: string[] = [];
    let current = view?.runId === runId && isPaused ? view.model : undefined;
    for (const model of models) {
      const away = log.record(awayName(model));
      if (away && away.until > Date.now()) {
        problems.push(away.reason);
        continue;
      }
      signal.throwIfAborted();
      begin(model);
      const turn = await converse(task, model, grant, earlier);
      signal.throwIfAborted();
      if ('answer' in turn) {
        log.write([], { ...recordAs(awayName(model), undefined) });
        return { ...turn.answer, model };
      }
      problems.push('problem' in turn ? turn.problem : markAway(model, turn.failure));
    }
    const times = models.map((model) => log.record(awayName(model))?.until ?? 0);
    const reason = problems.at(-1) ?? 'No model answered.';
    // One of them is there, but did not manage the task.
    if (times.some((until) => until <= Date.now())) throw new Error(reason);
    throw new NotNow(`No model is left for ${agent.name}: ${reason}`, Math.min(...times));

    function begin(model: AgentModelRef) {
      if (task.isAside) return;
      if (!current) {
        const { reason: why } = task;
        log.write([{ kind: 'run.started', ...of, projectId, reason: why, model }]);
      } else if (labelOf(current) !== labelOf(model)) {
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
    if (may.edit && !rightsFor(facts).edit && !mustAnnounce(facts)) {
      const reason =
        grant?.scope === 'read' ? `${grant.name} may only be read` : `${agent.name} may only read`;
      throw new NeedsUser(`${reason}, and this needs changes. You can allow them in the settings.`);
    }
    if (grant && budgets.isProjectSpent(grant.projectId)) {
      throw new NeedsUser(`${grant.name} has reached its daily spending limit.`);
    }
    checkRun(agent, runId);
  }
  function checkRun({ name, budget: { perRunUsd = 0 } }: StaffAgent, runId: string): void {
    if (perRunUsd > 0 && budgets.spentByRun(runId) >= perRunUsd)
      throw new NeedsUser(`${name} has spent the $${perRunUsd.toFixed(2)} that one run may cost.`);
  }

  /** The others can use it again when it is back. Answers the reason. */
  function markAway(model: AgentModelRef, { errorKind, error }: AgentFailure): string {
    const isLimit = errorKind === 'rate-limit';
    const reason = isLimit ? `${labelOf(model)} has reached its usage limit.` : error;
    const awayMs = AWAY_MS[errorKind];
    if (!awayMs) return reason;
    log.write([], recordAs(awayName(model), { until: Date.now() + awayMs, reason }));
    if (isLimit) void waitForReset(model, reason);
    return reason;
  }
  /** The provider may tell when its limit ends. */
  async function waitForReset(model: AgentModelRef, reason: string): Promise<void> {
    const asked = router.invoke(OWN_REQUEST, IPC.providers.quota, [model.provider]);
    const { windows = [] } = ((await asked.catch(() => undefined)) ?? {}) as Partial<QuotaInfo>;
    const full = windows.filter(({ utilization = 0 }) => utilization >= 1);
    const until = Math.max(...full.map(({ resetsAt = 0 }) => resetsAt));
    if (until > Date.now() && log.record(awayName(model)))
      log.write([], recordAs(awayName(model), { until, reason }));
  }

  /** The task, and one more question when the answer cannot be used. */
  async function converse(
    task: AgentTask,
    model: AgentModelRef,
    grant: ProjectGrant | undefined,
    earlier: Conversation | undefined,
  ): Promise<Turn> {
    const { runId, userReply, agent, may } = task;
    const facts = { agent, grant, step: may, userReply };
    const announces = mustAnnounce(facts);
    const isKnown = earlier?.providerId === model.provider && earlier.modelId === model.model;
    let conversation: Conversation = {
      ...{ providerId: model.provider, modelId: model.model, messages: [] },
      ...(isKnown && earlier),
    };
    const say = (content: string) => {
      const message: HistoryMessage = { role: 'user', content };
      conversation = { ...conversation, messages: [...conversation.messages, message] };
    };
    if (isKnown) say(userReply ?? GO_ON);
    else {
      await task.prepare?.();
      const answered = userReply && `You have asked the user, who answers:\n${userReply}`;
      const announced = announces && ANNOUNCE;
      say([task.brief, announced, answered].filter(Boolean).join('\n\n'));
    }

    for (let asked = 0; ; asked += 1) {
      let turn = await talk(task, model, grant, conversation);
      if ('failure' in turn && WORTH_A_RETRY.has(turn.failure.errorKind) && !task.signal.aborted) {
        const { error: reason } = turn.failure;
        const stalled = { agentId: agent.id, runId, reason, model, ticket: task.ticket };
        if (!task.isAside) log.write([{ kind: 'run.stalled', ...stalled }]);
        turn = await talk(task, model, grant, conversation);
      }
      if ('failure' in turn) return turn;
      ({ conversation } = turn);
      runLogs.keepConversation(stepOf(runId), conversation);
      const { answer, isBroken } = turn;
      if (announces && !questionOf(answer)) {
        // Whatever was said is what the user is asked about.
        const question = answer.reply || 'May I make this change?';
        return { answer: { ...answer, actions: [{ type: 'ask_user', question }] } };
      }
      const problem = isBroken ? 'Its record is not valid JSON.' : task.check?.(answer);
      if (!problem) return { answer };
      if (asked > 0) return { problem: `The answer could not be used: ${problem}` };
      say(`I cannot use your answer: ${problem} Send the whole record again, and nothing else.`);
    }
  }

  /** One message and what the model does upon it. */
  async function talk(
    task: AgentTask,
    { provider: providerId, model: modelId }: AgentModelRef,
    grant: ProjectGrant | undefined,
    conversation: Conversation,
  ): Promise<Talk> {
    const { agent, runId, folder, projectId, ticket, userReply } = task;
    const of = { agentId: agent.id, runId };
    checkRun(agent, runId);
    const company = log.record('company') ?? EMPTY_COMPANY;
    const limit = new AbortController();
    const signal = AbortSignal.any([task.signal, limit.signal]);
    const isInside = grant && !isSpaceRoom(grant) && !task.isOutsider;
    const path = isInside ? (grant.path ?? grant.projectId) : undefined;
    const request = conversation.messages.at(-1)?.content ?? '';
    const reads = (grant?.folders ?? []).map((one) => one.path);
    const [access, repository, known] = await Promise.all([
      providerAccess(stateDir, providerId, modelId),
      path ? findRepository(path) : undefined,
      path && memory({ sessionId: runId, projectPath: path, providerId, request }),
    ]);
    const teller = createRunTeller(
      (step) => {
        // After the stop, the run has its end in the log already.
        if (!signal.aborted && !task.isAside) log.write([{ kind: 'run.phase', ...of, ...step }]);
      },
      (line) => runLogs.add(agent.id, runId, line),
    );
    const order: AgentOrder = {
      ...{ providerId, modelId, folder, access, ...known },
      parameters: modelParameters(stateDir, providerId, modelId),
      messages: conversation.messages,
      resume: conversation.session,
      resumedUsd: conversation.costUsd,
      instructions: instructionsFor(agent, company, task.isOutsider ? undefined : grant),
      ...(reads.length > 0 && { reads }),
      may: {
        ...rightsFor({ agent, grant, step: task.may, userReply, isOutsider: task.isOutsider }),
        // The installed packages and the history lie in the project, and the folder is a copy of it.
        sees: [
          ...reads,
          ...(path ? [path] : []),
          ...(repository?.success ? [repository.repository.root] : []),
        ],
      },
      // Nobody is there to be asked. What the sandbox does not hold is refused.
      ask: async () => false,
      isUnattended: true,
      signal,
    };
    runLogs.add(agent.id, runId, { k: 'start', text: task.reason });
    runLogs.add(agent.id, runId, { k: 'prompt', text: request });

    let session = conversation.session;
    let text = '';
    let tokens = 0;
    let costUsd = 0;
    const run = work(order);
    const { perRunUsd = 0 } = agent.budget;
    const before = budgets.spentByRun(runId);
    let end: Awaited<ReturnType<typeof run.next>>;
    for (;;) {
      end = await run.next();
      if (end.done) break;
      const event = end.value;
      if (event.kind === 'session') session = event.id;
      else if (event.kind === 'text') text += event.text;
      else if (event.kind === 'usage') {
        tokens += event.inputTokens + event.outputTokens;
        costUsd += event.costUsd ?? 0;
        if (perRunUsd > 0 && before + costUsd >= perRunUsd) limit.abort();
      }
      teller.read(event);
      if (text.length > MOST_CHARS) limit.abort();
    }
    teller.end();
    const result = end.value;
    if (tokens > 0 || costUsd > 0) {
      const spent = { tokens, ...(costUsd > 0 && { costUsd }) };
      log.write(
        [
          { kind: 'run.usage', ...of, ...spent, projectId, ticket },
          ...budgets.noticeFor(costUsd, agent.id),
        ],
        countUse(log, [
          [providerId, { turns: 1, tokens, costUsd, crossReviews: isCross(task, providerId) }],
        ]),
      );
    }
    const isStopped = signal.aborted || !result.success;
    const words = result.success ? 'Done' : result.error || 'Stopped';
    runLogs.add(agent.id, runId, { k: 'end', text: words, ...(isStopped && { error: true }) });
    if (limit.signal.aborted) {
      checkRun(agent, runId);
      return { failure: { ...FLOOD } };
    }
    if (!result.success) return { failure: result };
    const said: HistoryMessage = { role: 'assistant', content: text };
    const messages = [...conversation.messages, said];
    const total = (conversation.costUsd ?? 0) + costUsd;
    return {
      ...teller.answer(),
      conversation: { ...conversation, messages, session, costUsd: total },
    };
  }

  const isCross = ({ author }: AgentTask, providerId: string): number => {
    const model = author && log.office().agents[author]?.model;
    return model && model.provider !== providerId ? 1 : 0;
  };
  return askAgent;
}

const FLOOD: AgentFailure = {
  ...{ success: false, errorKind: 'unknown', error: 'The agent went on without end.' },
};

const ANNOUNCE = `The user wants to be asked before each change, so you cannot change files yet. Read what you need, and then say exactly what you would change and why:

${answerForm(ASK_USER)}`;

/** The commands of these programs could read the user's keys. The user can allow that for a project. */
function canHideKeys(provider: string, grant?: ProjectGrant): boolean {
  const isOpen = provider === 'openai' && process.platform !== 'darwin';
  return !isOpen || grant?.allowPartialSandbox === true;
}

function lackOfModel({ name }: StaffAgent, chain: readonly AgentModelRef[]): string {
  if (chain.length === 0) return `${name} has no model: none of its models is connected.`;
  return `${name} is not taking work here: commands of Codex could read your keys. You can allow that in the settings of the project.`;
}
