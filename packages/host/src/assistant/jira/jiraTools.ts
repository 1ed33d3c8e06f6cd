/*
 * Offers the model three tools over the Jira client: one reads an issue, the other two change it.
 * Those two also have proposes, which checks the input and words what the user is asked; run does
 * the work after a yes and checks the same input again. What was written in Jira goes back to the
 * model through fromOutside.
 */
import { type Fields, textOf } from '@brenvik/shared-types';
import { fromOutside } from '../../untrustedMarks';
import type { AssistantTool } from '../assistantTool';
import { issueKey, type Jira } from './jiraSite';

const ISSUE = { type: 'string', description: '"SHOP-12"' } as const;
const LONGEST_COMMENT = 10_000;

/**
 * Measured after trimming, and refused rather than cut, so that the user never agrees to a text
 * that is posted only in part.
 */
function text(input: Fields, name: string): string {
  const value = textOf(input[name])?.trim();
  if (!value) throw new Error(`"${name}" is missing.`);
  if (value.length > LONGEST_COMMENT) throw new Error(`"${name}" is too long.`);
  return value;
}

/** Tools for the user's Jira. Without an account they are not offered. */
export function jiraTools(jira: Jira): readonly AssistantTool[] {
  if (!jira.isConnected()) return [];

  /** By the name of the state that the issue shall have. */
  async function stepTo(input: Fields, signal: AbortSignal) {
    const key = issueKey(input.issue);
    const wanted = text(input, 'state').toLowerCase();
    const steps = await jira.steps(key, signal);
    // Case does not count: "in progress" finds "In Progress". If nothing matches, the error lists
    // the states within reach so that the model can choose again, and it is marked because people
    // in Jira named those states.
    const step = steps.find(({ to }) => to.toLowerCase() === wanted);
    if (step) return { key, ...step };
    const names = steps.map(({ to }) => JSON.stringify(to)).join(', ') || 'no other state';
    throw new Error(fromOutside('Jira', `${key} can go to: ${names}.`));
  }

  return [
    {
      name: 'read_issue',
      description: 'A Jira issue with its description and its last comments.',
      input: { issue: ISSUE },
      required: ['issue'],
      run: async ({ issue }, signal) => {
        const key = issueKey(issue);
        return { text: fromOutside(key, await jira.read(key, signal)) };
      },
    },
    {
      name: 'comment_on_issue',
      description: 'Writes a comment on a Jira issue, in the name of the user.',
      input: { issue: ISSUE, text: { type: 'string' } },
      required: ['issue', 'text'],
      // Both helpers throw on bad input, so a wrong key or an empty text fails before the user is
      // asked anything.
      proposes: (input) => ({
        ...{ summary: `Comment on ${issueKey(input.issue)}`, task: text(input, 'text') },
        warning: 'Others will read it under your name.',
      }),
      run: async (input, signal) => {
        const key = issueKey(input.issue);
        await jira.comment(key, text(input, 'text'), signal);
        return { text: `The comment stands on ${key}.` };
      },
    },
    {
      name: 'move_issue',
      description: 'Moves a Jira issue into another state, for example "In Progress".',
      input: { issue: ISSUE, state: { type: 'string' } },
      required: ['issue', 'state'],
      proposes: async (input) => {
        // No signal is handed to proposes, so it brings its own limit.
        const { key, to } = await stepTo(input, AbortSignal.timeout(20_000));
        return { summary: `Move ${key}`, task: `${key} → ${to}` };
      },
      run: async (input, signal) => {
        // The step is looked up anew, since the issue may have moved while the proposal waited. If
        // the state is out of reach by now, this throws and nothing is changed.
        const { key, id, to } = await stepTo(input, signal);
        await jira.move(key, id, signal);
        return { text: `${key} is now ${JSON.stringify(to)}.` };
      },
    },
  ];
}
