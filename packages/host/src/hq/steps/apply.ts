import { messageOf } from '@brenvik/shared-types';
import { applyChange } from '../workspace/applyChange';
import { moved, stepOf, type TicketStep } from './ticketStep';

/** Pages show the files of the conflict instead of an error that begins like this. */
const HAS_CHANGED = 'Your project has changed since this was built.';

/** The user has pressed "Apply". */
export const apply: TicketStep = {
  when: ({ ticket, file }) => file.accepted === stepOf(ticket),
  isHousekeeping: true,
  async act({ core, ticket, file, trees, remember }) {
    const { key, title } = ticket.ref;
    const itemId = ticket.detail.inboxItemId ?? '';
    const decided = { kind: 'inbox.decided', itemId, decision: 'applied' } as const;
    let conflict: readonly string[] = [];
    let error = HAS_CHANGED;
    try {
      const { repository, whole } = await trees();
      conflict = await applyChange(core, repository, {
        ...{ branch: whole.branch, message: `${key} · ${title}` },
        home: file.place?.home ?? '',
        known: file.applied,
        remember: (applied) => remember({ applied }),
      });
      if (conflict.length === 0) {
        return { news: [{ ...decided, ok: true }, moved(ticket, 'done', { actor: 'user' })] };
      }
    } catch (thrown) {
      // Somebody waits for the answer, so it is not tried again in silence.
      error = messageOf(thrown);
    }
    // It moves to where it stands: that ends the step, and the user can decide again.
    const again = moved(ticket, 'awaiting-approval', { note: error });
    return { news: [{ ...decided, ok: false, error, conflict }, again] };
  },
};
