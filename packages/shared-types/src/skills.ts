/** A record that names skills of the skill library, such as a task. */
export interface SkillSelection {
  readonly skillIds?: readonly string[] | null;
  /** The older form, from when a task had one skill. Normalised, it repeats the first id. */
  readonly skillId?: string | null;
}

/** The selected ids, trimmed and each once, or undefined when there are none. */
export function normalizeSkillIds(selection?: SkillSelection | null): string[] | undefined {
  const given = Array.isArray(selection?.skillIds) ? selection.skillIds : [];
  const listed = namedIds(given);
  const ids = listed.length > 0 ? listed : namedIds([selection?.skillId]);
  return ids.length > 0 ? ids : undefined;
}

/** Stored tasks may hold anything in these fields, nulls included. */
const namedIds = (values: readonly unknown[]) => [
  ...new Set(values.map((id) => (typeof id === 'string' ? id.trim() : '')).filter(Boolean)),
];

export const getPrimarySkillId = (selection?: SkillSelection | null): string | undefined =>
  normalizeSkillIds(selection)?.[0];

/** Brings a stored task to the current form. An unchanged task is answered as the same object. */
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
