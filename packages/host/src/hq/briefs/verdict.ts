import { textOf } from '@brenvik/shared-types';
import type { AgentAnswer } from '../askAgent';
import { actionsOf, textsOf } from './answer';

export interface Verdict {
  readonly isFine: boolean;
  /** "approve", "pass", or "changes" for everything else. */
  readonly verdict: string;
  /** What is to be mended, or what was looked at. */
  readonly comments: readonly string[];
  /** What could not be tried. */
  readonly unverified?: string;
}

const FINE = ['approve', 'pass'];

/** Nothing, when the answer holds no verdict. A check without a readable verdict has not passed. */
export function verdictOf(answer: AgentAnswer): Verdict | undefined {
  const [action] = actionsOf(answer, 'verdict');
  const word = textOf(action?.verdict)?.trim().toLowerCase();
  if (!action || !word) return undefined;
  const isFine = FINE.includes(word);
  const said = [...textsOf(action.comments), ...textsOf(action.note)];
  const [unverified] = textsOf(action.unverified);
  return {
    isFine,
    verdict: isFine ? word : 'changes',
    // What came back without a word could not be mended. Beside an approval, comments are points that stay open.
    comments: isFine || said.length > 0 ? said : textsOf(answer.reply),
    ...(unverified && { unverified }),
  };
}

export const needsVerdict = (answer: AgentAnswer) =>
  verdictOf(answer) ? undefined : 'It holds no verdict.';
