import type { StaffAgent } from '@brenvik/shared-types';
import './MentionInput.css';

/** The full name comes before the first one, so "@Maya Chen" is marked as a whole. */
function mentionPattern(people: readonly StaffAgent[]): RegExp | undefined {
  const names = people
    .flatMap(({ name }) => [name, name.split(' ')[0] ?? ''])
    .filter(Boolean)
    .sort((one, other) => other.length - one.length)
    .map((name) => name.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'));
  return names.length > 0 ? new RegExp(`(@(?:${names.join('|')}))`, 'gi') : undefined;
}

/** A text in which the mentions of these people are marked. */
export function MentionText({ text, people }: { text: string; people: readonly StaffAgent[] }) {
  const pattern = mentionPattern(people);
  if (!pattern) return text;
  return text.split(pattern).map((part, index) =>
    // Every second part is a mention.
    index % 2 === 0 ? (
      part
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: a part has nothing else
      <mark key={index} className="mention">
        {part}
      </mark>
    ),
  );
}
