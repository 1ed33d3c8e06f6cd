/**
 * Keeps the latest console messages and failed requests in two lists that the whole process
 * shares. New lines enter through `add`, which limits their length and number, and `siteLogs`
 * hands out copies that later changes do not touch.
 */
const MOST_LINES = 40;
const LONGEST_LINE = 1000;
const LONGEST_ADDRESS = 120;

const consoleLines: string[] = [];
const requestLines: string[] = [];

function add(lines: string[], line: string): void {
  lines.push(line.slice(0, LONGEST_LINE));
  // One line is added at a time, so removing one is enough: the 41st pushes out the oldest.
  if (lines.length > MOST_LINES) lines.shift();
}

export function logConsole(
  level: 'warn' | 'error',
  text: string,
  source: string,
  line: number,
): void {
  const file = source.split('/').at(-1);
  add(consoleLines, `${level}: ${text}${source ? ` (${file}:${line})` : ''}`);
}

export function logFailure(address: string, outcome: number | string, method = ''): void {
  const isLong = address.length > LONGEST_ADDRESS;
  // An address of 130 characters keeps its first 117 and gets the ellipsis.
  const short = isLong ? `${address.slice(0, LONGEST_ADDRESS - 3)}…` : address;
  add(requestLines, [outcome, method, short].filter(Boolean).join(' '));
}

export function clearLogs(): void {
  consoleLines.length = 0;
  requestLines.length = 0;
}

/** What the page has reported since it was loaded: "error: x is not defined (app.js:12)", "404 GET http://…". */
export const siteLogs = () => ({
  console: [...consoleLines] as const,
  network: [...requestLines] as const,
});
