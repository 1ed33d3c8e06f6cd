/*
 * Turns one office event into a short sentence for a reader, together with its subject, its
 * project and a tone. A switch on the event's kind picks the wording, with small tables for the
 * words that depend on a phase, stage, decision or place. Ids become names through the two
 * functions that the caller passes in, so the text is fixed with the names known at that moment.
 * The subject stays apart from the text, which lets a caller show or search it separately.
 * Undefined means that the event deserves no row, and the caller has to skip it.
 */
import type { AgentPhase, OfficeEvent, TicketStage } from '@brenvik/shared-types';
import { TICKET_STAGE_LABELS } from '../store/stages';

/** Colours the dot of a row: something went wrong, is finished, or waits for the user. */
export type FeedTone = 'bad' | 'good' | 'you';

export interface FeedSentence {
  /** An agent id, "user" or "system". Missing when the sentence has no subject. */
  readonly actor?: string;
  /**
   * Set only where the event itself carries it. createFeed otherwise looks for the project through
   * the ticket or the run.
   */
  readonly projectId?: string;
  /** The sentence without its subject. */
  readonly text: string;
  /**
   * Missing for ordinary news.
   */
  readonly tone?: FeedTone;
}

export interface FeedNames {
  /**
   * Has to accept a missing actor, since some sentences have no subject.
   */
  readonly nameOf: (actor?: string) => string;
  readonly ticketOf: (ticketId: string) => string;
}

/** The other phases come and go all the time, and make no rows. */
const PHASES: Partial<Record<AgentPhase, Pick<FeedSentence, 'text' | 'tone'>>> = {
  failed: { text: 'failed', tone: 'bad' },
  'waiting-approval': { text: 'is waiting for you', tone: 'you' },
  'handing-off': { text: 'handed off' },
  asking: { text: 'asked' },
  meeting: { text: 'went into a meeting' },
};
/**
 * A stage that is not listed gives undefined, so a move to it has no tone.
 */
const STAGE_TONES: Partial<Record<TicketStage, FeedTone>> = {
  stopped: 'bad',
  done: 'good',
  'awaiting-approval': 'you',
};
/**
 * Other kinds of item are called "report" where this is read.
 */
const ITEM_WORDS: Readonly<Record<string, string>> = { patch: 'change', question: 'question' };
/**
 * Any other decision reads "asked for changes on", so a new kind of decision needs an entry here
 * to get its own words.
 */
const DECISION_WORDS: Readonly<Record<string, string>> = {
  applied: 'approved',
  declined: 'declined',
};
const FINDING_WORDS: Readonly<Record<string, string>> = { bug: 'a bug', idea: 'an idea' };
/**
 * Looked up only for a destination that is not null. One without an entry counts as a project
 * room.
 */
const PLACE_WORDS: Readonly<Record<string, string>> = {
  lounge: 'the lounge',
  office: 'the office',
};
/**
 * Only exactly 1 is singular, so 0 reads "0 extra desks". The ending is a plain "s", which limits
 * it to words that form their plural that way.
 */
const plural = (count: number, word: string) => `${count} ${word}${count === 1 ? '' : 's'}`;

