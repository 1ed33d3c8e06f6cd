/*
 * Holds the presets for new rooms and the hints that explain each scope, along with two helpers
 * that turn a team into a sentence. A preset is plain data: its name, purpose, scope and web
 * setting can be copied into the form, while its team is described to the user by the labels.
 * teamSentence joins those labels and makes the first letter a capital, so "an editor" becomes "An
 * editor".
 */
import type { ProjectGrant } from '@brenvik/shared-types';

/**
 * Taken from the stored record, so a scope added there makes the compiler ask for a hint in both
 * tables below.
 */
type Scope = ProjectGrant['scope'];

/**
 * The label must begin with a lower-case "a" or "an": teamSentence capitalises only a leading "a"
 * and adds no article.
 */
interface RoomPerson {
  readonly role: string;
  readonly skill?: string;
  /** As it stands in a sentence: "a writer". */
  readonly label: string;
}
/**
 * The name is also the key by which RoomFields finds the preset, so no two may share one. A
 * purpose beyond MAX_PURPOSE would be cut when the room is saved.
 */
export interface RoomPreset {
  readonly name: string;
  readonly purpose: string;
  readonly scope: Scope;
  readonly web: boolean;
  readonly team: readonly RoomPerson[];
}

/**
 * Shared by several presets, so a change of the label shows on each of their cards.
 */
const EDITOR: RoomPerson = { role: 'editor', label: 'an editor' };
const RESEARCHER: RoomPerson = { role: 'researcher', label: 'a researcher' };

/** What a new room can start from. */
export const ROOM_PRESETS: readonly RoomPreset[] = [
  {
    name: 'Newsroom',
    purpose: 'A news digest every morning',
    scope: 'propose',
    web: true,
    team: [{ role: 'writer', label: 'a writer' }, EDITOR, RESEARCHER],
  },
  {
    name: 'Studio',
    purpose: 'Video editing',
    scope: 'run',
    web: false,
    team: [
      { role: 'video', label: 'a video editor' },
      { role: 'reviewer', label: 'a reviewer' },
    ],
  },
  {
    name: 'Reports',
    purpose: 'Daily company status report',
    scope: 'propose',
    web: false,
    team: [{ role: 'reporter', label: 'a company reporter' }],
  },
  {
    name: 'Research',
    purpose: 'Research on the web, written up with sources',
    scope: 'propose',
    web: true,
    team: [RESEARCHER, EDITOR],
  },
  {
    name: 'Agencies',
    purpose: 'Working with our ad agencies',
    scope: 'propose',
    web: true,
    team: [{ role: 'liaison', label: 'an agency liaison' }],
  },
  {
    name: 'Social',
    purpose: 'Posts for our accounts, written and ready to share',
    scope: 'propose',
    web: true,
    team: [
      { role: 'specialist', skill: 'social media posts', label: 'a social media writer' },
      EDITOR,
    ],
  },
  {
    name: 'Translation',
    purpose: 'Our documents and copy in other languages',
    scope: 'propose',
    web: false,
    team: [{ role: 'specialist', skill: 'translation', label: 'a translator' }, EDITOR],
  },
  {
    name: 'Support',
    purpose: 'Replies to customer emails and an FAQ',
    scope: 'propose',
    web: false,
    team: [{ role: 'specialist', skill: 'customer support writing', label: 'a support writer' }],
  },
];

/**
 * Starts with a space because it is appended directly to the full stop of the 'run' hints.
 */
const SANDBOXED = ' Commands run sandboxed, away from your files, network and keys.';

/**
 * For code projects, where 'propose' means changes that wait in the inbox.
 */
export const SCOPE_HINTS: Readonly<Record<Scope, string>> = {
  read: 'They read the code and report. Nothing changes — nobody builds here.',
  propose:
    'They write changes; each one comes to your inbox and waits for your OK. Tests and the app are read, not run.',
  run: `They also run tests, builds and the app (QA tries changes in it). Still nothing lands without your OK.${SANDBOXED}`,
};

/**
 * For rooms the same scopes read differently: 'propose' makes files in the room, and 'run' is
 * about tools instead of tests and builds.
 */
export const ROOM_SCOPE_HINTS: Readonly<Record<Scope, string>> = {
  read: 'They only read and report back. Nothing is kept in the room.',
  propose: 'They make files in the room (reports, drafts, edits) and send you a report each time.',
  run: `They also run tools there (a video tool, a script). Every run is kept and can be taken back.${SANDBOXED}`,
};

/** "a writer, an editor and a researcher" */
export function joinWithAnd(texts: readonly string[]): string {
  // An empty list has no last text and gives an empty string; a single text comes back unchanged.
  const last = texts.at(-1) ?? '';
  return texts.length > 1 ? `${texts.slice(0, -1).join(', ')} and ${last}` : last;
}

/** The people of a room, as the beginning of a sentence. */
export const teamSentence = (team: readonly RoomPerson[]) =>
  joinWithAnd(team.map(({ label }) => label)).replace(/^a/, 'A');
