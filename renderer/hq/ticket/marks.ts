/*
 * Turns the tests, review and QA results of a ticket into marks with a tone and a text, and sums
 * up several tickets in one phrase. marksOf makes a mark only for a result that is there, in the
 * order tests, review, QA. checkedWords reads just the id and tone of those marks, so the tones
 * decide what a finished change is called.
 */
import type { StaffAgent, TicketDetail } from '@brenvik/shared-types';

/** The result of one check of a ticket. */
export interface Mark {
  readonly id: 'tests' | 'review' | 'qa';
  readonly label: string;
  readonly tone: 'ok' | 'bad' | 'skip';
  /** What the check has said. */
  readonly text: string;
}

export type FindAgent = (id: string) => StaffAgent | undefined;

export function marksOf({ tests, review, qa }: TicketDetail, byId: FindAgent): readonly Mark[] {
  // A missing id, an unknown agent and an empty name all fall back to the role.
  const nameOf = (id: string | undefined, role: string) => (id && byId(id)?.name) || role;
  const marks: Mark[] = [];
  if (tests) {
    const { command, ok, output, note = '' } = tests;
    // Used only when there is a command; without one the mark is skip, whatever ok says.
    const result = `${ok ? 'Passed' : 'Failing'} — ${command}${output ? `\n\n${output}` : ''}`;
    marks.push({
      id: 'tests',
      label: 'Tests',
      tone: command ? (ok ? 'ok' : 'bad') : 'skip',
      text: command ? result : `Not run — ${note}`,
    });
  }
  if (review) {
    const { verdict, by, comments = [] } = review;
    // Verdicts other than approve and skipped come out as bad.
    const isApproved = verdict === 'approve';
    const isSkipped = verdict === 'skipped';
    const result = `${nameOf(by, 'Reviewer')} ${isApproved ? 'approved it' : 'asked for changes'}`;
    marks.push({
      id: 'review',
      label: 'Review',
      tone: isSkipped ? 'skip' : isApproved ? 'ok' : 'bad',
      text: isSkipped ? `Not reviewed — ${comments[0] ?? ''}` : [result, ...comments].join('\n\n'),
    });
  }
  if (qa) {
    const { verdict, by, note = '', checks = [] } = qa;
    const isPassed = verdict === 'pass';
    const isSkipped = verdict === 'skipped';
    // The filter below drops an empty note, so that it leaves no blank line.
    const lines = [
      `${nameOf(by, 'QA')} ${isPassed ? 'passed it' : 'found a bug'}`,
      note,
      ...checks.map(({ command, ok }) => `${ok ? '✓' : '✗'} ${command}`),
    ];
    marks.push({
      id: 'qa',
      label: 'QA',
      tone: isSkipped ? 'skip' : isPassed ? 'ok' : 'bad',
      text: isSkipped ? `Skipped — ${note}` : lines.filter(Boolean).join('\n'),
    });
  }
  return marks;
}

/** What a finished change has behind it. Small changes and projects without tests leave checks out. */
export function checkedWords(details: readonly TicketDetail[]): string {
  const marks = details.flatMap((detail) => marksOf(detail, () => undefined));
  // A project may have no reviews at all, and then there is no mark.
  const isDone = (...ids: readonly Mark['id'][]) =>
    marks.some(({ id, tone }) => ids.includes(id) && tone !== 'skip');
  // One mark that is not skip is enough, from whichever ticket; a bad one counts too.
  const isReviewed = isDone('review');
  const isTested = isDone('tests', 'qa');
  if (isReviewed) return isTested ? 'Built, reviewed and tested' : 'Built and reviewed, not tested';
  return isTested ? 'Built and tested, not reviewed' : 'Built, neither reviewed nor tested';
}
