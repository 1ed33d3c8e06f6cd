/*
 * Turns the checks a model has written, which arrive as unknown data, into typed command or
 * browser checks. CHECKS_FIELD tells the model the shape, but nothing here relies on its having
 * kept to it: checksIn tests the list, checkIn each entry and stepIn each browser step. The first
 * fault throws, so a partly valid list yields no checks at all.
 */
import { type Fields, fieldsOf, type VerificationCheck } from '@brenvik/shared-types';
import type { InputField } from '../../agents/hostTool';
import type { BrowserCheck } from '../../desktopServices';

const MOST_CHECKS = 6;
const MOST_STEPS = 12;
const MOST_ARGUMENTS = 40;
const LONGEST_TEXT = 500;

/** How a model says by what the work is judged. */
export const CHECKS_FIELD: InputField = {
  type: 'array',
  description: `How the result is judged when the work has ended, at most ${MOST_CHECKS}. The user sees them with the proposal. A command is a program with its arguments, without a shell. A browser check opens a page of the local dev server and must expect a text.`,
  items: {
    type: 'object',
    properties: {
      title: { type: 'string', description: '"The tests pass"' },
      executable: { type: 'string', description: '"npm"' },
      args: { type: 'array', items: { type: 'string' } },
      url: { type: 'string', description: '"http://localhost:5173/login"' },
      steps: {
        type: 'array',
        items: {
          type: 'object',
          properties: {
            kind: { type: 'string', enum: ['expect', 'click', 'type'] },
            text: { type: 'string' },
            into: { type: 'string', description: 'The field to type into.' },
          },
          required: ['kind', 'text'],
        },
      },
    },
    required: ['title'],
  },
};

/** The user approves what they read, so it holds no invisible characters. */
function plain(value: unknown, name: string): string {
  // The class \p{C} covers control and format characters, so line breaks, tabs and zero-width
  // characters are refused too. A text of exactly 500 passes, and so does an empty one.
  if (typeof value !== 'string' || value.length > LONGEST_TEXT || /\p{C}/u.test(value)) {
    throw new Error(`"${name}" of a check must be a short plain text.`);
  }
  return value;
}
function listIn(value: unknown, most: number, name: string): readonly unknown[] {
  // A list that was left out counts as empty, but null is refused below.
  if (value === undefined) return [];
  if (Array.isArray(value) && value.length <= most) return value;
  throw new Error(`"${name}" must be a list with at most ${most} entries.`);
}

function stepIn({ kind, text, into }: Fields): BrowserCheck['steps'][number] {
  const words = plain(text, 'text');
  // The field to type into is required here and ignored for the other kinds.
  if (kind === 'type') return { kind, text: words, into: plain(into, 'into') };
  if (kind === 'expect' || kind === 'click') return { kind, text: words };
  throw new Error('A step of a check is "expect", "click" or "type".');
}

function checkIn(given: Fields): VerificationCheck {
  // A blank title becomes "Check", while a missing one throws in plain.
  const title = plain(given.title, 'title').trim() || 'Check';
  // The presence of an executable decides the kind; url and steps are then not read.
  if (given.executable !== undefined) {
    const executable = plain(given.executable, 'executable').trim();
    if (!executable) throw new Error('"executable" of a check is empty.');
    const args = listIn(given.args, MOST_ARGUMENTS, 'args').map((one) => plain(one, 'args'));
    return { kind: 'command', title, executable, args };
  }
  const url = plain(given.url, 'url');
  const steps = listIn(given.steps, MOST_STEPS, 'steps').map((step) => stepIn(fieldsOf(step)));
  // Clicking and typing judge nothing by themselves. Steps that were left out end here as well.
  if (!steps.some(({ kind }) => kind === 'expect')) {
    throw new Error('A browser check must expect a text.');
  }
  return { kind: 'browser', title, url, steps };
}

/** The checks that a model has written. Throws a sentence for it. */
export const checksIn = (value: unknown): readonly VerificationCheck[] =>
  listIn(value, MOST_CHECKS, 'checks').map((one) => checkIn(fieldsOf(one)));
