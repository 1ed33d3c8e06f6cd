/*
 * Keeps a saved list of the work the assistant has handed out and moves each piece on as events
 * come in. The follower adds a record and an entry in `following`, which ties it to a terminal or
 * chat. Events from there become news, which take writes to the record or, when approved checks
 * exist, passes to verify for the verdict. The list outlives a restart, but `following` does not,
 * so work that was under way is marked unknown at the start. Changes go through save, which trims,
 * stores and announces the list. Calling stop ends the subscriptions and aborts running checks.
 */
import { randomUUID } from 'node:crypto';
import { homedir } from 'node:os';
import {
  type AssistantAction,
  type ChatStreamEvent,
  IPC,
  isChatTurnLive,
  messageOf,
  type Stop,
  stopAll,
  type TrackedWork,
  type VerificationCheck,
  type WorkState,
  type WorkspaceFeedEvent,
} from '@brenvik/shared-types';
import { loadRecord, loadSettings, updateRecord } from '@brenvik/state';
import { chatOfTurn, latestTurn } from '../../chat/startChatTurns';
import type { HostCore } from '../../hostCore';
import type { WorkFollower } from '../conversation';
import { runChecks } from './runChecks';
import { chatNews, checkedNews, terminalNews, type WorkNews } from './workNews';

/**
 * The record as it is stored. The fields added here stay in the host: shown leaves them out of
 * what it returns.
 */
export interface Work extends TrackedWork {
  readonly tool?: AssistantAction['tool'];
  /** In which its checks run. */
  readonly folder?: string;
  readonly checks?: readonly VerificationCheck[];
  /** The user has approved the proposal in which they stood. Others never run by themselves. */
  readonly hasSeenChecks?: boolean;
}
/** Where a piece of work goes on. It lasts as long as this service. */
interface Following {
  readonly terminalId?: string;
  readonly sessionId?: string;
  /**
   * Present while checks run. Aborting it also makes verify drop their result.
   */
  readonly checking?: AbortController;
}

const RECORD = 'assistantWork';
const MOST_WORK = 200;
const MOST_OVER = 30;
export const STATES: readonly WorkState[] = [
  ...(['proposed', 'ready', 'running', 'waiting_for_user', 'blocked'] as const),
  ...(['needs_review', 'completed', 'deferred', 'cancelled', 'unknown'] as const),
];
/**
 * Only these count toward MOST_OVER. Work that needs a review or is blocked is still open and is
 * not trimmed with them.
 */
const OVER: readonly WorkState[] = ['completed', 'cancelled'];
const UNDER_WAY: readonly WorkState[] = ['running', 'waiting_for_user'];
/** A short command can end before we hear that it has begun. */
const REMEMBERED_EVENTS = 100;
const LONGEST_TITLE = 100;

/**
 * A state without an entry, such as running, adds no line to the conversation.
 */
const SAID: Partial<Readonly<Record<WorkState, string>>> = {
  completed: 'Done',
  needs_review: 'Ended',
  blocked: 'Stopped',
  waiting_for_user: 'Waiting for you',
};

/**
 * A given title wins. Otherwise a command shows its whole text, and other tasks show their first
 * line.
 */
function titleOf({ title, task, tool }: AssistantAction): string {
  const [line = ''] = task.trim().split('\n');
  return (title || (tool === 'run_command' ? task : line)).slice(0, LONGEST_TITLE);
}

