/*
 * Writes the prompts that send an approved plan to the model step by step, and reads from each
 * reply how the step went. `planStepPrompt` asks for a closing STATUS line; `splitStatusLine`
 * finds that line again, both for the parser and for hiding it from the user. `stepStateFromReply`
 * looks at the turn's errors and changes first and at the agent's own words last. `replanPrompt`
 * turns the notes gathered this way into a request for a new plan.
 */
import type { PlanStep } from '@brenvik/shared-types';
import type { ChatMessageRecord } from '../chatMessage';

/** These providers get the whole plan with each step. The others see the progress in a sentence. */
const FULL_PLAN_PROVIDERS: readonly string[] = ['anthropic', 'zai', 'cursor', 'openai'];
const MARKS: Readonly<Record<PlanStep['status'], string>> = {
  pending: '[ ]',
  active: '[>]',
  done: '[x]',
  failed: '[!]',
  blocked: '[!]',
  skipped: '[-]',
};
export const NO_STATUS_LINE_TEXT =
  'The step ended without a STATUS line — check its reply, then resume or retry.';
export const CHANGE_DECLINED_TEXT = 'The change was declined.';

/**
 * Failed and blocked steps are not finished: they still count as open when the next step is sought
 * or the rest is planned anew.
 */
export const isFinished = ({ status }: PlanStep) => status === 'done' || status === 'skipped';

/** The first line of a text, short enough for a note. */
function firstLineClip(text: string): string | undefined {
  // Blank lines are skipped, and a text without any other line gives undefined. A line of more
  // than 160 characters is cut to 157 and an ellipsis.
  const line = text
    .split('\n')
    .map((one) => one.trim())
    .find(Boolean);
  return line && line.length > 160 ? `${line.slice(0, 157)}…` : line;
}

/**
 * Asterisks for bold or italics are allowed around the word and the state. A note needs a dash or
 * colon before it, so "STATUS: done." and "STATUS: doneish" do not match.
 */
const STATUS_LINE = /^\s*\**STATUS\**\s*:[\s*]*(done|skipped|blocked)[\s*]*(?:[—–:-]+\s*(.*))?$/i;

interface StepReport {
  readonly status?: 'done' | 'skipped' | 'blocked';
  readonly note?: string;
}

/** Takes the line with the state of the step from the end of its reply. */
function splitStatusLine(text: string): { readonly line?: string; readonly rest: string } {
  // Trailing blank lines are cut first, or they would use up the four lines in which the status
  // may stand. If several lines match, the last one counts.
  const lines = text.trimEnd().split('\n');
  const isNearEnd = (index: number) => index >= lines.length - 4;
  const index = lines.findLastIndex((line, at) => isNearEnd(at) && STATUS_LINE.test(line));
  if (index < 0) return { rest: text };
  return { line: lines[index], rest: lines.toSpliced(index, 1).join('\n') };
}

/** What the agent says at the end of a step's reply. */
export function parseStepStatus(text: string): StepReport {
  const { line, rest } = splitStatusLine(text);
  if (line === undefined) return { note: firstLineClip(text) };
  // The pattern has no `g` flag, so this second run on the same line starts at its beginning and
  // finds the groups again.
  const [, word = '', note] = STATUS_LINE.exec(line) ?? [];
  // Without a note of its own, the status gets the first line of the remaining reply: "Dug it."
  // and "STATUS: done" give the note "Dug it."
  return {
    status: word.toLowerCase() as StepReport['status'],
    note: note?.trim() || firstLineClip(rest),
  };
}

/**
 * While a reply streams in, its last line may be an unfinished status such as "STATUS: do", which
 * `STATUS_LINE` does not match yet. Without the `m` flag, `$` is the end of the whole text, so
 * earlier lines stay.
 */
const BEGUN_STATUS_LINE = /(^|\n)\s*\**STATUS\b[^\n]*$/;
/** A text of a reply as the user reads it. The plan shows the state of a step. */
export function readableReply(
  { planStep }: Pick<ChatMessageRecord, 'planStep'>,
  text: string,
  isLive = false,
): string {
  if (!planStep) return text;
  return splitStatusLine(isLive ? text.replace(BEGUN_STATUS_LINE, '') : text).rest;
}

/**
 * `index` counts from 0 and must lie within `steps`; the prompt shows it plus one. The status
 * lines asked for at the end must keep a form that `STATUS_LINE` matches.
 */
