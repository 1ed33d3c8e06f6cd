/*
 * Takes one chat request through an agent's run to a journal entry and a result. `run` waits for
 * its place, `work` checks the folder, takes a snapshot and reads the agent's events, and `settle`
 * gathers the changes and closes the journal. They share `turn`, which is replaced and not
 * altered: events pass through `pieces` to the log, the turn and the pages, while facts reach only
 * the log and the turn. `stop` and `answer` can come from outside in the meantime.
 */
import { randomUUID } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import { resolve } from 'node:path';
import {
  type ChatErrorKind,
  type ChatJournalEntry,
  type ChatTurnEvent,
  type ChatTurnMode,
  type ChatTurnRequest,
  type ChatTurnResult,
  failure,
  foldChatTurn,
  isPathInside,
  messageOf,
} from '@brenvik/shared-types';
import type {
  AgentAdapter,
  AgentEnd,
  AgentOrder,
  AgentRights,
  SuggestedChange,
  ToolQuestion,
} from '../agents/agentOrder';
import type { Snapshots } from '../snapshots/snapshots';
import { joinPieces } from './joinPieces';
import { type PlannedChange, planChanges, proposalOf } from './planChanges';
import type { RequestedActions } from './requestedActions';
import type { Turn } from './turn';
import { changesSince, mayWrite, type TurnChanges } from './turnChanges';
import type { TurnFacts, TurnJournal } from './turnJournal';
import type { createTurnOrder } from './turnOrder';

/**
 * What an agent may do in each mode. With "ask-before-change" it edits without a question and asks
 * before it runs something.
 */
const RIGHTS: Readonly<Record<ChatTurnMode, AgentRights>> = {
  'suggestion-only': { edit: false, run: 'never', network: false },
  plan: { edit: false, run: 'never', network: false },
  'ask-before-change': { edit: true, run: 'ask', network: true },
  'allow-session': { edit: true, run: 'freely', network: true, isTrusted: true },
};

/** An agent that repeats itself without end is stopped here. Pages could not show more. */
const MOST_CHARS = 2_000_000;
const MOST_STEPS = 5000;

/** The page reads the plan out of the reply by this form. */
const PLAN_FORM = `Make a plan and change nothing. Answer with a short text and then, under the heading "Plan", a list numbered from 1 with 2 to 12 steps: "1. Title", details indented by two spaces below it.`;

/**
 * The same form as an agent's own end, so `settle` treats an early refusal like any other end.
 */
const failed = (errorKind: ChatErrorKind, error: string): AgentEnd => ({
  success: false,
  errorKind,
  error,
});

interface Tools {
  readonly agent: AgentAdapter;
  readonly snapshots: Snapshots;
  readonly journal: TurnJournal;
  readonly actions: RequestedActions;
  readonly order: ReturnType<typeof createTurnOrder>;
  /** How the user has set the model, how it is reached, and what it knows from the start. */
  readonly connection: () => Promise<
    Pick<AgentOrder, 'parameters' | 'access' | 'knowledge' | 'toolServers' | 'tools'>
  >;
  /**
   * Gets the turn with the event already worked in.
   */
  readonly emit: (turn: Turn, event: ChatTurnEvent) => void;
}

