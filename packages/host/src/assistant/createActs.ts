import { randomUUID } from 'node:crypto';
import {
  ASSISTANT_UNDO_WINDOW_MS,
  type AssistantAction,
  type AssistantChatEvent,
  type AssistantUndoable,
  describeAssistantAction,
  type Fields,
  failure,
  IPC,
  messageOf,
  type Result,
  type Settings,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { loadRecord, loadSettings, updateRecord } from '@brenvik/state';
import type { HostToolAnswer } from '../agents/hostTool';
import type { HostCore } from '../hostCore';
import { recordFeedEvent } from '../recordFeedEvent';
import { closeTerminal, interruptTerminal } from '../terminal/hostTerminals';
import { fromOutside } from '../untrustedMarks';
import type { WindowAsker } from './askWindow';
import type { AssistantTool, Proposal } from './assistantTool';
import type { ConversationTool, WorkFollower } from './conversation';
import type { Performer } from './performInWindow';
import { putSetting } from './settingTool';

/** An action with the call that it stands for. */
interface Deed {
  readonly action: AssistantAction;
  readonly tool: string;
  readonly input: Fields;
  readonly projectPath?: string;
  readonly setting?: keyof Settings;
  readonly during?: string;
}
interface Offer extends AssistantUndoable {
  readonly action: AssistantAction;
  readonly before?: { readonly name: keyof Settings; readonly value: unknown };
}
/** What a killed service leaves to the next one. */
interface Kept {
  readonly pending: readonly Deed[];
  readonly underway: readonly Deed[];
  readonly offers: readonly Offer[];
}
interface ActsParts {
  readonly performer: Performer;
  readonly window: WindowAsker;
  readonly tools: (projectPath: string | undefined) => readonly AssistantTool[];
  readonly followers: readonly WorkFollower[];
  /** A tool is used now. */
  readonly announce: (tool: string, input: Fields) => void;
  /** Adds a line of ours to the conversation. */
  readonly say: (text: string) => void;
  readonly tell: (event: AssistantChatEvent) => void;
  /** Lets the model go on when the user has decided after its answer had ended. */
  readonly resume: (told: string, projectPath: string | undefined) => void;
}

const RECORD = 'assistantActs';
const NOTHING: Kept = { pending: [], underway: [], offers: [] };
const MOST_PENDING = 8;
const MOST_TASK_CHARS = 20_000;
/** Some agent programs give up on a tool after a minute. */
const PATIENCE_MS = 50_000;
/** A window closes the terminal by itself when it shows its project. */
const CLOSE_MS = 1500;

const DECLINED: HostToolAnswer = {
  text: 'The user has said no. Do not try it in another way. Ask what they would like instead.',
  isError: true,
};
const UNDECIDED: HostToolAnswer = {
  text: 'The user has not decided yet. The proposal stays on their screen, and you will be told when it was done. Do not propose it again, and do not wait for it.',
};
const UNDERWAY: HostToolAnswer = {
  text: 'The user has said yes, and it is being done. You will be told how it went.',
};

/**
 * Control characters could make a proposal look harmless. They are done as they are shown. Emojis are joined with one of
 * them.
 */
export const visible = (text: string) =>
  text.replace(/[^\P{C}\n\t\u200d]/gu, (sign) => {
    const code = sign.codePointAt(0) ?? 0;
    return code < 32 ? String.fromCodePoint(0x2400 + code) : `\\u{${code.toString(16)}}`;
  });

/** The text of an action. A shell would complete a word at a tab, and run what nobody has read. */
const typed = (task: string, { tool }: Pick<AssistantAction, 'tool'>) =>
  tool === 'tool_call' || tool === 'send_to_chat'
    ? visible(task)
    : visible(task.replace(/\t/g, ' '));

/** Everything that the assistant changes: proposed, approved, done once, and taken back. */
export function createActs(core: HostCore, parts: ActsParts) {
  const { stateDir, events, clients } = core;
  const { performer, window, tools, followers, announce, say, tell, resume } = parts;
  const kept = loadRecord<Kept>(stateDir, RECORD) ?? NOTHING;
  const pending = new Map(kept.pending.map((deed) => [deed.action.id, deed]));
  const underway = new Map<string, Deed>();
  const offers = new Map(kept.offers.map((offer) => [offer.id, offer]));
  const timers = new Map<string, NodeJS.Timeout>();
  /** Calls of a model that wait for the user. */
  const waiting = new Map<string, (answer: HostToolAnswer) => void>();
  /** Lets these calls go on without a decision. */
  const leaving = new Map<string, () => void>();

  const save = () =>
    updateRecord<Kept>(stateDir, RECORD, () => ({
      pending: [...pending.values()],
      underway: [...underway.values()],
      offers: [...offers.values()],
    }));

  /** A full disk changes nothing about what was decided and done. The next save stores it, too. */
  function note(work: () => unknown): void {
    try {
      work();
    } catch (error) {
      console.warn(`[assistant] ${messageOf(error)}`);
    }
  }

  function withdraw(id: string): void {
    clearTimeout(timers.get(id));
    timers.delete(id);
    if (!offers.delete(id)) return;
    note(save);
    tell({ kind: 'undoGone', id });
  }
  function expire({ id, at }: Offer): void {
    const leftMs = at + ASSISTANT_UNDO_WINDOW_MS - Date.now();
    timers.set(id, setTimeout(() => withdraw(id), Math.max(0, leftMs)).unref());
  }
  [...offers.values()].forEach(expire);

  function offerUndo({ action, setting }: Deed, auto: boolean, before: unknown): void {
    if (!setting && !action.terminalId && !action.requestId) return;
    const offer: Offer = {
      ...{ id: action.id, kind: setting ? 'setting' : 'act', auto, at: Date.now(), action },
      ...{ label: describeAssistantAction(action).did, detail: action.task },
      ...(action.terminalId && { terminalId: action.terminalId }),
      ...(setting && { before: { name: setting, value: before } }),
    };
    offers.set(offer.id, offer);
    expire(offer);
    note(save);
    const { before: _, ...undo } = offer;
    tell({ kind: 'undoable', undo });
  }

  /** The page, the issue or the terminal may be another one by now, and the user has allowed what they have read. */
  async function checkSame(
    tool: AssistantTool | undefined,
    { action, input, during }: Deed,
  ): Promise<void> {
    const now = await tool?.proposes?.(input);
    if (!now) return;
    const isSame =
      visible(now.summary) === action.summary &&
      typed(now.task, action) === action.task &&
      (now.cwd || undefined) === action.cwd;
    // What a window carries out names its project and its terminal by itself.
    if (now.during !== during || (action.tool === 'tool_call' && !isSame))
      throw new Error('It would do something else by now, so nothing was done.');
  }

  /** One try. The action counts as underway on disk before anything happens. */
  async function carryOut(
    deed: Deed,
    consent: 'approved' | 'auto',
    signal: AbortSignal,
  ): Promise<HostToolAnswer> {
    const startedAt = Date.now();
    const { tool, input, projectPath, setting } = deed;
    let { action } = deed;
    const before = setting && loadSettings(stateDir)[setting];
    underway.set(action.id, deed);
    try {
      save();
    } catch (error) {
      underway.delete(action.id);
      const text = `Nothing was done, because it could not be stored: ${messageOf(error)}`;
      note(() => say(`_${text}_`));
      return { text, isError: true };
    }
    announce(tool, input);
    let answer: HostToolAnswer;
    try {
      const found = tools(projectPath).find(({ name }) => name === tool);
      if (consent === 'approved') await checkSame(found, deed);
      if (action.tool === 'tool_call') {
        if (!found) throw new Error(`There is no tool "${tool}" any more.`);
        answer = await found.run(input, signal);
      } else {
        const landing = await performer.perform(action);
        if (!landing.ok) throw new Error(landing.reason);
        const { terminalId = action.terminalId, requestId } = landing;
        action = { ...action, terminalId, ...(requestId && { requestId }) };
        const where = terminalId ? ` The terminal is ${JSON.stringify(terminalId)}.` : '';
        answer = { text: `It has begun.${where} The feed tells how it ends.` };
      }
    } catch (error) {
      answer = { text: messageOf(error), isError: true };
    }
    underway.delete(action.id);
    note(save);
    note(() => report({ ...deed, action }, consent, answer, Date.now() - startedAt, before));
    return answer;
  }

  function report(
    deed: Deed,
    consent: 'approved' | 'auto',
    answer: HostToolAnswer,
    durationMs: number,
    before: unknown,
  ): void {
    const { action } = deed;
    const words = describeAssistantAction(action);
    const success = !answer.isError;
    recordFeedEvent(core, {
      ...{ kind: 'assistant-acted', tool: action.tool, summary: words.did, success, consent },
      ...(action.cwd && { projectPath: action.cwd }),
      durationMs,
    });
    if (success) {
      offerUndo(deed, consent === 'auto', before);
      for (const follower of followers) follower.began(action, consent);
      say(words.started);
    } else say(`_It did not work: ${words.ask}. ${answer.text.slice(0, 400)}_`);
  }

  /** The user may have decided long after the model had ended its answer. */
  async function finish(deed: Deed): Promise<void> {
    const { action, projectPath } = deed;
    const answer = await carryOut(deed, 'approved', new AbortController().signal).catch(
      (error): HostToolAnswer => ({ text: messageOf(error), isError: true }),
    );
    const settle = waiting.get(action.id);
    if (settle) settle(answer);
    else if (action.tool === 'tool_call') {
      const { did } = describeAssistantAction(action);
      // A site may have written the answer, and this goes to the model as words of the user.
      const told = fromOutside('answer of the tool', answer.text);
      resume(`I have allowed this: ${did}. The tool has answered:\n${told}`, projectPath);
    }
  }

  async function propose(deed: Deed, signal: AbortSignal): Promise<HostToolAnswer> {
    if (loadSettings(stateDir).assistantAutoApprove === true) {
      return carryOut(deed, 'auto', signal);
    }
    const { action, tool, input } = deed;
    const call = JSON.stringify([tool, input]);
    const same = [...pending.values()].some(
      (one) => JSON.stringify([one.tool, one.input]) === call,
    );
    if (same) return UNDECIDED;
    if (pending.size >= MOST_PENDING) {
      return {
        text: 'Too many proposals wait for the user already. End your answer.',
        isError: true,
      };
    }
    pending.set(action.id, deed);
    note(save);
    tell({ kind: 'action', action });
    return new Promise((resolve) => {
      leaving.set(action.id, leave);
      function leave(): void {
        const isDecided = !pending.has(action.id);
        if (!isDecided) note(() => say(describeAssistantAction(action).proposing));
        settle(isDecided ? UNDERWAY : UNDECIDED);
      }
      const timer = setTimeout(leave, PATIENCE_MS);
      function settle(answer: HostToolAnswer): void {
        clearTimeout(timer);
        signal.removeEventListener('abort', leave);
        waiting.delete(action.id);
        leaving.delete(action.id);
        resolve(answer);
      }
      signal.addEventListener('abort', leave);
      waiting.set(action.id, settle);
    });
  }

  function deedOf(tool: string, input: Fields, projectPath: string | undefined, given: Proposal) {
    const { setting, task, warning, summary, cwd, during } = given;
    if (task.length > MOST_TASK_CHARS) {
      throw new Error('Nobody reads such a long text before they allow it. Make it shorter.');
    }
    const action = { tool: 'tool_call' as const, summary: visible(summary), ...given.action };
    return {
      action: {
        ...{ id: randomUUID(), ...action, task: typed(task, action) },
        ...{ ...(warning && { warning }), ...(cwd && { cwd }) },
      },
      ...{ tool, input, ...(projectPath && { projectPath }), ...(setting && { setting }) },
      ...(during !== undefined && { during }),
    };
  }

  performer.onLateFailure((id, reason) => {
    const offer = offers.get(id);
    if (!offer) return;
    withdraw(id);
    say(`_It did not work: ${offer.label}. ${reason}_`);
    for (const follower of followers) follower.ended(id, 'failed', reason);
  });

  const stop: Stop = stopAll([
    () => [...timers.values()].forEach(clearTimeout),
    // In a terminal that has ended, nothing can be stopped any more.
    events.subscribe(({ channel, args: [event] }) => {
      if (channel !== IPC.assistant.feedEvent || offers.size === 0) return;
      const { kind, terminalId } = event as { kind: string; terminalId?: string };
      if (kind !== 'terminal-exited') return;
      for (const offer of offers.values()) if (offer.terminalId === terminalId) withdraw(offer.id);
    }),
    () => {
      for (const settle of waiting.values()) settle(UNDECIDED);
    },
  ]);

  return {
    stop,
    /** To be called when the conversation can be written to. */
    tellUncertain(): void {
      for (const { action } of kept.underway) {
        const { did } = describeAssistantAction(action);
        note(() =>
          say(`_Brenvik ended in the middle of this, so it may or may not be done: ${did}._`),
        );
      }
      if (kept.underway.length > 0) note(save);
    },
    /** The tool as a model is given it. */
    withConsent(tool: AssistantTool, projectPath: string | undefined): ConversationTool {
      const { proposes, ...plain } = tool;
      return {
        ...plain,
        ...(proposes && { isProposed: true }),
        run: async (input, signal) => {
          const proposal = await proposes?.(input);
          if (proposal) return propose(deedOf(tool.name, input, projectPath, proposal), signal);
          announce(tool.name, input);
          return plain.run(input, signal);
        },
      };
    },
    /** The user has said something else in place of a decision, and the model should hear it now. */
    stopWaiting(): void {
      for (const [id, leave] of leaving) if (pending.has(id)) leave();
    },
    state: () => ({
      pendingActions: [...pending.values()].map(({ action }) => action),
      undoable: [...offers.values()].map(({ before: _, ...undo }) => undo),
    }),
    /** Two windows may press the button at once: the first one takes the proposal away. */
    resolve(id: string, isApproved: boolean): void {
      const deed = pending.get(id);
      if (!deed) return;
      pending.delete(id);
      tell({ kind: 'history' });
      if (isApproved) {
        void finish(deed);
        return;
      }
      note(save);
      waiting.get(id)?.(DECLINED);
    },
    async undo(id: string): Promise<Result> {
      const offer = offers.get(id);
      if (!offer) return failure('This can no longer be undone.');
      withdraw(id);
      const { action, before, terminalId } = offer;
      if (before) {
        try {
          await putSetting(core, window, before.name, before.value);
        } catch (error) {
          return failure(messageOf(error));
        }
      } else if (action.tool === 'type_in_terminal') {
        if (!interruptTerminal(terminalId ?? ''))
          return failure('This terminal has ended already.');
      } else {
        const client = clients.pick('ui');
        if (client) events.emitTo(client.clientId, IPC.assistant.revertAction, action);
        if (terminalId) setTimeout(() => closeTerminal(terminalId), CLOSE_MS);
      }
      note(() => say(describeAssistantAction(action).undone));
      for (const follower of followers) follower.ended(id, 'undone', 'The user has undone it.');
      return { success: true };
    },
    dismiss: withdraw,
    clear(): void {
      pending.clear();
      for (const settle of waiting.values()) settle(DECLINED);
      [...offers.keys()].forEach(withdraw);
      note(save);
    },
  };
}
export type Acts = ReturnType<typeof createActs>;
