/*
 * Checks which tag an agent gets and how a duration is put into words. The helper builds an office
 * in which only kai has a view, and reduces kai's tag to kind, state and text. The tags are
 * computed while the table is built, so the tests themselves only compare.
 */
import {
  type CrewMessage,
  initialOfficeState,
  type OfficeAgentView,
  STARTER_TEAM,
} from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { floorTags, formatDurationWords } from './floorTags';

const MODEL = { provider: 'anthropic', model: 'm1' };
/**
 * A fixed clock keeps the durations exact: a run since NOW - 9000 has lasted 9 s.
 */
const NOW = 10_000_000;
const MINUTE = 60_000;

const says = (from: string, to: string, body: string): CrewMessage => ({
  ...{ id: body, from, to, kind: 'message', body, ts: 0 },
});
function tagOfKai(
  view: Partial<OfficeAgentView>,
  messages: readonly CrewMessage[] = [],
  waiting?: string,
) {
  // The row's fields are spread over this idle view, so a row names only what differs from
  // somebody at rest.
  const kai = { id: 'kai', phase: 'idle', tokens: 0, costUsd: 0, since: 0, model: MODEL } as const;
  const office = {
    ...{ ...initialOfficeState(STARTER_TEAM), messages },
    agents: { kai: { ...kai, ...view } },
  };
  const tags = floorTags({
    ...{ office, roster: STARTER_TEAM, cursor: NOW },
    waiting: new Map(waiting ? [['kai', waiting]] : []),
  });
  const tag = tags.find(({ id }) => id === 'kai');
  return tag && [tag.kind, tag.state, tag.text];
}

/**
 * The marks and the line break are there to show that a tag carries plain text on one line.
 */
const talking = { text: '**Ready**: see `tides.ts`\n> now', since: 0 };
const answers = ['One', 'Two', 'Three'].map((body) => says('kai', 'user', body));
/**
 * 200 letters and spaces follow the heading mark; the tag keeps 80 of them, which is 'long ' 16
 * times.
 */
const question = says('user', 'kai', `# ${'long '.repeat(40)}`);
const edits = { phase: 'editing', detail: 'src/tides.ts' } as const;
const fallback = { from: MODEL, to: { provider: 'openai', model: 'm2' }, reason: 'HTTP 429' };

// The row with three answers holds seven messages with the user's at index 3, so 7 - 1 - 3 = 3;
// the older answers do not count. The failed agent has an open question and still gets no tag,
// because that phase is neither resting nor working.
test.each<[string, ReturnType<typeof tagOfKai>, ReturnType<typeof tagOfKai>]>([
  [
    'needs the user, whatever else happens',
    tagOfKai({ ...edits, talking }, [], 'Which size?'),
    ['you', 'Needs you', 'Which size?'],
  ],
  [
    'has answered once',
    tagOfKai({ talking }, [question, ...answers.slice(0, 1)]),
    ['talk', '💬', 'Ready: see tides.ts now'],
  ],
  [
    'has said three things since the user wrote',
    tagOfKai({ talking }, [...answers, question, ...answers]),
    ['talk', '💬 3', 'Ready: see tides.ts now'],
  ],
  [
    'has not answered yet',
    tagOfKai({}, [...answers, question]),
    ['talk', 'Writing to you…', 'long '.repeat(16)],
  ],
  [
    'works',
    tagOfKai({ ...edits, since: NOW, runSince: NOW - 2.5 * MINUTE }),
    ['work', 'Editing · 2 min', 'src/tides.ts'],
  ],
  [
    'works with another model',
    tagOfKai({ ...edits, since: NOW - 9000, fallback }),
    ['work', 'Editing · 9 s · on m2', 'Claude limit reached — trying m2'],
  ],
  ['rests', tagOfKai({ phase: 'done' }, answers), undefined],
  ['has failed', tagOfKai({ phase: 'failed' }, [question]), undefined],
  ['is paused', tagOfKai({ phase: 'paused' }), undefined],
])('the tag of somebody who %s', (_what, tag, expected) => expect(tag).toEqual(expected));

// Durations are rounded down, and a negative one counts as zero.
test.each([
  [-5, '0 s'],
  [59_999, '59 s'],
  [60_000, '1 min'],
  [65 * MINUTE, '1 h 5 min'],
])('%d ms are "%s"', (ms, words) => expect(formatDurationWords(ms)).toBe(words));
