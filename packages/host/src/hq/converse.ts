/*
 * Carries one task through a conversation with one model and returns an answer, a failure or a
 * problem for the caller to act on. Control goes from the opening prompt to `exchange`, which
 * judges answers and may ask again, and from there to `take`, which sends the messages and reads
 * the agent's events. They share the variable `conversation`: `say` adds the user's side to it,
 * and a successful `take` returns it with the assistant's side added. So a `say` has to come
 * before each `take`, except for a retry, which sends the same messages again.
 */
import {
  type AgentModelRef,
  type HistoryMessage,
  isSpaceRoom,
  type ProjectGrant,
  type RunLogLine,
  type StaffAgent,
} from '@brenvik/shared-types';
import type { AgentAdapter, AgentFailure, AgentOrder } from '../agents/agentOrder';
import { failed } from '../agents/failures';
import { runAgent } from '../agents/runAgent';
import type { HostCore } from '../hostCore';
import { createSessionMemory } from '../memory/sessionMemory';
import { LOCAL_ID } from '../providers/localServers';
import { modelParameters } from '../providers/modelParameters';
import { providerAccess } from '../providers/providerAccess';
import { type AgentAnswer, type AgentTask, NeedsUser } from './askAgent';
import { ASK_USER, answerForm, questionOf, type readAnswer } from './briefs/answer';
import { instructionsFor } from './briefs/instructions';
import { projectRules, skillsOf } from './briefs/knowledge';
import type { Budgets } from './budgets';
import type { CompanyLog } from './companyLog';
import { EMPTY_COMPANY } from './delivery';
import { countUse } from './pool';
import { mustAnnounce, projectFolders, rightsFor } from './rights';
import type { Conversation, RunLogs } from './runLogs';
import { createRunTeller } from './runTeller';
import type { AppTester } from './tester/appTester';

export interface ConversationTools {
  readonly log: CompanyLog;
  readonly runLogs: RunLogs;
  readonly budgets: Budgets;
  readonly tester: AppTester;
  readonly work?: AgentAdapter;
}

/** What a task came to with one model. */
type Outcome =
  | { readonly answer: AgentAnswer }
  | { readonly failure: AgentFailure }
  /** It answered, but nothing that can be used. */
  | { readonly problem: string };
/**
 * A failed turn carries no conversation, so the messages stay as they were and can be sent again.
 */
type Turn =
  | { readonly failure: AgentFailure }
  | (ReturnType<typeof readAnswer> & { readonly conversation: Conversation });

/** These often pass at once. */
const WORTH_A_RETRY = new Set<AgentFailure['errorKind']>(['network', 'timeout', 'killed']);
/** An agent that repeats itself without end is stopped here. */
const MOST_CHARS = 2_000_000;
const GO_ON = 'You were interrupted. Go on where you stopped.';
const ANNOUNCE = `The user wants to be asked before each change, so you cannot change files yet. Read what you need, and then say exactly what you would change and why:

${answerForm(ASK_USER)}`;

/** A step's conversation outlives its runs. */
export const stepOf = (runId: string) => runId.replace(/\/[^/]*$/, '');

/**
 * A limit of 0, or none, means no limit, and reaching the limit exactly is enough to stop. It
 * throws, so it passes through `converse` and ends the task, where a returned failure would only
 * move on to the next model.
 */
export function checkCost(budgets: Budgets, { name, budget }: StaffAgent, runId: string): void {
  const { perRunUsd = 0 } = budget;
  if (perRunUsd > 0 && budgets.spentByRun(runId) >= perRunUsd)
    throw new NeedsUser(`${name} has spent the $${perRunUsd.toFixed(2)} that one run may cost.`);
}

