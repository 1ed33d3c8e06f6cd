/*
 * Checks the texts about rooms and teams, and the ids of new rooms. The cases compare whole
 * sentences, so any change of wording in the functions must be made here as well.
 */
import { STARTER_TEAM, type StaffAgent } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { partialSandboxText } from './partialSandboxText';
import { joinWithAnd, ROOM_PRESETS, teamSentence } from './presets';
import { roomIdFor } from './roomIdFor';
import { scopeLimitNotes } from './scopeLimitNotes';

// Covers the empty list, a single text without "and", and the comma that appears from three texts
// on.
test.each([
  [[], ''],
  [['one'], 'one'],
  [['one', 'two'], 'one and two'],
  [['one', 'two', 'three'], 'one, two and three'],
])('%j is read as "%s"', (texts, sentence) => expect(joinWithAnd(texts)).toBe(sentence));

// The first three presets have three, two and one person, so their order in ROOM_PRESETS matters
// here.
test('the people of a room begin a sentence', () =>
  expect(ROOM_PRESETS.slice(0, 3).map(({ team }) => teamSentence(team))).toEqual([
    'A writer, an editor and a researcher',
    'A video editor and a reviewer',
    'A company reporter',
  ]));

// The time 36 is "10" in base 36, hence the ending. A name without a Latin letter or digit falls
// back to "room", and the long name is cut after 32 characters.
test.each([
  ['Straße Café', 'strasse-cafe'],
  ['Øl & Brød', 'ol-brod'],
  ['新聞 !', 'room'],
  ['a very long name of a room which nobody needs', 'a-very-long-name-of-a-room-which'],
])('the room "%s" gets the id of "%s"', (name, slug) =>
  expect(roomIdFor(name, 36)).toBe(`space-${slug}-10`),
);

// One person can appear in two notes: under 'read', Arda and Kai can neither build nor run
// commands. Under 'run' there is nothing to tell.
test.each([
  [
    'read',
    [
      "Arda, Kai can't build here: the project is read only, so no tickets are taken.",
      "Ines can't run the app or the tests here — QA checks by reading the change.",
      'Arda, Kai may run commands, but not on this project: tests and builds are read, not run.',
    ],
  ],
  [
    'propose',
    [
      "Ines can't run the app or the tests here — QA checks by reading the change.",
      'Arda, Kai may run commands, but not on this project: tests and builds are read, not run.',
    ],
  ],
  ['run', []],
] as const)('under "%s" the team is told what it cannot do', (scope, notes) => {
  // The filter keeps the order of STARTER_TEAM, which is also the order of the names in the notes.
  // Maya is in the team but expected in none of them.
  const team = STARTER_TEAM.filter(({ id }) => ['maya', 'arda', 'kai', 'ines'].includes(id));
  expect(scopeLimitNotes(team, scope)).toEqual(notes);
});

/**
 * Makes staff with nothing but a model, which is all that partialSandboxText reads; the cast
 * covers the rest.
 */
const on = (...providers: string[]) =>
  providers.map((provider) => ({ model: { provider, model: 'm' } }) as StaffAgent);

// Passing isMac keeps the result independent of the machine that runs the test. The repeated
// 'openai' must name Codex just once.
test.each([
  [
    on('openai', 'cursor', 'openai'),
    false,
    "Codex and Cursor can't hide your credentials from the commands it runs. Off: Codex teammates can't take work here; Cursor teammates work without running commands.",
  ],
  [
    on('cursor'),
    false,
    "Cursor can't hide your credentials from the commands it runs. Off: they work without running commands.",
  ],
])('the user learns what a partial sandbox means (%#)', (team, isMac, text) =>
  expect(partialSandboxText(team, isMac)).toBe(text),
);
