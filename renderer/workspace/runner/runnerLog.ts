/** In characters. */
export const RUNNER_LOG_LIMIT = 200_000;

/** Sequences for terminals, such as colours, titles and moves of the cursor. Plain text has no use for them. */
const SEQUENCES =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with ESC
  /\x1b(?:\[[0-?]*[ -/]*[@-~]|\][^\x07\x1b]*(?:\x07|\x1b\\)|[ -/]*[0-Z\\^-~])/g;
/** An incomplete end of the output: half a sequence, or the first half of a line end. */
const UNFINISHED =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with ESC
  /(?:\r+|\x1b(?:\[[0-?]*[ -/]*|\][^\x07\x1b]{0,2000}\x1b?|[ -/]*))$/;

/** Moves to the first column, or erases the line. Programs do either before they write the line again, as a spinner. */
const ERASES_LINE = /\[(1?G|2K)$/;
const ERASED = '\f';

/** Reads output that may be cut anywhere. `rest` is incomplete: put it before the next output. */
export function readOutput(output: string): { text: string; rest: string } {
  const end = UNFINISHED.exec(output)?.index ?? output.length;
  const text = output
    .slice(0, end)
    .replace(SEQUENCES, (sequence) => (ERASES_LINE.test(sequence) ? ERASED : ''));
  return { text, rest: output.slice(end) };
}

const lastLine = (log: string) => log.slice(log.lastIndexOf('\n') + 1);

/** Adds text to the log. A carriage return without a line feed replaces the line, as progress bars do. */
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
  // Without a line feed in the part that is kept, one line is longer than the whole log may be.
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
    // "http://localhost@elsewhere" looks local and leads to another machine.
    if (!LOCAL_HOSTS.has(hostname) || username || password) continue;
    return address.replace('://0.0.0.0', '://localhost');
  }
  return null;
}

/** The first complete address in the output. It stays until the next start. */
export function addressAfter(known: string | null, log: string, text: string): string | null {
  const line = lastLine(log);
  const isWhole = known !== null && !/:\/\/[^\s"'<>`]*$/.test(line);
  return isWhole ? known : (localAddressIn(line + text) ?? known);
}
