/*
 * Holds the panel's fixed wording and turns shell ids and times into short text. Titles are
 * gathered from storage into a map, in which `terminalDisplayName` then looks up an id.
 */
import type { VoicePhase, WorkspaceFeedEvent } from '@brenvik/shared-types';
import { loadTerminalSessions } from '../../workspace/terminal/shellList';

export const VOICE_PHASE_LABELS: Readonly<Record<VoicePhase, string>> = {
  idle: 'Off',
  listening: 'Listening',
  transcribing: 'Heard you',
  thinking: 'Thinking',
  working: 'Looking…',
  speaking: 'Speaking',
};

export const ASSISTANT_SUGGESTIONS = [
  'What is running right now?',
  'Why did the last command fail?',
  'Start the dev server',
  'What changed in git?',
] as const;

/** The titles of shells by id, from the stored lists of all projects. The feed contains only ids. */
export function terminalTitlesFromStorage(
  events: readonly WorkspaceFeedEvent[],
): ReadonlyMap<string, string> {
  // The set has a folder read once, however many events name it. Events without a `cwd` add
  // nothing, as an empty array vanishes in `flatMap`.
  const folders = new Set(events.flatMap((event) => ('cwd' in event && event.cwd) || []));
  return new Map(
    [...folders]
      .flatMap((folder) => loadTerminalSessions(folder).sessions)
      .filter(({ title }) => title)
      .map(({ id, title }) => [id, title]),
  );
}

export const terminalDisplayName = (id: string, titles: ReadonlyMap<string, string>) =>
  titles.get(id) ?? (id.length > 18 ? `…${id.slice(-12)}` : id);

/** "59s", "1m", "2h": both times in milliseconds. */
export function formatSince(from: number, to: number): string {
  // A negative span counts as 0. Rounding before the comparison keeps 59,600 ms from reading
  // "60s".
  const seconds = Math.max(0, Math.round((to - from) / 1000));
  if (seconds < 60) return `${seconds}s`;
  return seconds < 3600 ? `${Math.round(seconds / 60)}m` : `${Math.round(seconds / 3600)}h`;
}
