import type { CrewMessage } from '@brenvik/shared-types';

/** What the sender does with a message. */
export const CREW_KIND_LABELS: Readonly<Record<CrewMessage['kind'], string>> = {
  message: '',
  ask: 'asks',
  answer: 'answers',
  handoff: 'hands off',
  claim: 'claims',
  status: 'status',
};