/** Talks with one model about a task, until there is an answer that can be used. */
export function createConverse(
  core: HostCore,
  { log, runLogs, budgets, tester, work = runAgent }: ConversationTools,
) {
  const { stateDir } = core;
  const memory = createSessionMemory(core);

  return async function converse(
    task: AgentTask,
    model: AgentModelRef,
    grant: ProjectGrant | undefined,
    earlier: Conversation | undefined,
  ): Promise<Outcome> {
    const { agent, runId, userReply, may, signal, isOutsider, ticket } = task;
    const facts = { agent, grant, step: may, userReply, isOutsider };
    const rights = rightsFor(facts);
    // Outsiders and space rooms get no project path, and so no project rules, no memory of the
    // project and no app to test.
    const isInside = grant && !isSpaceRoom(grant) && !isOutsider;
    const projectPath = isInside ? (grant.path ?? grant.projectId) : undefined;
    const reads = (grant?.folders ?? []).map(({ path }) => path);
    const sees = [...reads, ...(isInside ? await projectFolders(grant) : [])];

    // Both provider and model must match. Another model starts with no messages, the whole brief
    // and a newly prepared folder.
    const isKnown = earlier?.providerId === model.provider && earlier.modelId === model.model;
    let conversation: Conversation = {
      ...{ providerId: model.provider, modelId: model.model, messages: [] },
      ...(isKnown && earlier),
    };
    const tell = (line: Omit<RunLogLine, 'ts'>) => runLogs.add(agent.id, runId, line);
    function say(content: string, pictures?: HistoryMessage['attachments']) {
      // Most models on this computer see no pictures.
      const attachments = model.provider === LOCAL_ID ? undefined : pictures;
      // The conversation is replaced and not changed in place, so one that was handed to `runLogs`
      // or to an order keeps the messages it had.
      const message = { role: 'user', content, ...(attachments && { attachments }) } as const;
      conversation = { ...conversation, messages: [...conversation.messages, message] };
    }

    // This comes before the project rules are read from the folder. A conversation that goes on
    // skips it, so the files of the paused run stay.
    if (!isKnown) await task.prepare?.();
    const knowledge = isOutsider
      ? []
      : [
          ...(projectPath ? await projectRules(task.folder, model.provider) : []),
          // They are about building and judging, which a short reply is not.
          ...(task.isSmall || task.isAside ? [] : await skillsOf(log, agent, projectPath)),
        ];
    const app =
      task.usesApp && projectPath
        ? tester({
            ...{ agentId: agent.id, runId, ticket: ticket ?? '', projectPath, sees, signal },
            folder: task.folder,
            ...(rights.run === 'never' && { refusal: 'Commands may not run in this project.' }),
          })
        : undefined;
    // Stays undefined when all goes well, which `finally` logs as done.
    let end: RunLogLine['text'] | undefined;
    let tried: AgentAnswer['tried'];
    tell({ k: 'start', text: task.reason });
    try {
      // Inside the `try`, so a failed start still ends the app and writes the end of the run.
      const opened = await app?.start();
      if (isKnown) {
        say(
          [userReply ?? GO_ON, opened?.content].filter(Boolean).join('\n\n'),
          opened?.attachments,
        );
        tell(userReply ? { k: 'you', text: userReply } : { k: 'prompt', text: GO_ON });
      } else {
        const answered = userReply && `You have asked the user, who answers:\n${userReply}`;
        const announced = mustAnnounce(facts) && ANNOUNCE;
        // Parts that do not apply are undefined or false, and are dropped before joining, so they
        // leave no blank paragraphs.
        const text = [task.brief, opened?.content, announced, answered]
          .filter(Boolean)
          .join('\n\n');
        say(text, opened?.attachments);
        tell({ k: 'prompt', text });
      }
      const outcome = await exchange();
      // An empty error text needs the fallback word, or `finally` would take the run for a good
      // one.
      if ('failure' in outcome) end = outcome.failure.error || 'Stopped';
      else if ('problem' in outcome) end = outcome.problem;
      else if (app) {
        tried = await app.end();
        return { answer: { ...outcome.answer, tried } };
      }
      return outcome;
    } catch (error) {
      end = 'Stopped';
      throw error;
    } finally {
      if (!tried) await app?.end();
      tell(end ? { k: 'end', text: end, error: true } : { k: 'end', text: 'Done' });
    }

    /** One more question when the answer cannot be used. */
    async function exchange(): Promise<Outcome> {
      // Only a return leaves this loop. It comes round when the app test has more to say or when
      // an answer cannot be used, and only the second case uses up the one repeat.
      for (let isAskedAgain = false; ; ) {
        let turn = await take();
        // One more try with the same messages, and its result counts whatever it is. After a stop
        // nothing is tried again.
        if ('failure' in turn && WORTH_A_RETRY.has(turn.failure.errorKind) && !signal.aborted) {
          const { error: reason } = turn.failure;
          const stalled = { agentId: agent.id, runId, reason, model, ticket };
          if (!task.isAside) log.write([{ kind: 'run.stalled', ...stalled }]);
          turn = await take();
        }
        if ('failure' in turn) return turn;
        // From here on the conversation holds the model's reply. It is kept before the answer is
        // judged, so a later run of the step can build on it.
        ({ conversation } = turn);
        runLogs.keepConversation(stepOf(runId), conversation);
        const { answer, isBroken } = turn;
        const next = await app?.goOn(answer);
        if (next) {
          say(next.content, next.attachments);
          tell({ k: 'out', text: next.content });
          continue;
        }
        // This comes before the check for a broken record, so even an unreadable answer becomes a
        // question. The question replaces all actions of the answer, and none of them takes effect
        // before the user has replied.
        if (mustAnnounce(facts) && !questionOf(answer)) {
          // Whatever was said is what the user is asked about.
          const question = answer.reply || 'May I make this change?';
          return { answer: { ...answer, actions: [{ type: 'ask_user', question }] } };
        }
        // A broken record is not given to the task's own check.
        const problem = isBroken ? 'Its record is not valid JSON.' : task.check?.(answer);
        if (!problem) return { answer };
        if (isAskedAgain) return { problem: `The answer could not be used: ${problem}` };
        isAskedAgain = true;
        say(`I cannot use your answer: ${problem} Send the whole record again, and nothing else.`);
      }
    }

    /** The newest message, and what the model does upon it. */
    async function take(): Promise<Turn> {
      // Checked before each request, because earlier turns of the same run, and a first try that
      // failed, have cost something too.
      checkCost(budgets, agent, runId);
      const of = { agentId: agent.id, runId };
      const { provider: providerId, model: modelId } = model;
      // A stop from outside and a limit reached in here both end the agent. Keeping them apart
      // lets the code below tell which one it was.
      const limit = new AbortController();
      const signals = AbortSignal.any([signal, limit.signal]);
      const request = conversation.messages.at(-1)?.content ?? '';
      const [access, known] = await Promise.all([
        providerAccess(stateDir, providerId, modelId),
        projectPath && memory({ sessionId: stepOf(runId), projectPath, providerId, request }),
      ]);
      // Read anew for each turn, so a change to the company reaches the next request of a running
      // conversation.
      const company = log.record('company') ?? EMPTY_COMPANY;
      const { perRunUsd = 0 } = agent.budget;
      // What is left for this turn: with a limit of $0.50 and $0.20 spent, it is $0.30. Undefined
      // means that nothing is capped.
      const mostUsd = perRunUsd > 0 ? perRunUsd - budgets.spentByRun(runId) : undefined;
      const order: AgentOrder = {
        ...{ providerId, modelId, folder: task.folder, access, ...known },
        parameters: modelParameters(stateDir, providerId, modelId),
        messages: conversation.messages,
        resume: conversation.session,
        resumedUsd: conversation.costUsd,
        mostUsd,
        instructions: instructionsFor(agent, company, isOutsider ? undefined : grant, knowledge),
        ...(reads.length > 0 && { reads }),
        may: { ...rights, sees },
        // Nobody is there to be asked. What the sandbox does not hold is refused.
        ask: async () => false,
        isUnattended: true,
        signal: signals,
      };
      const teller = createRunTeller((step) => {
        // After a stop, the run has its end in the log already.
        if (!signals.aborted && !task.isAside) log.write([{ kind: 'run.phase', ...of, ...step }]);
      }, tell);

      let { session } = conversation;
      let text = '';
      let tokens = 0;
      let costUsd = 0;
      // The generator's return value tells whether the run succeeded. A `for await` loop would
      // throw it away, so `next` is called by hand.
      const run = work(order);
      let next = await run.next();
      for (; !next.done; next = await run.next()) {
        const event = next.value;
        if (event.kind === 'session') {
          session = event.id;
          // A pause may come at any time, and the provider knows how far the work is.
          runLogs.keepConversation(stepOf(runId), { ...conversation, session });
        } else if (event.kind === 'text') text += event.text;
        else if (event.kind === 'usage') {
          // Each usage event is added as an amount of its own, not read as a running total. A
          // missing cost counts as zero.
          tokens += event.inputTokens + event.outputTokens;
          costUsd += event.costUsd ?? 0;
        }
        teller.read(event);
        // Aborting does not leave the loop. Events are read until the agent returns, so usage that
        // comes after the abort is still counted.
        const isTooDear = mostUsd !== undefined && costUsd >= mostUsd;
        if (isTooDear || text.length > MOST_CHARS) limit.abort();
      }
      teller.end();
      // Failed turns are counted too. It must come before the `checkCost` below, which needs this
      // turn's cost to see that the limit is reached.
      count(tokens, costUsd);
      const result = next.value;
      // A turn that went over its limit but still succeeded keeps its answer. If it failed because
      // of the limit, `checkCost` throws when money was the reason, and otherwise the text was too
      // long.
      if (!result.success) {
        if (!limit.signal.aborted) return { failure: result };
        checkCost(budgets, agent, runId);
        return { failure: failed('unknown', 'The agent went on without end.') };
      }
      const messages = [...conversation.messages, { role: 'assistant', content: text } as const];
      // The total of the whole conversation, over all its runs. The next order passes it on as
      // `resumedUsd`.
      const total = (conversation.costUsd ?? 0) + costUsd;
      return {
        ...teller.answer(),
        conversation: { ...conversation, messages, session, costUsd: total },
      };
    }

    function count(tokens: number, costUsd: number): void {
      if (tokens === 0 && costUsd === 0) return;
      const { projectId, author } = task;
      // Work counts as a cross review when its author's model comes from another provider: an
      // author on claude and a reader on codex give 1. Without a known author it is 0.
      const authorModel = author && log.office().agents[author]?.model;
      const isCross = authorModel && authorModel.provider !== model.provider;
      const use = { turns: 1, tokens, costUsd, crossReviews: isCross ? 1 : 0 };
      const spent = { tokens, ...(costUsd > 0 && { costUsd }), projectId, ticket };
      // The usage, any budget notice and the pool's counters go into one write, so they are stored
      // together.
      log.write(
        [
          { kind: 'run.usage', agentId: agent.id, runId, ...spent },
          ...budgets.noticeFor(costUsd, agent.id),
        ],
        countUse(log, [[model.provider, use]]),
      );
    }
  };
}
