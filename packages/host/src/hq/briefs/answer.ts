import { textOf } from '@brenvik/shared-types';
import { recordOf } from '../../agents/program/startProgram';
import type { AgentAction, AgentAnswer } from '../askAgent';

/** How every answer looks, whoever gives it. */
export const answerForm = (...examples: readonly object[]) =>
  `End with one JSON record and write nothing after it. "reply" is read by people: say in a few plain sentences what you did or found. Use only the actions shown here.

${examples.map((example) => JSON.stringify(example)).join('\n\nor\n\n')}`;

export const ASK_USER = {
  reply: 'I need to know one thing first.',
  actions: [{ type: 'ask_user', question: 'Should old links go on working?' }],
};

type Read = { readonly answer: AgentAnswer; readonly isBroken?: true };

/** A model that repeats itself begins a hundred thousand records. Reading each to the end would hold up the service. */
const MOST_STARTS = 5;

/** Where a record that reaches to the end of the text could begin, the longest one first. */
function recordStarts(text: string): number[] {
  return [...text.matchAll(/\{\s*"(?:reply|actions)"/g)]
    .slice(-MOST_STARTS)
    .map(({ index }) => index);
}

function actionOf(value: unknown): AgentAction[] {
  const action = recordOf(value);
  return typeof action.type === 'string' ? [action as AgentAction] : [];
}

/** Reads a text with one record at its end. A text without a record is a reply. */
export function readAnswer(text: string): Read {
  const starts = recordStarts(text);
  const end = text.lastIndexOf('}') + 1;
  for (const start of starts) {
    let record: ReturnType<typeof recordOf>;
    try {
      record = recordOf(JSON.parse(text.slice(start, end)));
    } catch {
      continue;
    }
    const before = text.slice(0, start).replace(/```(?:json)?\s*$/i, '');
    const reply = textOf(record.reply)?.trim() || before.trim();
    const actions = Array.isArray(record.actions) ? record.actions.flatMap(actionOf) : [];
    return { answer: { reply, actions } };
  }
  const answer = { reply: text.trim(), actions: [] };
  return starts.length > 0 ? { answer, isBroken: true } : { answer };
}

export const actionsOf = ({ actions }: AgentAnswer, type: string): readonly AgentAction[] =>
  actions.filter((action) => action.type === type);

/** The texts of a list that a model has written, each on its own line and of a length that people read. */
export const textsOf = (value: unknown, most = 20): readonly string[] =>
  (Array.isArray(value) ? value : [value])
    .flatMap((text) => textOf(text)?.trim() || [])
    .slice(0, most)
    .map((text) => text.slice(0, 4000));

/** What the person wants to know from the user before it goes on. */
export function questionOf(answer: AgentAnswer): string | undefined {
  const [question] = actionsOf(answer, 'ask_user').flatMap((action) => textsOf(action.question));
  return question;
}
