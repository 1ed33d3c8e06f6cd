/*
 * Renders one button for each of the first 30 entries and nothing at all without entries. It
 * doesn't sort, so the caller has to pass the latest first. A click hands the slug of the note to
 * the parent, which decides what to open.
 */
import type { MemoryActivity } from '@brenvik/shared-types';
import { Dot } from '../app/controls/Dot';
import { agentLook } from './noteKinds';

const SHOWN = 30;
/**
 * A kind that is not listed here gives undefined, and React then shows no verb.
 */
const VERBS: Readonly<Record<string, string>> = {
  ...{ wrote: 'wrote', injected: 'was given', searched: 'found', read: 'read' },
};
/**
 * Built once for all rows. The undefined locale means the one of the user's system.
 */
const time = new Intl.DateTimeFormat(undefined, { hour: '2-digit', minute: '2-digit' });

interface ActivityFeedProps {
  entries: readonly MemoryActivity[];
  onSelect: (slug: string) => void;
}

/** What agents did with the notes, the latest first. */
export function ActivityFeed({ entries, onSelect }: ActivityFeedProps) {
  if (entries.length === 0) return null;
  return (
    <section className="memory-activity" aria-label="Memory activity">
      {entries.slice(0, SHOWN).map(({ agent, kind, noteSlug, at }) => {
        const { label, color } = agentLook(agent);
        return (
          <button
            key={`${at} ${agent} ${kind} ${noteSlug}`}
            type="button"
            onClick={() => onSelect(noteSlug)}
          >
            <Dot color={color} />
            <b>{label}</b>
            {VERBS[kind]}
            <span className="cut">[[{noteSlug}]]</span>
            <time className="faint">{time.format(at)}</time>
          </button>
        );
      })}
    </section>
  );
}
