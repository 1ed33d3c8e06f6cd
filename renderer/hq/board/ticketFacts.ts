/*
 * Turns the details of a ticket into rows of name and text, in a fixed order: where the code is,
 * then tests, review and QA. A part that is absent adds no row, so a ticket without any of them
 * gives an empty list. Agent ids become names through `byId`.
 */
import type { StaffAgent, TicketDetail } from '@brenvik/shared-types';

type FactTone = 'success' | 'warn' | 'danger';
export interface Fact {
  readonly name: string;
  readonly text: string;
  readonly tone?: FactTone;
  /** Shown like code. */
  readonly isCode?: boolean;
  readonly tip?: string;
}

const COMMIT_CHARS = 10;

/** What is known of the work on a ticket, in rows. */
export function factsOf(
  { branch, worktree, base, tests, review, qa }: TicketDetail,
  byId: (id: string) => StaffAgent | undefined,
): readonly Fact[] {
  // An id that `byId` does not know is shown as it is. Without an id the result is undefined, and
  // the caller puts a general word there.
  const nameOf = (id: string | undefined) => (id && byId(id)?.name) || id;
  const code = (name: string, text: string | undefined, tip?: string): readonly Fact[] =>
    text ? [{ name, text, isCode: true, tip }] : [];
  const facts: Fact[] = [
    ...code('Branch', branch),
    ...code('Worktree', worktree, worktree),
    ...code('Started from', base?.slice(0, COMMIT_CHARS)),
  ];
  // Without a command the tests count as not run, whatever `ok` says.
  if (tests)
    facts.push(
      tests.command
        ? {
            name: 'Tests',
            text: `${tests.ok ? 'Passed' : 'Failing'} · ${tests.command}`,
            tone: tests.ok ? 'success' : 'danger',
          }
        : { name: 'Tests', text: `Not run — ${tests.note ?? ''}`, tone: 'warn' },
    );
  // For a skipped review the first comment serves as the reason. Otherwise all are joined, as in
  // "Maya: approved — one · two".
  if (review) {
    const { verdict, by, comments = [] } = review;
    const result = `${nameOf(by) ?? 'Reviewer'}: ${verdict === 'approve' ? 'approved' : 'asked for changes'}`;
    facts.push(
      verdict === 'skipped'
        ? { name: 'Review', text: `Not reviewed — ${comments[0] ?? ''}`, tone: 'warn' }
        : {
            name: 'Review',
            text: comments.length > 0 ? `${result} — ${comments.join(' · ')}` : result,
          },
    );
  }
  // Any verdict besides "pass" and "skipped" is shown as a failure, with the note as its text.
  // Unlike in the review, an unknown id becomes "QA" here.
  if (qa) {
    const { verdict, by, note = '', unverified } = qa;
    const isPassed = verdict === 'pass';
    facts.push(
      verdict === 'skipped'
        ? { name: 'QA', text: `Skipped — ${note}`, tone: 'warn' }
        : {
            name: 'QA',
            text: `${(by && byId(by)?.name) || 'QA'}: ${isPassed ? 'passed' : note}`,
            tone: isPassed ? 'success' : 'danger',
          },
    );
    // Stands in a row of its own, so it is seen even when QA has passed.
    if (unverified) facts.push({ name: 'Not checked', text: unverified, tone: 'warn' });
  }
  return facts;
}
