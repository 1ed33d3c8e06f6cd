/** In characters. */
export const RUNNER_LOG_LIMIT = 200_000;

/** Colours, titles, moves of the cursor: what a terminal obeys and a text has no use for. */
const SEQUENCES =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with ESC
  /\x1b(?:\[[0-?]*[ -/]*[@-~]|\][^\x07\x1b]*(?:\x07|\x1b\\)|[ -/]*[0-Z\\^-~])/g;
/** What only the next output completes: half a sequence, or the first half of a line end. */
const UNFINISHED =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with ESC
  /(?:\r+|\x1b(?:\[[0-?]*[ -/]*|\][^\x07\x1b]{0,2000}\x1b?|[ -/]*))$/;

/** Back to the first column, or the whole line gone: both make room for a new one, as npm does for its spinner. */
const ERASES_LINE = /\[(1?G|2K)$/;
const ERASED = '\f';

/** Output may be cut anywhere. `rest` is not ready to be read: it goes before the next output. */
export function readOutput(output: string): { text: string; rest: string } {
  const end = UNFINISHED.exec(output)?.index ?? output.length;
  const text = output
    .slice(0, end)
    .replace(SEQUENCES, (sequence) => (ERASES_LINE.test(sequence) ? ERASED : ''));
  return { text, rest: output.slice(end) };
}

const lastLine = (log: string) => log.slice(log.lastIndexOf('\n') + 1);

/** A carriage return alone begins the line anew, as a progress bar does. */
export function appendRunnerLog(log: string, text: string): string {
  let next = log;
  for (const piece of text.split(/(\r*\n|[\r\f]+)/)) {
    if (piece.endsWith('\n')) next += '\n';
    else if (/^[\r\f]/.test(piece)) next = next.slice(0, next.lastIndexOf('\n') + 1);
    else next += piece;
  }
  if (next.length <= RUNNER_LOG_LIMIT) return next;
  const cut = next.length - RUNNER_LOG_LIMIT;
  const lineEnd = next.indexOf('\n', cut);
  // After the last line feed there is nothing to keep: that line alone is longer than the log may be.
  const hasLines = lineEnd >= 0 && lineEnd < next.length - 1;
  return next.slice(hasLines ? lineEnd + 1 : cut);
}

const LOCAL_HOSTS = new Set(['localhost', '127.0.0.1', '0.0.0.0']);

/** The first address on this machine in a text, as a browser can open it. */
export function localAddressIn(text: string): string | null {
  for (const [found] of text.matchAll(/https?:\/\/[^\s"'<>`]+/g)) {
    // "The server runs at http://localhost:3000."
    const address = found.replace(/[.,;:!?)\]}]+$/, '');
    if (!URL.canParse(address)) continue;
    const { hostname, username, password } = new URL(address);
    // "http://localhost@elsewhere" begins like one and leads away.
    if (!LOCAL_HOSTS.has(hostname) || username || password) continue;
    return address.replace('://0.0.0.0', '://localhost');
  }
  return null;
}

/** The address that stays until the next start: the first one, once it has been printed whole. */
export function addressAfter(known: string | null, log: string, text: string): string | null {
  const line = lastLine(log);
  const isWhole = known !== null && !/:\/\/[^\s"'<>`]*$/.test(line);
  return isWhole ? known : (localAddressIn(line + text) ?? known);
}