/** Follows what the assistant has handed out to its end, and judges it by its checks. `say` adds a line to the conversation. */
export function createWork(core: HostCore, say: (text: string) => void) {
  const { router, events, desktop, stateDir } = core;
  const following = new Map<string, Following>();
  const recent: WorkspaceFeedEvent[] = [];
  const spoken = new Set<string>();
  let work = loadRecord<readonly Work[]>(stateDir, RECORD) ?? [];

  function save(next: readonly Work[]): void {
    const over = next.filter(({ state }) => OVER.includes(state));
    // New records are appended, so the front holds those begun first: of 32 that are over, the
    // first 2 go. Without the Math.max, 20 would give slice(0, -10) and drop ten that should stay.
    const old = new Set(over.slice(0, Math.max(0, over.length - MOST_OVER)));
    work = next.filter((one) => !old.has(one)).slice(-MOST_WORK);
    updateRecord<readonly Work[]>(stateDir, RECORD, () => work);
    events.emit(IPC.assistant.workChanged);
  }
  const find = (id: string) => work.find((one) => one.id === id);

  // Replaces the record instead of altering it, so an object got from find earlier still shows the
  // old state. The new updatedAt moves it to the top of shown.
  function change(id: string, changes: Partial<Work>): void {
    const updatedAt = Date.now();
    save(work.map((one) => (one.id === id ? { ...one, ...changes, updatedAt } : one)));
  }

  function leave(id: string): void {
    following.get(id)?.checking?.abort();
    following.delete(id);
  }

  /** The words of programs and agents stay out of it: they would look like the assistant's own. */
  function tell({ id, title }: Work, { state, told }: WorkNews): void {
    // In focus mode, only work that waits for the user or is blocked is announced.
    const { assistantFocusMode = false } = loadSettings(stateDir);
    const hasStopped = state === 'waiting_for_user' || state === 'blocked';
    const line = `_${SAID[state]}: ${title}. ${told}_`;
    // An agent can ask many times.
    if (!SAID[state] || (assistantFocusMode && !hasStopped) || spoken.has(id + line)) return;
    spoken.add(id + line);
    say(line);
  }

  // Applies news to a record. Work that is done and has approved checks gets no verdict yet:
  // verify sets its state and tells the user later.
  function take(id: string, news: WorkNews): void {
    const before = find(id);
    if (!before) return;
    const { state, told, quote } = news;
    const evidence = [told, quote].filter(Boolean).join('\n');
    if (news.isDone && before.checks?.length) {
      if (before.hasSeenChecks) {
        void verify(id, before.checks);
        return;
      }
      change(id, {
        state,
        evidence: `${evidence}\nIts checks have not run: you have not seen them.`,
      });
    } else change(id, { state, evidence });
    // `before` is the record from before the change, so news that leaves the state as it was stays
    // silent.
    if (before.state !== state) tell(before, news);
  }

  async function verify(id: string, checks: readonly VerificationCheck[]): Promise<void> {
    const { folder = homedir() } = find(id) ?? {};
    const checking = new AbortController();
    // A newer run replaces an older one, whose result is then ignored. The terminal or chat stays
    // in the entry beside the new controller.
    following.get(id)?.checking?.abort();
    following.set(id, { ...following.get(id), checking });
    change(id, {
      ...{ state: 'running', evidence: 'It has ended. Its checks run.' },
      verification: { status: 'running', results: [] },
    });
    const verification = await runChecks(checks, folder, desktop, checking.signal);
    // Looked up again, as the record may have changed or been trimmed while the checks ran.
    const checked = find(id);
    // The agent has gone on meanwhile, or the user has decided.
    if (checking.signal.aborted || !checked) return;
    const news = checkedNews(verification);
    // An agent or a chat can mend what has failed. Then it is checked again.
    const { checking: _, ...followed } = following.get(id) ?? {};
    if (news.state === 'completed') following.delete(id);
    else following.set(id, followed);
    change(id, { state: news.state, evidence: news.told, verification });
    tell(checked, news);
  }

  function takeEvent(event: WorkspaceFeedEvent): void {
    recent.push(event);
    if (recent.length > REMEMBERED_EVENTS) recent.shift();
    if (!('terminalId' in event)) return;
    for (const [id, { terminalId }] of following) {
      if (terminalId === event.terminalId) takeTerminal(id, event);
    }
  }
  function takeTerminal(id: string, event: WorkspaceFeedEvent): void {
    const news = terminalNews(event);
    const isOver = ['command-finished', 'agent-finished', 'terminal-exited'].includes(event.kind);
    const { state } = find(id) ?? {};
    // A closed terminal takes nothing back.
    if (news && (event.kind !== 'terminal-exited' || (state && UNDER_WAY.includes(state)))) {
      // Closing the terminal matters only while the work is under way: a finished command keeps
      // its verdict when its terminal exits later.
      take(id, news);
    }
    // verify runs up to its first wait within take, so a started check is already entered when
    // leaveTerminal looks for it.
    if (isOver) leaveTerminal(id);
  }
  function takeTurn(id: string, sessionId: string): void {
    const turn = latestTurn(sessionId);
    if (!turn || isChatTurnLive(turn)) return;
    // The folder has to be set before take, because verify reads it from the record to know where
    // the checks run.
    change(id, { folder: turn.cwd });
    take(id, chatNews(turn));
    // With checks, the chat stays followed, so a later turn that mends something is judged again.
    if (!find(id)?.checks) leave(id);
  }
  /** The next command there is not this one. Its checks may still run. */
  function leaveTerminal(id: string): void {
    const { checking } = following.get(id) ?? {};
    if (checking) following.set(id, { checking });
    else following.delete(id);
  }

  /** An agent asks, and goes on when it has its answer. */
  function takeQuestion(id: string, isWaiting: boolean): void {
    const { state } = find(id) ?? {};
    if (isWaiting) take(id, { state: 'waiting_for_user', told: 'It asks for your permission.' });
    else if (state === 'waiting_for_user')
      change(id, { state: 'running', evidence: 'It goes on.' });
  }

  const follower: WorkFollower = {
    began(action, consent) {
      const { id, tool, cwd, terminalId, requestId, checks } = action;
      // These get no record, so a later call of ended for them finds nothing and returns.
      if (tool === 'tool_call' || tool === 'type_in_terminal') return;
      const updatedAt = Date.now();
      const begun: Work = {
        ...{ id, tool, title: titleOf(action), state: 'running', updatedAt },
        evidence: 'It has begun.',
        ...(cwd && { projectPath: cwd, folder: cwd }),
        ...(checks?.length && { checks, hasSeenChecks: consent === 'approved' }),
      };
      save([...work, begun]);
      const sessionId = requestId && chatOfTurn(requestId);
      // Entered before the turn and the remembered events are taken, since those may already end
      // the work and remove the entry. Set afterwards, it would follow finished work.
      following.set(id, { terminalId, sessionId });
      if (sessionId) takeTurn(id, sessionId);
      // Its terminal is a new one, so all that happened there belongs to it.
      for (const event of [...recent]) {
        if ('terminalId' in event && event.terminalId === terminalId) takeTerminal(id, event);
      }
    },
    ended(id, how, reason) {
      if (!find(id)) return;
      leave(id);
      change(id, { state: how === 'undone' ? 'cancelled' : 'blocked', evidence: reason });
    },
  };

  // Nothing is followed after a restart, so no event could end this work any more. Results of
  // checks that may be half done are dropped with it.
  if (work.some(({ state }) => UNDER_WAY.includes(state))) {
    const evidence = 'Brenvik ended while this was under way.';
    save(
      work.map((one) =>
        UNDER_WAY.includes(one.state)
          ? { ...one, state: 'unknown', evidence, verification: undefined }
          : one,
      ),
    );
  }

  const stop: Stop = stopAll([
    () => [...following.keys()].forEach(leave),
    events.subscribe(({ channel, args: [event] }) => {
      // Feed events are taken even when nothing is followed: began looks through them for a
      // command that was quicker than its record.
      if (channel === IPC.assistant.feedEvent) takeEvent(event as WorkspaceFeedEvent);
      if (following.size === 0) return;
      if (channel === IPC.chatRuntime.finished) {
        for (const [id, { sessionId }] of following) {
          if (sessionId && sessionId === event) takeTurn(id, sessionId);
        }
      } else if (channel === IPC.chatTurn.event) {
        const { kind, sessionId } = event as ChatStreamEvent;
        if (kind !== 'permission' && kind !== 'permission-closed') return;
        for (const [id, one] of following) {
          if (one.sessionId === sessionId) takeQuestion(id, kind === 'permission');
        }
      } else if (channel === 'terminal:waiting') {
        const { id: terminalId, waiting } = event as { id: string; waiting: boolean };
        if (waiting) return; // the feed tells the question
        for (const [id, one] of following) {
          if (one.terminalId === terminalId) takeQuestion(id, false);
        }
      }
    }),
    router.register(IPC.assistant.work, (_, projectPath) => shown(projectPath ?? undefined)),
    router.register(IPC.assistant.workUpdate, (_, id, state, reason = '') => {
      // It comes from a page.
      if (STATES.includes(state)) update(id, state, reason);
    }),
  ]);

  /** The newest first. */
  const shown = (projectPath?: string): readonly TrackedWork[] =>
    work
      .filter((one) => !projectPath || one.projectPath === projectPath)
      .toSorted((one, other) => other.updatedAt - one.updatedAt)
      .map(({ id, title, state, evidence, updatedAt, projectPath: of, verification }) => ({
        ...{ id, title, state, evidence, updatedAt, projectPath: of, verification },
      }));

  function update(id: string, state: WorkState, reason: string): void {
    if (!find(id)) return;
    // A decision such as completed stops running checks first, so their result cannot overwrite
    // it.
    if (!UNDER_WAY.includes(state)) leave(id);
    change(id, { state, evidence: reason });
  }

  return {
    follower,
    stop,
    shown,
    find,
    update,
    /** Something to be done that nobody works on yet. */
    add(title: string, state: WorkState, projectPath: string | undefined): string {
      // It gets no entry in `following`, so no terminal or chat moves it on.
      const id = randomUUID();
      const updatedAt = Date.now();
      const evidence = 'Noted by the assistant.';
      save([
        ...work,
        { id, title: title.slice(0, LONGEST_TITLE), state, evidence, updatedAt, projectPath },
      ]);
      return id;
    },
    /** Runs the checks of a piece of work, which the user has just allowed. */
    async check(id: string): Promise<Work | undefined> {
      const { checks = [] } = find(id) ?? {};
      await verify(id, checks).catch((error) => console.warn(`[assistant] ${messageOf(error)}`));
      // Read again because each change makes a new object. After a failure, which is only logged,
      // the caller still gets the record as it stands.
      return find(id);
    },
  };
}
export type AssistantWork = ReturnType<typeof createWork>;
