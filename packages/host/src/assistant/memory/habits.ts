/*
 * Turns a list of recorded moments into plain sentences about when, on what and in which language
 * the user works. `habitsOf` gives nothing for a short list, then asks one helper for the busiest
 * hours and another for the value that most turns share. Sentences about evenings or single
 * projects are added where they differ from the general one. Hours and weekdays are in local time,
 * and the turns must run from oldest to newest.
 */
import { basename } from 'node:path';

/** A moment in which the user has spoken with the assistant. */
export interface Turn {
  /**
   * Milliseconds, as `Date` takes them.
   */
  readonly at: number;
  readonly project?: string;
  /** "deu" */
  readonly language?: string;
}

/** Fewer turns are no pattern. */
const FEWEST_TURNS = 20;
const FEWEST_OF_A_PART = 10;
const MOST = 0.6;
const DAY_MS = 24 * 60 * 60 * 1000;

/** The value that most of the turns share. */
function mostly(turns: readonly Turn[], of: (turn: Turn) => string | undefined) {
  const counts = new Map<string, number>();
  let all = 0;
  // A turn without the value drops out here, so it counts neither for nor against the best one.
  for (const value of turns.flatMap((turn) => of(turn) ?? [])) {
    counts.set(value, (counts.get(value) ?? 0) + 1);
    all += 1;
  }
  const [best] = [...counts].sort(([, one], [, other]) => other - one);
  // Of 10 values, 6 equal ones are enough and 5 are not. Two values with equal counts hold at most
  // half each, so a tie does not pass.
  const isMost = best && all >= FEWEST_OF_A_PART && best[1] >= all * MOST;
  return isMost ? { value: best[0], isOnly: counts.size === 1 } : undefined;
}

/** The shortest part of the day that holds nearly all turns. It can go past midnight. */
function hoursOf(turns: readonly Turn[]): readonly [from: number, to: number] | undefined {
  const counts = new Array<number>(24).fill(0);
  for (const { at } of turns) {
    const hour = new Date(at).getHours();
    counts[hour] = (counts[hour] ?? 0) + 1;
  }
  // Lengths grow from 1, so the first hit is the shortest. When even 10 hours hold less than 85
  // percent, there is no pattern.
  for (let length = 1; length <= 10; length += 1) {
    for (let from = 0; from < 24; from += 1) {
      const hours = Array.from({ length }, (_, index) => counts[(from + index) % 24] ?? 0);
      const held = hours.reduce((sum, count) => sum + count, 0);
      // The end is the hour behind the last one: from 23 with length 3 covers 23, 0 and 1, and
      // gives [23, 2].
      if (held >= turns.length * 0.85) return [from, (from + length) % 24];
    }
  }
  return undefined;
}

const languageName = (code: string) =>
  new Intl.DisplayNames('en', { type: 'language' }).of(code) ?? code;

/** What the turns show about the user's work, one habit a line. */
export function habitsOf(turns: readonly Turn[]): string {
  if (turns.length < FEWEST_TURNS) return '';
  const habits: string[] = [];
  const hours = hoursOf(turns);
  if (hours) habits.push(`You mostly work between ${hours[0]}:00 and ${hours[1]}:00.`);

  const isWeekend = ({ at }: Turn) => [0, 6].includes(new Date(at).getDay());
  const weekend = turns.filter(isWeekend).length / turns.length;
  // Takes the first turn for the oldest and the last for the newest.
  const days = ((turns.at(-1)?.at ?? 0) - (turns[0]?.at ?? 0)) / DAY_MS;
  if (days >= 14 && weekend < 0.03) habits.push('You do not work at weekends.');
  if (days >= 14 && weekend > 0.4) habits.push('You often work at weekends.');

  const project = mostly(turns, (turn) => turn.project);
  // With a single project, "mostly" would tell nothing.
  if (project && !project.isOnly) habits.push(`You mostly work on ${basename(project.value)}.`);
  const evening = mostly(
    turns.filter(({ at }) => new Date(at).getHours() >= 18),
    (turn) => turn.project,
  );
  if (evening && evening.value !== project?.value) {
    habits.push(`In the evening, you mostly work on ${basename(evening.value)}.`);
  }

  const language = mostly(turns, (turn) => turn.language);
  if (language) habits.push(`You mostly speak ${languageName(language.value)} with the assistant.`);
  const projects = new Set(turns.flatMap((turn) => turn.project ?? []));
  for (const path of projects) {
    const here = mostly(
      turns.filter((turn) => turn.project === path),
      (turn) => turn.language,
    );
    if (here && here.value !== language?.value) {
      habits.push(`About ${basename(path)}, you speak ${languageName(here.value)}.`);
    }
  }
  return habits.join('\n');
}