/** One turn, from its request to its end. It goes on without any page. */
export function createTurn(request: ChatTurnRequest, tools: Tools) {
  const { requestId, sessionId, providerId, modelId, cwd, permissionMode: mode } = request;
  const { agent, snapshots, journal, actions, order } = tools;
  // Reaches the wait for a place and the agent. Open questions are closed by `stop` itself.
  const stopping = new AbortController();
  const answers = new Map<string, (allow: boolean) => void>();
  /** Set when the model has no tools. */
  let suggested: readonly SuggestedChange[] | undefined;
  let turn: Turn = {
    ...{ requestId, sessionId, providerId, modelId, cwd, projectPath: request.projectPath },
    ...{ permissionMode: mode, stage: 'streaming', seq: 0, startedAt: Date.now() },
    ...{ content: '', segments: [], steps: [], permissions: [] },
  };

  const log = journal.begin(turn);

  // Runs when pieces are let go, not when they arrive, so `turn.content` can lag a little behind
  // the agent. The pages are told last, when log and turn already hold the event.
  const pieces = joinPieces((event) => {
    log.write(event);
    turn = foldChatTurn(turn, event);
    tools.emit(turn, event);
  });
  // For events that must not wait. Text that is still held back goes out before it or together
  // with it, so the order stays.
  function tell(event: ChatTurnEvent): void {
    pieces.add(event);
    pieces.flush();
  }
  function note(facts: TurnFacts): void {
    log.write({ facts });
    turn = { ...turn, ...facts };
  }
  function ask({ tool, detail, signal }: ToolQuestion): Promise<boolean> {
    if (mode === 'allow-session') return Promise.resolve(true);
    const questionId = randomUUID();
    return new Promise((answered) => {
      const settle = (allow: boolean) => {
        if (!answers.delete(questionId)) return; // the first answer counts
        tell({ kind: 'permission-closed', questionId });
        answered(allow);
      };
      // Stands in the map before the pages hear of the question, so that even an immediate answer
      // finds it.
      answers.set(questionId, settle);
      tell({ kind: 'permission', questionId, tool, detail });
      // A signal that is already aborted fires no event any more. With a listener alone, the
      // question would stay open and the agent would wait on.
      if (signal.aborted || stopping.signal.aborted) settle(false);
      else signal.addEventListener('abort', () => settle(false), { once: true });
    });
  }

  function closeQuestions(): void {
    // Goes through a copy, because each call removes its own entry from the map.
    for (const close of [...answers.values()]) close(false);
  }

  async function work(): Promise<AgentEnd> {
    // Links are resolved once, and the path check, the snapshot and the agent then work with the
    // same real folder.
    const folder = await realpath(cwd).catch(() => undefined);
    if (!folder) return failed('worktree-unavailable', `The folder "${cwd}" is not there.`);
    const outside = request.contextPaths?.find(
      (path) => !isPathInside(folder, resolve(folder, path)),
    );
    if (outside) return failed('invalid-context', `"${outside}" lies outside the project.`);
    if (mayWrite(mode)) {
      const before = await snapshots.take(folder);
      // Without a way back, nothing is changed.
      if (!before.success) return failed('worktree-unavailable', before.error);
      note({ checkpoint: before.tree });
    }
    // The stop may have come while the snapshot was taken.
    if (stopping.signal.aborted) return failed('cancelled', '');
    tell({ kind: 'status', stage: 'streaming' });

    const run = agent({
      ...{ providerId, modelId, folder, messages: request.messages },
      ...(await tools.connection()),
      resume: request.resume?.sessionId,
      instructions: mode === 'plan' ? PLAN_FORM : undefined,
      may: RIGHTS[mode],
      ask,
      signal: stopping.signal,
    });
    // Steps by hand, because `for await` would drop the generator's return value, and that is the
    // `AgentEnd`.
    for (;;) {
      const { done, value } = await run.next();
      if (done) return value;
      if (value.kind === 'session') note({ cliSessionId: value.id });
      else if (value.kind === 'suggested') suggested = value.changes;
      else if (value.kind === 'tasks') tell({ kind: 'plan', steps: value.steps });
      else if (value.kind === 'usage') {
        // Output adds up over the turn, while input is that of the last report: 1000 in and 50
        // out, then 1200 in and 30 out, give 1200 and 80.
        const outputTokens = (turn.usage?.outputTokens ?? 0) + value.outputTokens;
        const { promptTokens: inputTokens, promptChars } = value;
        note({ usage: { inputTokens, outputTokens }, promptChars });
      } else pieces.add(value);
      if (turn.content.length > MOST_CHARS || turn.steps.length > MOST_STEPS) {
        // Ends the generator, so that its own `finally` blocks can run. The value passed in is
        // dropped, and the next line gives the reason.
        await run.return(failed('unknown', ''));
        return failed('unknown', 'The agent went on without end, and was stopped.');
      }
    }
  }

  /** What a model without tools asks for. */
  async function offer(changes: readonly SuggestedChange[]): Promise<TurnChanges> {
    const { checkpoint } = turn;
    const folder = await realpath(cwd).catch(() => cwd);
    // A refused plan and a thrown error end alike: the user reads the reason in the reply, and the
    // turn keeps the end that the agent gave it.
    const offered = await planChanges(folder, changes)
      .then((planned) => (planned.success ? offerPlanned(folder, planned.changes) : planned))
      .catch((error) => failure(messageOf(error)));
    if (!offered.success) say(offered.error);
    const { requestedAction, proposal }: TurnChanges = offered.success ? offered : {};
    return { checkpoint, requestedAction, proposal };
  }
  async function offerPlanned(folder: string, changes: readonly PlannedChange[]) {
    // A single new file, deletion or removed line becomes an action. An empty list leaves `only`
    // undefined, and then nothing is offered.
    const [only, ...others] = changes;
    // An edited file is shown best by its changed lines, and a patch can be undone.
    const isEdit = only && !only.line && only.content !== null && only.replaced !== null;
    if (others.length > 0 || isEdit) return proposalOf(folder, changes);
    const requestedAction = only && actions.propose(sessionId, requestId, folder, only);
    return { success: true as const, requestedAction };
  }
  /** Adds a paragraph to the reply. */
  const say = (text: string) =>
    tell({ kind: 'text', text: turn.content.trim() ? `\n\n${text}` : text });

  async function settle(end: AgentEnd): Promise<ChatTurnResult> {
    // Lets go of the held text first, since `turn.content` is read below and has to be complete.
    pieces.flush();
    closeQuestions();
    // An empty list counts as suggested as well; only a turn without any suggestion is compared
    // with its checkpoint.
    const changes = suggested
      ? await offer(suggested)
      : await changesSince(snapshots, cwd, turn.checkpoint, mode);
    const { proposal, changed, requestedAction } = changes;
    // Without this, the changes would come with an empty reply.
    if (end.success && !turn.content.trim() && (proposal || changed || requestedAction))
      say(suggested ? 'I suggest this change.' : 'The files are changed.');

    // A stop wins even if the agent still reported success.
    const isStopped = stopping.signal.aborted || (!end.success && end.errorKind === 'cancelled');
    const problem = isStopped
      ? { errorKind: 'cancelled' as const }
      : end.success
        ? {}
        : { errorKind: end.errorKind, error: end.error };
    const settledAt = Date.now();
    const entry: ChatJournalEntry = {
      ...{ requestId, settledAt, providerId, modelId, permissionMode: mode, worktreePath: cwd },
      ...{ content: turn.content, segments: turn.segments },
      ...{ usage: turn.usage, promptChars: turn.promptChars },
      trace: { startedAt: turn.startedAt, endedAt: settledAt, steps: turn.steps },
      ...changes,
      ...problem,
    };
    const stage = isStopped ? 'cancelled' : end.success ? 'done' : 'error';
    // In this order: a page that sees the end reads the journal at once, and only once.
    log.end(entry);
    turn = { ...turn, settledAt, ...problem };
    tell({ kind: 'status', stage });
    // Trace, segments and the time of the end are left to the journal; the caller gets the rest.
    const { trace: _trace, segments: _segments, settledAt: _settledAt, ...result } = entry;
    const cliSessionId = turn.cliSessionId;
    return { ...result, sessionId, success: end.success && !isStopped, cliSessionId };
  }

  return {
    // A getter, because each event puts a new object in `turn`; a plain property would keep
    // showing the first one.
    get state(): Turn {
      return turn;
    },
    stop() {
      // Aborts first, so that a question asked from now on is declined at once. Closing the open
      // ones frees an agent that waits for an answer.
      stopping.abort();
      closeQuestions();
    },
    // An unknown or already settled question is passed over.
    answer: (questionId: string, allow: boolean) => answers.get(questionId)?.(allow),
    async run(): Promise<ChatTurnResult> {
      // Turns that may write in one folder share a key, and so do turns that resume one session. A
      // turn that does neither has no key to wait for.
      const keys = [
        ...(mayWrite(mode) ? [`folder ${cwd}`] : []),
        ...(request.resume ? [`session ${request.resume.sessionId}`] : []),
      ];
      const leave = await order.take(keys, stopping.signal, () =>
        tell({ kind: 'status', stage: 'waiting' }),
      );
      try {
        // A turn that was stopped while waiting skips the work but is still settled, so that its
        // journal gets an end.
        const end = stopping.signal.aborted
          ? failed('cancelled', '')
          : await work().catch((error) => failed('unknown', messageOf(error)));
        // The next turn's edits must not count as this one's.
        return await settle(end);
      } finally {
        leave();
      }
    },
  };
}
export type RunningTurn = ReturnType<typeof createTurn>;
