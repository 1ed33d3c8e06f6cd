/** A record that refers to skills of the skill library, such as a task. */
export interface SkillSelection {
  readonly skillIds?: readonly string[] | null;
  /** The older form for a single skill. After normalisation it equals the first id of the list. */
  readonly skillId?: string | null;
}

/** The selected ids, trimmed and without duplicates. Undefined when there are none. */
export function normalizeSkillIds(selection?: SkillSelection | null): string[] | undefined {
  const given = Array.isArray(selection?.skillIds) ? selection.skillIds : [];
  const listed = namedIds(given);
  const ids = listed.length > 0 ? listed : namedIds([selection?.skillId]);
  return ids.length > 0 ? ids : undefined;
}

/** In stored tasks, these fields may contain anything, including null. */
const namedIds = (values: readonly unknown[]) => [
  ...new Set(values.map((id) => (typeof id === 'string' ? id.trim() : '')).filter(Boolean)),
];

export const getPrimarySkillId = (selection?: SkillSelection | null): string | undefined =>
  normalizeSkillIds(selection)?.[0];

/** Converts a stored task to the current form. If nothing changes, the result is the same object. */
export function normalizeTaskSkills<Task extends SkillSelection>(
  task: Task,
): { task: Task; changed: boolean } {
  const skillIds = normalizeSkillIds(task);
  const skillId = skillIds?.[0];
  if (isSameList(task.skillIds, skillIds) && (task.skillId ?? undefined) === skillId) {
    return { task, changed: false };
  }
  const normal = { ...task, skillIds, skillId };
  if (!skillIds) {
    delete normal.skillIds;
    delete normal.skillId;
  }
  return { task: normal, changed: true };
}

function isSameList(stored: unknown, ids: readonly string[] | undefined): boolean {
  if (!Array.isArray(stored) || !ids) return (stored ?? undefined) === ids;
  return stored.length === ids.length && ids.every((id, index) => id === stored[index]);
}