export function planStepPrompt(
  steps: readonly PlanStep[],
  index: number,
  providerId: string,
): string {
  const step = steps[index];
  const detail = step?.detail?.split('\n').map((line) => `  ${line}`) ?? [];
  return [
    `Approved plan — step ${index + 1}/${steps.length}: ${step?.title}`,
    ...detail,
    '',
    ...(FULL_PLAN_PROVIDERS.includes(providerId)
      ? wholePlan(steps, index)
      : [progressSentence(steps, index)]),
    '',
    'Do only this step. Do not start the next one; the app sends it when this one is finished.',
    "Read the files involved before changing them. When the change is made, run the project's checks that cover it if this turn can run commands, and fix what they report.",
    'Then reply in two or three lines: what you changed (files) and what you verified.',
    'End with exactly one status line, the last line of your reply:',
    'STATUS: done',
    'STATUS: skipped — <why the step is unnecessary; change nothing in that case>',
    'STATUS: blocked — <what stops it, and what you need>',
  ].join('\n');
}

const wholePlan = (steps: readonly PlanStep[], current: number) => [
  'The plan, with progress:',
  ...steps.map(({ title, status, note }, index) => {
    // The current step is marked active whatever its stored status. Notes are shown for earlier
    // steps only, so an old note on a step to be repeated is not sent.
    const mark = MARKS[index === current ? 'active' : status];
    return `${mark} ${index + 1}. ${title}${index < current && note ? ` — ${note}` : ''}`;
  }),
];
function progressSentence(steps: readonly PlanStep[], current: number): string {
  const finished = steps.flatMap((step, index) =>
    index < current && isFinished(step) ? [index + 1] : [],
  );
  const progress =
    finished.length > 0 ? `steps ${finished.join(', ')} are finished` : 'this is the first step';
  return `Progress: ${progress}; ${steps.length - current - 1} after this one.`;
}

/** How a step stands, by the reply of the turn that worked on it. */
export function stepStateFromReply(
  reply: ChatMessageRecord | undefined,
  isLive: boolean,
): { readonly status: PlanStep['status']; readonly note?: string } {
  if (isLive) return { status: 'active' };
  if (!reply) return { status: 'pending' };
  const { error, errorKind, requestedAction, proposal, approved, appliedChange } = reply;
  // Must come before the check for errors: a stopped turn can carry the error 'Stopped.', and
  // would otherwise count as failed.
  if (errorKind === 'cancelled' || error === 'Stopped.') return { status: 'pending' };
  if (error) return { status: 'failed', note: firstLineClip(error) };
  if (requestedAction?.status === 'proposed') return { status: 'active' };
  if (requestedAction?.status === 'rejected')
    return { status: 'failed', note: CHANGE_DECLINED_TEXT };
  if (requestedAction?.status === 'failed')
    return { status: 'failed', note: 'The change did not apply.' };
  // A proposal without a decision still waits for the user, whatever status the reply claims.
  if (proposal && !approved && !appliedChange) return { status: 'active' };
  // Decided, but nothing was applied: the change was put back. With a requested action, this does
  // not hold, and the reply's text decides.
  if (approved && !appliedChange && !requestedAction)
    return { status: 'failed', note: CHANGE_DECLINED_TEXT };
  const { status, note } = parseStepStatus(reply.content);
  if (status) return { status, note };
  // An applied change stands in for a missing status line, unless it has been undone.
  if (appliedChange && !appliedChange.revertedAt) return { status: 'done', note };
  return { status: 'failed', note: NO_STATUS_LINE_TEXT };
}

export function replanPrompt(steps: readonly PlanStep[]): string {
  // Numbers are given before the steps are split into two lists, so each keeps its place in the
  // old plan: with step 1 finished, the open ones begin at 2.
  const numbered = steps.map((step, index) => ({ ...step, line: `${index + 1}. ${step.title}` }));
  const finished = numbered
    .filter(isFinished)
    .map(({ line, note }) => (note ? `${line} — ${note}` : line));
  const open = numbered
    .filter((step) => !isFinished(step))
    .map(({ line, status, note }) => (note ? `${line} (${status}: ${note})` : line));
  return [
    'Re-plan the rest of this work. Look at the project as it is now.',
    finished.length > 0
      ? ['Already finished:', ...finished].join('\n')
      : 'Nothing has been finished yet.',
    ['Still to do:', ...open].join('\n'),
    'Write a new plan for the remaining work only.',
  ].join('\n\n');
}
