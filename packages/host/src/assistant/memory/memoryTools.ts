/*
 * Gives a model its tools to read and change the profile of the user and the notes of a project. A
 * tool that writes has two steps: `proposes` returns undefined when the write may go ahead, or
 * else what the user is asked to agree to, and `run` does the write. Both start from the raw input
 * and look entries up for themselves, because the files can change while the user decides. Input
 * that does not fit ends in an error worded for the model.
 */
import { basename } from 'node:path';
import { type ContextKind, type Fields, messageOf } from '@brenvik/shared-types';
import type { HostToolAnswer } from '../../agents/hostTool';
import type { AssistantTool } from '../assistantTool';
import { openProject } from '../openProjects';
import { hasSaid } from './hasSaid';
import { asNoteText } from './noteFile';
import { PROFILE_KINDS, type Profile, type ProfileKind } from './profile';
import { CONTEXT_KINDS, type ProjectNotes, type Told } from './projectNotes';

const PROJECT = { type: 'string', description: 'Its name. Default: the one in front.' } as const;
/**
 * Tells the model the rule that `hasSaid` enforces below. It stands in the descriptions of both
 * tools that can add something.
 */
const WORDS =
  "Use whole sentences of the user, word for word. Anything else waits for the user's yes.";

/**
 * Returns the cleaned text, on one line and without comment signs. The check against the user's
 * words, the proposal and the write thus all see the same string. A text of which nothing is left
 * counts as missing.
 */
function text(input: Fields, name: string): string {
  const value = input[name];
  if (typeof value === 'string' && asNoteText(value)) return asNoteText(value);
  throw new Error(`"${name}" is missing.`);
}
/**
 * The `enum` in a tool's description does not bind the model, so the value is compared here, and
 * case counts.
 */
function kindIn<Kind extends string>(value: unknown, kinds: readonly Kind[]): Kind {
  const found = kinds.find((kind) => kind === value);
  if (found) return found;
  throw new Error(`The kinds are: ${kinds.join(', ')}.`);
}
function answerOf({ ok, detail }: Told): HostToolAnswer {
  return ok ? { text: detail } : { text: detail, isError: true };
}

interface Parts {
  readonly stateDir: string;
  readonly notes: ProjectNotes;
  readonly profile: Profile;
  /** What the user has said in the conversation. */
  readonly said: () => readonly string[];
}

/**
 * Tools that write down what later conversations start from. Models take these notes for the user's own will, so a page or
 * a file must not write them: what is not the user's words is proposed.
 */