/** One event as a sentence. Events that say nothing to a reader have none. */
export function feedEventText(
  event: OfficeEvent,
  { nameOf, ticketOf }: FeedNames,
): FeedSentence | undefined {
  switch (event.kind) {
    case 'run.started':
      return { ...from(event), text: `started work — ${event.reason}` };
    case 'run.phase': {
      const phase = PHASES[event.phase];
      if (!phase) return undefined;
      const peer = event.peer ? ` ${nameOf(event.peer)}` : '';
      const detail = event.detail ? ` — ${event.detail}` : '';
      // The text has to come after the spread, because it replaces the bare words of the phase
      // while the tone stays. With "asking", peer "a1" and a detail, "asked" grows into "asked Mia
      // — which branch?".
      return { actor: event.agentId, ...phase, text: `${phase.text}${peer}${detail}` };
    }
    case 'run.fallback': {
      const models = `${event.from.model} → ${event.to.model}`;
      return {
        ...{ actor: event.agentId, tone: 'bad' },
        text: `switched model ${models}: ${event.reason}`,
      };
    }
    case 'run.stalled': {
      // A stall outside a ticket has no ticket field, and the sentence then begins with "turn".
      const { ticket = 'turn', reason, model } = event;
      const text = `${ticket} stalled (${reason}); retrying ${model.model}`;
      return { actor: event.agentId, text, tone: 'bad' };
    }
    case 'agent.learned':
      // An empty lesson would leave "learned: " with nothing behind it, so it makes no row.
      return event.lesson ? { ...from(event), text: `learned: ${event.lesson}` } : undefined;
    case 'agent.feedback': {
      const what = event.tone === 'praise' ? 'praise' : 'a note';
      return { actor: event.from, text: `gave ${nameOf(event.agentId)} ${what}: ${event.note}` };
    }
    case 'ticket.created': {
      const { key, title, projectId } = event.ticket;
      // No actor is given: the ticket's key opens the sentence and takes the place of a subject.
      return { projectId, text: `${key} filed — ${title}` };
    }
    case 'ticket.moved': {
      const { actor, stage, assignee, note } = event;
      // The assignee is named only when somebody else made the move. If Mia moves a ticket that is
      // hers, her name would otherwise stand there twice.
      const to = assignee && assignee !== actor ? ` · ${nameOf(assignee)}` : '';
      // Only the first line of the note fits a row: "Ready.\nLook at it." adds " — Ready.".
      const why = note ? ` — ${note.split('\n', 1)[0]}` : '';
      const moved = `moved ${ticketOf(event.ticketId)} to ${TICKET_STAGE_LABELS[stage]}`;
      return { actor, text: `${moved}${to}${why}`, tone: STAGE_TONES[stage] };
    }
    case 'inbox.added': {
      // This kind is the item's own, not the event's, and the agent who sent the item becomes the
      // subject.
      const { agentId: actor, projectId, kind, title } = event.item;
      const word = ITEM_WORDS[kind] ?? 'report';
      return { ...{ actor, projectId, tone: 'you' }, text: `sent you a ${word}: ${title}` };
    }
    case 'inbox.decided': {
      const decision = DECISION_WORDS[event.decision] ?? 'asked for changes on';
      const text = `${decision} an inbox item`;
      // A decision that could not be carried out still names what was decided, then adds the error
      // and turns bad. Without an error message the text ends after "failed: ".
      if (event.ok) return { actor: 'user', text };
      return { actor: 'user', text: `${text} — failed: ${event.error ?? ''}`, tone: 'bad' };
    }
    case 'staff.dispatched':
      return { ...by(event), text: `sent ${nameOf(event.agentId)} over — ${event.task}` };
    case 'staff.returned':
      return { ...from(event), text: 'went back to the lounge' };
    case 'room.opened':
      return { ...by(event), text: `opened a room: ${event.name}` };
    case 'duty.finding': {
      const { type, title, decision, ticket } = event;
      const ticketWords = `ticket${ticket ? ` ${ticket}` : ''}`;
      const kept = decision === 'idea' ? 'kept as an idea' : 'dropped';
      // There are three outcomes: a ticket, with its name if known, an idea that is kept, or
      // dropped for any other decision. A bug with decision "ticket" and ticket "T-4" ends in "→
      // ticket T-4".
      const outcome = decision === 'ticket' ? ticketWords : kept;
      const what = FINDING_WORDS[type] ?? 'something';
      return { ...by(event), text: `found ${what}: ${title} → ${outcome}` };
    }
    case 'duty.suggested': {
      const { projectId, findingIds } = event;
      const text = `${findingIds.length} ideas gathered into a report`;
      return { projectId, text, tone: 'you' };
    }
    case 'audit.ran': {
      const { run, confirmed, needsValidation, rejected, status } = event;
      const found = `${confirmed} confirmed, ${needsValidation} to check, ${rejected} rejected`;
      const end = status === 'incomplete' ? ' (incomplete)' : '';
      const text = `ran security audit #${run}: ${found}${end}`;
      // Only confirmed findings make the row bad. With 0 confirmed and 3 to check it has no tone.
      return { ...by(event), text, tone: confirmed === 0 ? undefined : 'bad' };
    }
    case 'agent.hired':
      return { ...by(event), text: `hired ${nameOf(event.agentId)}`, tone: 'good' };
    case 'agent.left':
      // The name comes from the event, because somebody who is no longer on the roster can't be
      // looked up by id.
      return { actor: event.by, text: `let ${event.name} go` };
    case 'agent.moved': {
      // Null stands for the agent's own place and is tested first, since the table is keyed by
      // text.
      const to = event.to === null ? 'their place' : (PLACE_WORDS[event.to] ?? 'a project room');
      return { actor: event.by, text: `sent ${nameOf(event.agentId)} to ${to}` };
    }
    case 'desks.changed': {
      // Both kinds of desk count together: 1 extra and 0 spare give "1 extra desk".
      const desks = plural(event.extra + event.spare, 'extra desk');
      return { ...by(event), text: `set the room up for ${desks}` };
    }
    case 'records.cleared': {
      const records = plural(event.ids.length, event.scope === 'tickets' ? 'ticket' : 'inbox item');
      // Records count as archived unless the event says that they were forgotten. One id with
      // scope "inbox" gives "archived 1 inbox item".
      return { actor: 'user', text: `${event.forgotten ? 'deleted' : 'archived'} ${records}` };
    }
    case 'landing.standing': {
      const { projectId, mode } = event;
      const text = mode ? `set work to land by ${mode}` : 'set work to wait for approval';
      return { actor: 'user', projectId, text };
    }
    // Kinds without a case make no row, so a new kind of event stays out of the feed until it gets
    // one here.
    default:
      return undefined;
  }
}

interface OfProject {
  readonly projectId?: string;
}
/**
 * For events whose subject is the agent they are about. An absent project is passed on as
 * undefined, and createFeed then looks elsewhere for it.
 */
const from = ({ agentId, projectId }: OfProject & { readonly agentId: string }) => ({
  ...{ actor: agentId, projectId },
});
/**
 * For events in which somebody acts on another person or on a room: the subject is the one who did
 * it, not the agent concerned.
 */
const by = ({ by: actor, projectId }: OfProject & { readonly by: string }) => ({
  ...{ actor, projectId },
});
