import type { IBuffer } from '@xterm/headless';

/** The last lines of a screen, parted at the cursor. */
export interface ScreenEnd {
  readonly before: string;
  readonly after: string;
}

const LINES_ABOVE = 30;
/** A line may be a whole file without line ends: only this much of its end is looked at. */
const LONGEST = 300;

export function endOfScreen(buffer: IBuffer): ScreenEnd {
  const cursorRow = buffer.baseY + buffer.cursorY;
  let before = '';
  let after = '';
  for (let row = Math.max(0, cursorRow - LINES_ABOVE); row < buffer.length; row += 1) {
    const line = buffer.getLine(row);
    const start = line?.isWrapped ? '' : '\n';
    if (row > cursorRow) after += start + (line?.translateToString(true) ?? '');
    else {
      const end = row === cursorRow ? buffer.cursorX : undefined;
      before += start + (line?.translateToString(end === undefined, 0, end) ?? '');
      if (end !== undefined) after = line?.translateToString(true, end) ?? '';
    }
  }
  return { before, after };
}

/** "Continue? [Y/n]", "(yes/no)", "[sudo] password for ada:" */
const QUESTION =
  /\?\s*([[(][^\])]*[\])])?:?$|[[(]y(es)?\s*\/\s*n(o)?(\/[^\])]*)?[\])]\W*$|\b(password|passphrase|passcode|username|login|pin|otp|token)\b.*:$/i;
/** "Your name:", "package name: (garden)", "Press any key to continue . . ."; but IPython waits at "In [1]:". */
const PROMPT =
  /^(?!In \[\d+\]).*\p{L}.*:(\s*\([^()]*\)|\s*\[[^[\]]*\])?$|\bpress\b.{0,20}\b(key|enter|return)\b/iu;
/** "Downloading:" is followed by a result, not by an answer. */
const PROGRESS = /^\W*\w+ing\b[^?]*$/i;
/** Libraries for questions mark the open one: with "◆" down to the end of its box, or with "?" over a list of boxes. */
const OPEN_QUESTION = /(?:^|\n)(?:◆ +(.+)(?:\n[│└].*)*|\? +(.+)(?:\n.+)*\n[◯◉].*)$/;

/** The question in which a program stopped, read off the end of its screen; nothing when it asks none. */
export function questionIn({ before, after }: ScreenEnd): string | undefined {
  const [line = '', lineAbove = ''] = before.split('\n').reverse();
  if (/^\? \S/.test(line)) return (line + after.split('\n', 1)).trim().slice(2);
  if (after.trim() === '') {
    const asked = line.trim().slice(-LONGEST);
    if (QUESTION.test(asked) || (PROMPT.test(asked) && !PROGRESS.test(asked))) return asked;
    // A script may end the line before it reads the answer.
    const above = lineAbove.trim().slice(-LONGEST);
    if (asked === '' && QUESTION.test(above)) return above;
  }
  const screen = (before + after).trimEnd();
  const open = OPEN_QUESTION.exec(screen);
  if (open) return (open[1] ?? open[2])?.trim();
  return questionOfMenu(screen, /^\s*[❯›▸➤>●]\s*\S/);
}

/**
 * The same of a program that fills the screen and may be anything: the text in an editor can end in any question, but
 * hardly in a numbered menu with one entry chosen.
 */
export const questionOfNumberedMenu = ({ before, after }: ScreenEnd) =>
  questionOfMenu(before + after, /^\s*[❯›▸➤●]\s*\d+[.)]\s/);

/** How far above its entries a menu's question may stand. */
const LINES_BETWEEN = 8;
/** What follows the entries says which key does what. */
const LINES_BELOW = 3;

/** A menu has one chosen entry, and others whose text is aligned with it. */
function questionOfMenu(screen: string, chosenEntry: RegExp): string | undefined {
  // Without the lines of a box, and without the signs of what is not chosen.
  const lines = screen.split('\n').map((line) => line.replace(/[│┃|╎╭╮╰╯─○◯◉]/g, ' ').trimEnd());
  const chosen = lines.findLastIndex((line) => chosenEntry.test(line));
  if (chosen < 0) return undefined;
  const column = lines[chosen]?.search(/(?<=^\s*\S\s*)\S/) ?? 0;
  const isEntry = (line = '') =>
    line !== '' && !chosenEntry.test(line) && line.search(/\S/) >= column;
  let end = chosen + 1;
  while (isEntry(lines[end])) end += 1;
  const isAlone = end === chosen + 1 && !isEntry(lines[chosen - 1]);
  if (isAlone || lines.slice(end).filter(Boolean).length > LINES_BELOW) return undefined;
  const question = lines
    .slice(0, chosen)
    .filter(Boolean)
    .slice(-LINES_BETWEEN)
    .findLast((line) => /[?:]$|^\? /.test(line));
  return question?.trim().replace(/^\? /, '');
}

/** What a terminal sends by itself: its kind, its cursor, the mouse, a gained or lost focus. Nobody answered. */
export function isOnlyReport(input: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: terminals speak in escapes
  return /^(\x1b\[([IO]|<[\d;]+[Mm]|[?>]?[\d;]*[$]?[cnRy])|\x1b[\]P][^\x07\x1b]*(\x07|\x1b\\))+$/.test(
    input,
  );
}