export function memoryTools(
  { stateDir, notes, profile, said }: Parts,
  inFront: string | undefined,
): readonly AssistantTool[] {
  const project = ({ project: named }: Fields) => openProject(stateDir, named, inFront);
  // An id follows from the kind and the text. When an entry has changed since the model read it,
  // its old id usually finds nothing, and the model is told where to look.
  const entryIn = (input: Fields) => {
    const entry = notes.entries(project(input)).find(({ id }) => id === input.id);
    if (entry) return entry;
    throw new Error('There is no such entry. The ids stand in brackets before the entries.');
  };

  return [
    {
      name: 'remember_about_user',
      description: `Remembers how the user works, what they do not want again, or a fact about them, for all later conversations. ${WORDS} Call it also when they say the same thing again.`,
      input: { text: { type: 'string' }, kind: { type: 'string', enum: PROFILE_KINDS } },
      required: ['text', 'kind'],
      proposes: (input) => {
        const line = text(input, 'text');
        // Called for its error alone, so that the user is not asked about something that `run`
        // would refuse.
        kindIn(input.kind, PROFILE_KINDS);
        // A line that is already in the profile needs no second yes. `run` still adds it, which
        // counts how often it was said.
        if (profile.knows(line) || hasSaid(said(), line)) return undefined;
        return { summary: 'Remember this about you', task: line };
      },
      run: async (input) => {
        profile.add(kindIn<ProfileKind>(input.kind, PROFILE_KINDS), text(input, 'text'));
        return { text: 'Remembered.' };
      },
    },
    {
      name: 'forget_about_user',
      description: 'Forgets a line about the user.',
      input: { text: { type: 'string', description: 'The whole line, without its kind.' } },
      required: ['text'],
      // Returns a proposal in each case that does not throw, so nothing is forgotten without a
      // yes, even if the user has asked for it.
      proposes: (input) => {
        const line = text(input, 'text');
        if (!profile.knows(line)) throw new Error('There is no such line.');
        return { summary: 'Forget this about you', task: line };
      },
      run: async (input) => {
        profile.forget(text(input, 'text'), true);
        return { text: 'Forgotten.' };
      },
    },
    {
      name: 'read_project_notes',
      description:
        'The working context of a project: objectives, rules, resources, questions, notes.',
      input: { project: PROJECT },
      // Has no `proposes`, as it changes nothing.
      run: async (input) => ({ text: describeEntries(project(input), notes) }),
    },
    {
      name: 'note_for_project',
      description: `Adds an entry to the working context of a project, or changes one: what is being worked on, a standing rule, a link, an open question. ${WORDS}`,
      input: {
        text: { type: 'string' },
        kind: { type: 'string', enum: CONTEXT_KINDS },
        id: { type: 'string', description: 'The entry to change. Without it, a new one is added.' },
        project: PROJECT,
      },
      required: ['text', 'kind'],
      proposes: (input) => {
        const [line, path] = [text(input, 'text'), project(input)];
        const kind = kindIn(input.kind, CONTEXT_KINDS);
        // Only a new entry can go in without a yes, and only in the user's own words.
        if (input.id === undefined) {
          if (hasSaid(said(), line)) return undefined;
          return { summary: `Note for ${basename(path)}`, task: `${kind}: ${line}`, cwd: path };
        }
        // A change replaces something that was noted before, so it is proposed even when the new
        // words are the user's. It keeps the kind of the entry, which is why both sides of the
        // arrow show `known`.
        const { kind: known, text: before } = entryIn(input);
        const task = `${known}: ${before}\n→ ${known}: ${line}`;
        return { summary: `Change a note of ${basename(path)}`, task, cwd: path };
      },
      run: async (input) => {
        const [line, path] = [text(input, 'text'), project(input)];
        const kind = kindIn<ContextKind>(input.kind, CONTEXT_KINDS);
        // `entryIn` runs again after the yes. If the entry was edited or removed meanwhile, it
        // normally throws, and the new text does not land on something else.
        return answerOf(
          input.id === undefined
            ? notes.add(path, kind, line, 'assistant')
            : notes.edit(path, entryIn(input).id, line, 'assistant'),
        );
      },
    },
    {
      name: 'remove_project_note',
      description: 'Removes an entry of the working context that no longer holds.',
      input: { id: { type: 'string' }, project: PROJECT },
      required: ['id'],
      proposes: (input) => {
        const path = project(input);
        // The user sees the entry itself, as an id would tell them nothing.
        const { kind, text: line } = entryIn(input);
        const summary = `Remove a note of ${basename(path)}`;
        return { summary, task: `${kind}: ${line}`, cwd: path };
      },
      run: async (input) => answerOf(notes.remove(project(input), entryIn(input).id)),
    },
  ];
}

const MOST_CHARS = 20_000;

/** As a model reads them. A conversation goes on without them, but must not take them for empty. */
export function describeEntries(projectPath: string, notes: ProjectNotes): string {
  try {
    // The id in brackets is what `entryIn` expects back from the model.
    const lines = notes
      .entries(projectPath)
      .map(({ id, kind, text: words }) => `- [${id}] ${kind}: ${words}`);
    // The limit counts characters, so the last line can end in the middle. An empty list joins to
    // an empty string, which the sentence replaces.
    return lines.join('\n').slice(0, MOST_CHARS) || 'Nothing is noted yet.';
  } catch (error) {
    return `The notes cannot be read: ${messageOf(error)}`;
  }
}
