import { messageOf } from '@brenvik/shared-types';
import { applyChange } from '../workspace/applyChange';
import { moved, stepOf, type TicketStep } from './ticketStep';

/** Pages show an error that begins like this beside the change, and not as a failure. */
const HAS_CHANGED = 'Your project has changed';

function edited([first = '', ...others]: readonly string[]): string {
  const more = others.length === 0 ? '' : ` and ${others.length} more`;
  return `${HAS_CHANGED}: your edits of ${first}${more} are not committed. Commit them, then apply this again.`;
}

/** The user has pressed "Apply". */
export const apply: TicketStep = {
  when: ({ ticket, file }) => file.accepted === stepOf(ticket),
  isHousekeeping: true,
  async act({ core, ticket, file, trees, remember }) {
    const { key, title } = ticket.ref;
    const itemId = ticket.detail.inboxItemId ?? '';
    const decided = { kind: 'inbox.decided', itemId, decision: 'applied' } as const;
    let conflict: readonly string[] = [];
    let error = `${HAS_CHANGED} since this was built.`;
    try {
      const { repository, whole } = await trees();
      const obstacle = await applyChange(core, repository, {
        ...{ branch: whole.branch, message: `${key} · ${title}` },
        home: file.place?.home ?? '',
        known: file.applied,
        remember: (applied) => remember({ applied }),
      });
      if (!obstacle) {
        return { news: [{ ...decided, ok: true }, moved(ticket, 'done', { actor: 'user' })] };
      }
      conflict = obstacle.files;
      if (obstacle.isUncommitted) error = edited(conflict);
    } catch (thrown) {
      // Somebody waits for the answer, so it is not tried again in silence.
      error = messageOf(thrown);
    }
    // It moves to where it stands: that ends the step, and the user can decide again.
    const again = moved(ticket, 'awaiting-approval', { note: error });
    return { news: [{ ...decided, ok: false, error, conflict }, again] };
  },
};
