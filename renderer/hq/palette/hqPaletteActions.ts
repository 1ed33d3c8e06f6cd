/*
 * Lists what can be done in the company as plain actions, each with an id, a title and a function
 * to run. Building the list does nothing by itself; the calls to hqActions happen when an action
 * is run or its text is sent. The waiting things come first, each turned into one or more actions
 * by its type, followed by places, people, projects and the company. The part of an id before the
 * colon tells the kind, and waitingCount relies on it.
 */
import {
  type HqCompany,
  type InboxDecision,
  type InboxItem,
  isResting,
  type OfficeState,
  type StaffAgent,
} from '@brenvik/shared-types';
import { setAppMode } from '../../app/appMode';
import { dispatchAppCommand } from '../../app/commandBus';
import { askToConfirm } from '../../app/dialogs/askToConfirm';
import { wordsOf } from '../inbox/inboxItems';
import { type WaitingEntry, waitingEntries } from '../inbox/waitingEntries';
import { projectAreaId } from '../office/plan/officePlan';
import { hqActions } from '../store/hqActions';
import { plainLine, truncateText } from '../store/labels';
import { loadHiddenStopped } from '../store/waiting';
import type { PaletteEntry } from './paletteMatches';

/** Asks for a text in place of the list. */
export interface PalettePrompt {
  readonly prompt: string;
  readonly send: (text: string) => void;
}
interface PaletteAction extends PaletteEntry {
  readonly id: string;
  readonly run: () => unknown;
  /** Asked for before anything is done. */
  readonly asks?: PalettePrompt;
}

/**
 * HqPalette names these same fields as the dependencies of its memo. One added here has to be
 * added there, or the list goes stale.
 */
interface PaletteSource {
  readonly company: HqCompany;
  readonly roster: readonly StaffAgent[];
  readonly office: OfficeState;
  readonly decisions: Readonly<Record<string, InboxDecision>>;
  readonly pausedAll: boolean;
  readonly multiWindow: boolean;
}

/**
 * The group is left out here and filled in when the groups are joined.
 */
type Action = Omit<PaletteAction, 'group'>;

/** Everything that can be done in the company, what waits for the user first. */
export function hqPaletteActions(source: PaletteSource): readonly PaletteAction[] {
  // The order here is the order of the rows.
  const groups: readonly (readonly [string, readonly Action[]])[] = [
    ['Waiting for you', waitingEntries(source, loadHiddenStopped()).flatMap(actionsOfWaiting)],
    ['Go to', [editorAction('chat', 'Chat'), editorAction('terminal', 'Terminal')]],
    ['People', peopleActions(source)],
    ['Projects', projectActions(source)],
    ['Company', companyActions(source)],
  ];
  // Hints may come from longer texts such as a question's body, so they are made plain and cut
  // here, in one place. A missing hint stays missing.
  return groups.flatMap(([group, actions]) =>
    actions.map((action) => ({
      ...{ ...action, group },
      hint: action.hint && truncateText(plainLine(action.hint)),
    })),
  );
}

/** Each thing that waits has one action of these kinds, besides others. */
const SETTLES = /^(?:answer|hire|apply|read|reply|retry):/;
/**
 * Counts things, not rows: a patch gives apply, decline and diff, of which only apply matches. A
 * new kind of waiting thing needs exactly one id with a prefix from the pattern.
 */
export const waitingCount = (actions: readonly PaletteAction[]) =>
  actions.filter(({ id }) => SETTLES.test(id)).length;

function actionsOfWaiting(entry: WaitingEntry): readonly Action[] {
  switch (entry.type) {
    case 'item':
      // Without a known agent, the id is shown in place of the name.
      return itemActions(entry.item, entry.agent?.name ?? entry.item.agentId);
    case 'talk': {
      const { id, name } = entry.agent;
      return [
        {
          ...{ id: `reply:${id}`, title: `Reply to ${name}`, meta: 'answered you' },
          ...{ hint: entry.text, run: () => hqActions.talkWith(id) },
        },
        {
          ...{ id: `ok:${id}`, title: `OK, thanks — ${name}`, meta: 'they go back' },
          run: () => hqActions.endChat(id),
        },
      ];
    }
    case 'stopped': {
      const { id, key, title } = entry.ticket.ref;
      return [
        {
          ...{ id: `retry:${id}`, title: `Restart stopped ticket ${key}`, hint: title },
          ...{ meta: entry.projectName, run: () => hqActions.retryTicket(id) },
        },
      ];
    }
  }
}

/**
 * The order of the checks matters: questions first, then hirings, known by the start of their id,
 * then patches. What is left gets a row for reading and is settled with the words from wordsOf.
 */
