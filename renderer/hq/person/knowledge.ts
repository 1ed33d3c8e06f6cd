import type { OfficeEventOf, ProjectMap } from '@brenvik/shared-types';

export const lineCount = (text: string) => text.split('\n').filter((line) => line.trim()).length;

/** The map after the user has changed its text. An empty one is forgotten, unless there are lessons beside it. */
export const withMapText = (map: ProjectMap, text: string): ProjectMap | undefined =>
  text || map.lessons?.length ? { ...map, text } : undefined;

/** "map of tidebook now 12 lines · lesson: Ask for the station first." */
export const learnedText = (
  { mapLines, lesson }: Partial<Pick<OfficeEventOf<'agent.learned'>, 'mapLines' | 'lesson'>>,
  projectName: string,
): string =>
  [
    mapLines !== undefined && `map of ${projectName} now ${mapLines} lines`,
    lesson && `lesson: ${lesson}`,
  ]
    .filter(Boolean)
    .join(' · ');

/** "just now", "5m ago", "2h ago", "3d ago". */
export function updatedAgo(time: number, now = Date.now()): string {
  const minutes = Math.max(0, Math.floor((now - time) / 60_000));
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}
