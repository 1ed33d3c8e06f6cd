/*
 * Lets a model see tracked work, add to it or change it, and run the checks of a piece. Ids and
 * states are looked up first, and an unknown one throws a message that tells the model what it can
 * write instead. `proposes` describes a step before `run` takes it, and undefined there means that
 * there is nothing to propose. Listings and check results go back through `fromOutside`, since
 * they quote programs and pages.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { type Fields, textOf, type WorkState } from '@brenvik/shared-types';
import { fromOutside } from '../../untrustedMarks';
import type { AssistantTool } from '../assistantTool';
import { asNoteText } from '../memory/noteFile';
import { globalStateOf, openProject } from '../openProjects';
import type { AssistantWork, Work } from './createWork';

/** Some agent programs give up on a tool after a minute. The checks go on. */
const PATIENCE_MS = 40_000;
/**
 * Counts pieces of work and not lines of text: one with three checks takes at least four lines.
 */
const MOST_LINES = 40;
/**
 * What a model may set by hand. States such as `blocked` or `needs_review` follow from events and
 * checks instead.
 */
const KEPT: readonly WorkState[] = ['proposed', 'ready', 'deferred', 'completed', 'cancelled'];
const ENDS: readonly WorkState[] = ['completed', 'cancelled'];

/** One line for each piece of work, as a model reads it. */
export function describeWork(items: ReturnType<AssistantWork['shown']>): string {
  const lines = items.slice(0, MOST_LINES).map((item) => {
    const { id, state, title, projectPath, evidence, updatedAt, verification } = item;
    // The end of a detail is kept, because that is where an output tells what went wrong. Of 1500
    // characters the last 600 remain.
    const results = (verification?.results ?? []).map(
      ({ passed, title: of, detail = '' }) =>
        `  ${passed ? 'PASS' : 'FAIL'} ${of}: ${detail.slice(-600)}`,
    );
    const where = projectPath ? ` in ${projectPath}` : '';
    // Sixteen characters of the ISO text reach up to the minutes. The time is in UTC.
    const when = new Date(updatedAt).toISOString().slice(0, 16);
    return [`- [${id}] ${state}: ${title}${where}, ${when}. ${evidence ?? ''}`, ...results].join(
      '\n',
    );
  });
  // Joining no lines gives an empty text, which is falsy, so the model reads a sentence instead of
  // nothing.
  return lines.join('\n') || 'Nothing is tracked.';
}

/** Tools for the work that the assistant has handed out, and for what is to be done. */
export function workTools(
  stateDir: string,
  work: AssistantWork,
  inFront: string | undefined,
): readonly AssistantTool[] {
  function itemIn({ id }: Fields): Work {
    const found = work.find(String(id));
    if (found) return found;
    throw new Error('There is no such work. Its id stands in brackets in `tracked_work`.');
  }
  // Returns the entry from `KEPT` and not the input, which turns an unknown value into a
  // `WorkState` without a cast.
  function stateIn({ state }: Fields): WorkState {
    const found = KEPT.find((one) => one === state);
    if (found) return found;
    throw new Error(`You can set: ${KEPT.join(', ')}.`);
  }

  return [
    {
      name: 'tracked_work',
      description:
        'What you have handed out to chats, agents and commands, how it ended and what its checks found, and what is still to be done.',
      input: {},
      run: async () => ({ text: fromOutside('tracked work', describeWork(work.shown())) }),
    },
    {
      name: 'track_work',
      description:
        'Keeps something that is to be done, or changes its state: "ready" to begin, "deferred" for later, "proposed" when the user has not decided. "completed" and "cancelled" only when the user says so.',
      input: {
        title: { type: 'string', description: 'For something new.' },
        id: { type: 'string', description: 'For what is tracked already.' },
        state: { type: 'string', enum: KEPT },
        project: { type: 'string', description: 'Its name. Default: the one in front.' },
      },
      required: ['state'],
      proposes: (input) => {
        const state = stateIn(input);
        // Setting `ready`, `deferred` or `proposed` needs no proposal. An ending state does, and
        // it needs the id of an existing piece, so `itemIn` throws when there is just a title.
        if (!ENDS.includes(state)) return undefined;
        const { title, projectPath } = itemIn(input);
        const summary = state === 'completed' ? 'Mark as done' : 'Drop';
        return { summary, task: title, cwd: projectPath };
      },
      run: async (input) => {
        const state = stateIn(input);
        // An id means a change to that piece, and a title given beside it is ignored.
        if (input.id !== undefined) {
          const { id, title } = itemIn(input);
          work.update(id, state, 'Changed by the assistant.');
          return { text: `"${title}" is ${state}.` };
        }
        const title = asNoteText(textOf(input.title) ?? '');
        if (!title) throw new Error('"title" is missing.');
        const isOpen = globalStateOf(stateDir).openProjectPaths.length > 0;
        // `openProject` is asked only while some project is open. Otherwise the piece is kept
        // without one.
        const project = isOpen ? openProject(stateDir, input.project, inFront) : undefined;
        return { text: `Tracked as [${work.add(title, state, project)}].` };
      },
    },
    {
      name: 'run_checks',
      description:
        'Runs the checks of work that has ended, for example after a failure was mended.',
      input: { id: { type: 'string' } },
      required: ['id'],
      proposes: (input) => {
        const { title, checks, folder } = itemIn(input);
        if (!checks?.length) throw new Error('This work has no checks.');
        // The proposal carries the checks themselves, so it holds what would run and not just a
        // title.
        const action = { checks };
        return { summary: 'Run the checks of your work', task: title, cwd: folder, action };
      },
      run: async (input) => {
        const { id } = itemIn(input);
        // Checks that need longer than 40 seconds lose the race but are not cancelled, and the
        // answer shows the piece as it stands. With `ref: false` the timer does not keep the
        // process alive.
        await Promise.race([work.check(id), wait(PATIENCE_MS, undefined, { ref: false })]);
        // Read after the race, so that results which have arrived by then are included.
        const [found] = work.shown().filter((one) => one.id === id);
        return { text: fromOutside('the checks', found ? describeWork([found]) : '') };
      },
    },
  ];
}