function itemActions(item: InboxItem, meta: string): readonly Action[] {
  const { id, kind, title, summary: hint, body } = item;
  const words = wordsOf(item);
  // Returns a function, so nothing is decided while the list is being built.
  const decide = (decision: 'applied' | 'declined') => () => hqActions.decide(id, decision);
  const open = () => hqActions.openInboxItem(id);
  // "Hire · Emre, iOS engineer"
  const subject = title.replace(/^[^·]+·\s*/, '');

  if (kind === 'question') {
    // The question itself goes into the label of the field, cut to 120 characters, since the list
    // is gone by then.
    const prompt = `Answer ${meta}: ${truncateText(plainLine(body), 120)}`;
    const send = (text: string) => void hqActions.answer(id, text);
    const asks = { prompt, send };
    // The palette goes by asks and leaves run alone; run would open the question in the inbox.
    return [{ id: `answer:${id}`, title: `Answer ${meta}`, hint: body, run: open, asks }];
  }
  if (id.startsWith('inbox-hire-'))
    return [
      { id: `hire:${id}`, title: `Hire — ${subject}`, meta, hint, run: decide('applied') },
      { id: `nohire:${id}`, title: `Decline hiring — ${subject}`, meta, run: decide('declined') },
    ];
  if (kind === 'patch')
    return [
      { id: `apply:${id}`, title: `Apply — ${title}`, meta, hint, run: decide('applied') },
      { id: `decline:${id}`, title: `Decline — ${title}`, meta, run: decide('declined') },
      { id: `diff:${id}`, title: `Look at the change — ${title}`, meta, run: open },
    ];

  const read = { id: `read:${id}`, title: `Read — ${title}`, meta, hint, run: open };
  // The title may begin with its own verb, so the subject is used: "Let go · Taro, DevOps
  // engineer" becomes "Let go — Taro, DevOps engineer".
  const done = { id: `done:${id}`, title: `${words.yes} — ${subject}`, meta };
  // Something that is only to be read has nothing to decline. Marking it as read is sent as
  // applied.
  if (words.isToRead) return [read, { ...done, run: decide('applied') }];
  /** To let somebody go, or to hire a whole team, takes more than one press of Enter. */
  async function decideAfterQuestion() {
    // Reads, for instance, "Taro, DevOps engineer: let go?", with "Let go" on the button.
    const question = { title: `${subject}: ${words.yes.toLowerCase()}?`, action: words.yes };
    // Without a yes nothing is sent, and the item goes on waiting.
    if (await askToConfirm({ ...question, message: hint ?? '' })) await decide('applied')();
  }
  // Only the yes of a weighty item asks back; declining takes effect at once.
  return [
    read,
    { ...done, run: words.isWeighty ? decideAfterQuestion : decide('applied') },
    { id: `decline:${id}`, title: `${words.no} — ${subject}`, meta, run: decide('declined') },
  ];
}

/** Of the user's own projects. Without one that is open, the editor comes to the front. */
const editorAction = (view: string, title: string): Action => ({
  ...{ id: `go:${view}`, title, meta: 'editor' },
  run: () => dispatchAppCommand(`view.${view}`) || setAppMode('editor'),
});

/**
 * The assistant comes first and the others keep the order of the roster. Somebody with no entry in
 * the office state is judged as idle.
 */
function peopleActions({ roster, office }: PaletteSource): readonly Action[] {
  const isAssistant = ({ position }: StaffAgent) => position === 'assistant';
  const assistant = roster.find(isAssistant);
  const others = roster.filter((agent) => agent !== assistant);
  return [...(assistant ? [assistant] : []), ...others].map(({ id, name, role }) => ({
    ...{ id: `talk:${id}`, title: `Talk to ${name}`, hint: role },
    meta: isResting(office.agents[id]?.phase ?? 'idle') ? undefined : 'busy',
    run: () => hqActions.talkWith(id),
  }));
}

/**
 * Each id carries the project's id, which keeps the rows of several projects apart. A project that
 * may only be read gets no row for a new ticket.
 */
const projectActions = ({ company }: PaletteSource): readonly Action[] =>
  company.grants.flatMap(({ projectId: id, name, scope }) => [
    {
      ...{ id: `open:${id}`, title: `Open ${name}`, meta: 'room' },
      run() {
        // Selecting goes by the project's id, while the camera's focus needs the id of its area on
        // the plan.
        hqActions.selectProject(id);
        hqActions.focusArea(projectAreaId(id));
      },
    },
    { id: `board:${id}`, title: `Board — ${name}`, run: () => hqActions.showBoard(id) },
    ...(scope === 'read'
      ? []
      : [
          {
            ...{ id: `ticket:${id}`, title: `New ticket — ${name}` },
            run: () => hqActions.openTicket(id),
          },
        ]),
    {
      ...{ id: `settings:${id}`, title: `Team & settings — ${name}` },
      run: () => hqActions.openGrant(id),
    },
  ]);

/**
 * These ids have no colon, so even the plain "hire" is not counted as waiting.
 */
const companyActions = ({ multiWindow, pausedAll }: PaletteSource): readonly Action[] => [
  { id: 'inbox', title: 'Inbox', run: () => hqActions.setPanel('inbox') },
  { id: 'boardall', title: 'Board — all projects', run: () => hqActions.setPanel('work') },
  { id: 'channel', title: 'Team chat', run: () => hqActions.setPanel('channel') },
  { id: 'hire', title: 'Hire someone', run: () => hqActions.openWizard(true) },
  { id: 'project', title: 'Add a project', run: () => hqActions.openGrant() },
  {
    ...{ id: 'floor', title: 'Show the whole floor' },
    run() {
      // Only the board gives way to the floor; another stage stays as it is. The null then takes
      // the focus off any single area.
      if (hqActions.getStage() === 'board') hqActions.setStage('floor');
      hqActions.focusArea(null);
    },
  },
  {
    id: 'windows',
    title: multiWindow ? 'One window at a time' : 'Allow several windows at once',
    meta: multiWindow ? 'several are allowed now' : 'one at a time now',
    // The title names what a press will do, and the meta text how things stand now.
    run: () => hqActions.setMultiWindow(!multiWindow),
  },
  {
    id: 'pause',
    title: pausedAll ? 'Resume all' : 'Pause all',
    meta: pausedAll ? 'everything is paused' : undefined,
    run: hqActions.togglePauseAll,
  },
];
