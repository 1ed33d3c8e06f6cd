import type { InboxDecision, InboxItem } from '@brenvik/shared-types';

interface ItemWords {
  readonly kind: string;
  /** The buttons. */
  readonly yes: string;
  readonly no: string;
  /** What the item says once it is decided. */
  readonly applied: string;
  readonly declined: string;
  /** It changes a project or who works here, so a press of Enter in a list does not decide it. */
  readonly isWeighty?: true;
  /** Nothing follows from it, so the user may also reply. */
  readonly isToRead?: true;
}

/** By the beginning of the item's id. */
const OFFERS: Readonly<Record<string, ItemWords>> = {
  'inbox-hire-': {
    kind: 'Hiring',
    yes: 'Hire',
    no: 'Decline',
    applied: 'Hired',
    declined: 'Not hired',
    isWeighty: true,
  },
  'inbox-fire-': {
    kind: 'Letting go',
    yes: 'Let go',
    no: 'Keep',
    applied: 'Let go',
    declined: 'Kept',
    isWeighty: true,
  },
  'inbox-staff-': {
    kind: 'Staffing',
    yes: 'Staff it',
    no: 'Not now',
    applied: 'Staffed',
    declined: 'Not staffed',
    isWeighty: true,
  },
  'inbox-duties-': {
    kind: 'Standing duties',
    yes: 'Set them up',
    no: 'Not now',
    applied: 'Set up',
    declined: 'Not set up',
  },
};
const TO_READ = {
  yes: 'Mark read',
  no: 'Dismiss',
  applied: 'Read',
  declined: 'Dismissed',
  isToRead: true,
} as const;
const BY_KIND: Readonly<Record<InboxItem['kind'], ItemWords>> = {
  patch: {
    kind: 'Ready to apply',
    yes: 'Apply',
    no: 'Decline',
    applied: 'Applied',
    declined: 'Declined',
    isWeighty: true,
  },
  question: {
    kind: 'Asks you',
    yes: 'Answer',
    no: 'Let them decide',
    applied: 'Answered',
    declined: 'Not answered',
  },
  review: { kind: 'Review', ...TO_READ },
  report: { kind: 'Report', ...TO_READ },
};

type Kind = Pick<InboxItem, 'id' | 'kind'>;

/** The words of an item are the same wherever it can be decided. */
export function wordsOf({ id, kind }: Kind): ItemWords {
  const offer = Object.keys(OFFERS).find((prefix) => id.startsWith(prefix));
  return (offer && OFFERS[offer]) || BY_KIND[kind];
}

export const decidedLabel = (item: Kind, decision: InboxDecision): string =>
  decision === 'changes' ? 'Changes asked' : wordsOf(item)[decision];
