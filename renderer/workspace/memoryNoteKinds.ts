/** What the memory of a project holds, in the order in which it is listed. */
export const MEMORY_NOTE_KINDS = [
  { type: 'decision', label: 'Decisions' },
  { type: 'gotcha', label: 'Gotchas' },
  { type: 'convention', label: 'Conventions' },
  { type: 'insight', label: 'Insights' },
] as const;
