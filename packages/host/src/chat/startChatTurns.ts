import {
  type ActiveChat,
  type ChatTurnEvent,
  type ChatTurnMode,
  type ChatTurnRequest,
  type ChatTurnResult,
  IPC,
  isChatTurnLive,
  messageOf,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { AgentAdapter } from '../agents/agentOrder';
import { endAbandonedRuns } from '../agents/program/runProcesses';
import { runAgent } from '../agents/runAgent';
import { chatBrowserTools } from '../browser/chatBrowserTools';
import type { HostCore } from '../hostCore';
import { createMining } from '../memory/mineWork';
import { createSessionMemory } from '../memory/sessionMemory';
import { modelParameters } from '../providers/modelParameters';
import { providerAccess } from '../providers/providerAccess';
import { recordFeedEvent } from '../recordFeedEvent';
import { createSnapshots } from '../snapshots/createSnapshots';
import { openRequestedActions } from './requestedActions';
import { createTurn, type RunningTurn } from './runTurn';
import { tellAway } from './tellAway';
import type { Turn } from './turn';
import { changesSince, mayWrite } from './turnChanges';
import { isRequestId, openTurnJournal } from './turnJournal';
import { createTurnOrder } from './turnOrder';

/** Ended turns that pages may still ask for. What they hold is in the journal, too. */
const SETTLED_KEPT = 50;
/** Older chats have other words for two of them. */
const MODES: Readonly<Record<string, ChatTurnMode>> = {
  ...{ 'suggestion-only': 'suggestion-only', plan: 'plan' },
  ...{ 'allow-session': 'allow-session', edit: 'allow-session', full: 'allow-session' },
};

const refused = ({ requestId, sessionId }: ChatTurnRequest, error: string): ChatTurnResult => ({
  ...{ requestId, sessionId, success: false, content: '', errorKind: 'invalid-input', error },
});

const turns = new Map<string, RunningTurn>();
/** Turns that run now, in whichever chat. */
export const countChatTurns = () =>
  [...turns.values()].filter(({ state }) => isChatTurnLive(state)).length;

/** The latest turn of a chat, as it stands. */
export const latestTurn = (sessionId: string): Turn | undefined =>
  [...turns.values()].findLast(({ state }) => state.sessionId === sessionId)?.state;
export const chatOfTurn = (requestId: string) => turns.get(requestId)?.state.sessionId;

/** Whether an agent that may write is at work in the folder. */
export const isFolderInUse = (folder: string) =>
  [...turns.values()].some(
    ({ state: { cwd, stage, permissionMode: mode } }) =>
      cwd === folder && stage === 'streaming' && mode !== undefined && mayWrite(mode),
  );

/** Turns that the assistant has started, by its action. */
const startedByActions = new Map<string, string>();
export const turnOfAction = (actionId: string) => startedByActions.get(actionId);

/** Turns whose chat was deleted while they ran, by their request. */
const orphans = new Set<string>();
/** Nobody could stop these turns any more, or answer their questions. */
export function stopTurnsOfDeleted(sessionIds: readonly string[]): void {
  for (const [requestId, turn] of turns) {
    if (!sessionIds.includes(turn.state.sessionId) || !isChatTurnLive(turn.state)) continue;
    orphans.add(requestId);
    turn.stop();
  }
}

/** Stops what has not ended by then; its words and changes are kept like those of any stopped turn. */
export async function drainChatTurns(atMostMs: number): Promise<void> {
  const end = Date.now() + atMostMs;
  const running = () => [...turns.values()].filter(({ state }) => isChatTurnLive(state));
  for (const turn of running()) turn.stop();
  while (running().length > 0 && Date.now() < end)
    await new Promise((resolve) => setTimeout(resolve, 20));
}

/** The turns of all chats. They belong to the host, and pages only follow them. */
export function startChatTurns(core: HostCore, agent: AgentAdapter = runAgent): Stop {
  const { router, events, stateDir } = core;
  const journal = openTurnJournal(stateDir);
  const snapshots = createSnapshots(core);
  const actions = openRequestedActions(stateDir, snapshots);
  const order = createTurnOrder();
  const memory = createSessionMemory(core);
  const mining = createMining(core);

  const active = (): readonly ActiveChat[] =>
    [...turns.values()].flatMap(({ state }) => {
      const { sessionId, requestId, projectPath, startedAt } = state;
      return isChatTurnLive(state) ? [{ sessionId, requestId, projectPath, startedAt }] : [];
    });
  const tellActive = () => events.emit(IPC.chatRuntime.changed, active());
  const emit = ({ sessionId, requestId, seq }: Turn, event: ChatTurnEvent) =>
    events.emit(IPC.chatTurn.event, { ...event, sessionId, requestId, seq });

  /** The service ended in the middle of it: the words are in its log, and the files as they were left. */
  async function recover(turn: Turn): Promise<void> {
    const { requestId, sessionId, permissionMode = 'ask-before-change' } = turn;
    // The next turn in this folder waits, or its changes would count as this one's.
    const leave = await order.take([`folder ${turn.cwd}`], new AbortController().signal, () => {});
    // What the agent left running could still write.
    await abandoned;
    const changes = await changesSince(
      snapshots,
      turn.cwd,
      turn.checkpoint,
      permissionMode,
    ).finally(leave);
    const settledAt = Date.now();
    journal.keep(sessionId, {
      ...{ requestId, settledAt, providerId: turn.providerId, modelId: turn.modelId },
      ...{ permissionMode, worktreePath: turn.cwd, content: turn.content },
      ...{ usage: turn.usage, promptChars: turn.promptChars },
      segments: turn.segments,
      trace: { startedAt: turn.startedAt, endedAt: settledAt, steps: turn.steps },
      ...changes,
      errorKind: 'killed',
      error: 'Brenvik ended while the agent was working.',
    });
    journal.dropLog(requestId);
    events.emit(IPC.chatRuntime.finished, sessionId);
  }
  const abandoned = journal.unfinished.length > 0 ? endAbandonedRuns().catch(() => {}) : undefined;
  /** Pages that connect again ask for the end of their turns at once, and only once. */
  const recovered = Promise.all(
    journal.unfinished.map((turn) =>
      recover(turn).catch((error) => console.error(`[chat] ${messageOf(error)}`)),
    ),
  );

  async function chat(request: ChatTurnRequest): Promise<ChatTurnResult> {
    const { requestId, sessionId, projectPath, providerId, modelId } = request;
    const permissionMode = MODES[request.permissionMode] ?? 'ask-before-change';
    if (!isRequestId(requestId) || typeof sessionId !== 'string' || turns.has(requestId))
      return refused(request, 'The request has no id of its own.');
    if (!Array.isArray(request.messages) || request.messages.length === 0)
      return refused(request, 'There is nothing to answer.');

    const connection = async () => ({
      parameters: modelParameters(stateDir, providerId, modelId),
      access: await providerAccess(stateDir, providerId, modelId),
      ...(await memory({
        ...{ sessionId, projectPath, providerId },
        request: request.messages.at(-1)?.content ?? '',
      })),
      tools: chatBrowserTools(core, {
        folders: [request.cwd, projectPath],
        mayAct: mayWrite(permissionMode),
      }),
    });
    const turn = createTurn(
      { ...request, permissionMode },
      { agent, snapshots, journal, actions, order, emit, connection },
    );
    turns.set(requestId, turn);
    if (request.assistantActionId) startedByActions.set(request.assistantActionId, requestId);
    tellActive();
    recordFeedEvent(core, { kind: 'chat-turn-started', projectPath, providerId });
    try {
      return await turn.run();
    } finally {
      const { startedAt, stage, error, content } = turn.state;
      if (stage === 'done') {
        const words = { request: request.messages.at(-1)?.content ?? '', reply: content };
        mining.add({ source: 'chat', projectPath, agent: providerId, ...words });
      }
      if (orphans.delete(requestId)) journal.claim([requestId]);
      else tellAway(core, turn.state);
      // After the answer: a page looks for the end of its own turn first.
      setImmediate(() => {
        tellActive();
        events.emit(IPC.chatRuntime.finished, sessionId);
        recordFeedEvent(core, {
          ...{ kind: 'chat-turn-settled', projectPath, outcome: stage, error },
          durationMs: Date.now() - startedAt,
          changedFiles:
            journal.entries(sessionId).find((entry) => entry.requestId === requestId)?.proposal
              ?.files.length ?? 0,
        });
        forgetOldest();
      });
    }
  }
  function forgetOldest(): void {
    const settled = [...turns].filter(([, { state }]) => !isChatTurnLive(state));
    for (const [requestId] of settled.slice(0, -SETTLED_KEPT)) turns.delete(requestId);
  }

  return stopAll([
    mining.stop,
    () => {
      for (const turn of turns.values()) turn.stop();
      turns.clear();
    },
    router.register(IPC.chatTurn.run, (_, request) => chat(request)),
    router.register(IPC.chatTurn.cancel, (_, requestId) => turns.get(requestId)?.stop()),
    router.register(IPC.chatTurn.answerPermission, (_, requestId, questionId, allow) =>
      turns.get(requestId)?.answer(questionId, allow === true),
    ),
    router.register(IPC.chatTurn.snapshot, (_, sessionId) =>
      [...turns.values()].flatMap(({ state }) => {
        const {
          sessionId: ofSession,
          projectPath,
          cwd,
          checkpoint,
          usage,
          promptChars,
          cliSessionId,
          ...turn
        } = state;
        // What a saved chat has taken over would come back in it.
        const isShown = isChatTurnLive(state) || journal.has(state.requestId);
        return ofSession === sessionId && isShown ? [turn] : [];
      }),
    ),
    router.register(IPC.chatTurn.resolveAction, (_, { sessionId, decision, action }) => {
      const { requestId } = action;
      return actions.resolve(sessionId, requestId, decision, (news) =>
        events.emit(IPC.chatTurn.event, { kind: 'action', sessionId, requestId, seq: 0, ...news }),
      );
    }),
    router.register(IPC.chatRuntime.activeChats, active),
    router.register(IPC.chatRuntime.journal, async (_, sessionId) => {
      await recovered;
      return journal.entries(sessionId);
    }),
    router.register(IPC.chatRuntime.journalClaim, (_, _sessionId, requestIds) => {
      journal.claim(requestIds);
      for (const requestId of requestIds) {
        const turn = turns.get(requestId);
        if (turn && !isChatTurnLive(turn.state)) turns.delete(requestId);
      }
    }),
    router.register(IPC.chatRuntime.pending, async () => {
      await recovered;
      return journal.sessions();
    }),
  ]);
}
