export const CRON_PRESETS = [
  { spec: '0 9 * * 1-5', label: 'Weekdays at 09:00' },
  { spec: '0 8 * * 1', label: 'Mondays at 08:00' },
  { spec: '0 * * * *', label: 'Every hour' },
  { spec: '*/15 * * * *', label: 'Every 15 minutes' },
  { spec: '0 18 * * 5', label: 'Fridays at 18:00' },
] as const;

/** Lowest and highest value of minute, hour, day of month, month and day of week. */
const FIELDS = [
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 7], // Sunday is 0 and 7
] as const;

const MINUTE_MS = 60_000;
const WEEK_MS = 7 * 24 * 60 * MINUTE_MS;

type CronSet = ReadonlySet<number>;
export type CronSets = readonly [CronSet, CronSet, CronSet, CronSet, CronSet];

const fieldsOf = (expression: string) => expression.trim().split(/\s+/);

/** The allowed values of each of the five fields. Undefined when the expression is invalid. */
export function parseCron(expression: string): CronSets | undefined {
  const fields = fieldsOf(expression);
  if (fields.length !== FIELDS.length) return undefined;
  const sets = FIELDS.map(([lowest, highest], index) =>
    parseField(fields[index] ?? '', lowest, highest),
  );
  const [minutes, hours, days, months, weekdays] = sets;
  if (!minutes || !hours || !days || !months || !weekdays) return undefined;
  if (weekdays.has(7)) weekdays.add(0);
  return [minutes, hours, days, months, weekdays];
}

function parseField(field: string, lowest: number, highest: number): Set<number> | undefined {
  const values = new Set<number>();
  for (const item of field.split(',')) {
    const parts = /^(?:\*|(\d+)(?:-(\d+))?)(?:\/(\d+))?$/.exec(item);
    if (!parts) return undefined;
    const [, first, last, every] = parts;
    const from = Number(first ?? lowest);
    const isSingle = first !== undefined && last === undefined && every === undefined;
    const to = isSingle ? from : Number(last ?? highest);
    const step = Number(every ?? 1);
    if (from < lowest || to > highest || from > to || step < 1) return undefined;
    for (let value = from; value <= to; value += step) values.add(value);
  }
  return values;
}

/** Whether a schedule is due in the minute of `time`, in local time. */
export function cronMatches(expression: string, time: number): boolean {
  const sets = parseCron(expression);
  return sets ? fieldsMatch(sets, dayRuleOf(expression), new Date(time)) : false;
}

/** The first minute after `after` in which a schedule is due. Undefined when there is none within the horizon. */
export function nextCronAt(
  expression: string,
  after: number,
  horizonMs = WEEK_MS,
): number | undefined {
  const sets = parseCron(expression);
  if (!sets) return undefined;
  const dayRule = dayRuleOf(expression);
  // `setSeconds` converts to local time and back. In the hour that a clock change repeats, the result is an hour too
  // early.
  const thisMinute = after - (after % MINUTE_MS);
  for (let time = thisMinute + MINUTE_MS; time <= after + horizonMs; time += MINUTE_MS) {
    if (fieldsMatch(sets, dayRule, new Date(time))) return time;
  }
  return undefined;
}

type DayRule = 'every' | 'weekday' | 'day' | 'either';

/**
 * A field does not restrict the day only when it is exactly "*". When both fields restrict it, one of them has to
 * match.
 */
function dayRuleOf(expression: string): DayRule {
  const [, , day, , weekday] = fieldsOf(expression);
  if (day === '*') return weekday === '*' ? 'every' : 'weekday';
  return weekday === '*' ? 'day' : 'either';
}

function fieldsMatch(sets: CronSets, dayRule: DayRule, date: Date): boolean {
  const [minutes, hours, days, months, weekdays] = sets;
  if (!minutes.has(date.getMinutes()) || !hours.has(date.getHours())) return false;
  if (!months.has(date.getMonth() + 1)) return false;
  const dayFits = days.has(date.getDate());
  const weekdayFits = weekdays.has(date.getDay());
  switch (dayRule) {
    case 'every':
      return true;
    case 'weekday':
      return weekdayFits;
    case 'day':
      return dayFits;
    case 'either':
      return dayFits || weekdayFits;
  }
}

/** Start and end in local time, such as "22:00". The range may include midnight. */
export type QuietHours = readonly [start: string, end: string];

export function inQuietHours(quietHours: QuietHours | null | undefined, time: number): boolean {
  if (!quietHours) return false;
  const [start, end] = quietHours.map(minutesAfterMidnight) as [number, number];
  const date = new Date(time);
  const now = date.getHours() * 60 + date.getMinutes();
  return start <= end ? now >= start && now < end : now >= start || now < end;
}

function minutesAfterMidnight(clock: string): number {
  const [hours, minutes] = clock.split(':');
  return (Number(hours) || 0) * 60 + (Number(minutes) || 0);
}

const GLOB_PIECES: Readonly<Record<string, string>> = {
  '**': '[\\s\\S]*',
  '*': '[^/]*',
  '?': '[^/]',
};

/** Matches a whole path. "**" also matches folders; "*" and "?" stay within one name. */
export function globToRegExp(pattern: string): RegExp {
  // Several "**/" in a row mean the same as one, but would make the expression very slow.
  const source = pattern.replace(/(?:\*\*\/)+|\*\*|[*?]|[\\^$.+()[\]{}|]/g, (piece) =>
    piece.endsWith('/') ? '(?:[\\s\\S]*/)?' : (GLOB_PIECES[piece] ?? `\\${piece}`),
  );
  return new RegExp(`^${source}$`, 'u');
}
