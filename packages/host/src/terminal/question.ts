const ENDS_AS_QUESTION =
  /\?\s*([[(][^\])]*[\])])?:?\s*$|[[(]y(es)?\s*\/\s*n(o)?(\/[^\])]*)?[\])]\W*$|\b(password|passphrase|passcode|username|login|pin|otp|token)\b[^:]{0,60}:\s*$|\bpress\b.{0,20}\b(key|enter|return)\b|\b(continue|proceed|overwrite|replace|accept)\b[^.]{0,40}:\s*$/i;
/** The mark before the chosen entry of a menu. */
const CHOSEN = /^\s*[❯›▸➤>●]\s*\S/;
const CHOSEN_NUMBER = /^[❯›▸➤]\s*\d+[.)]\s/;
const ASKS = /\?\s*$|^\s*\?\s+\S/;
/** How far above its entries a menu's question may stand. */
const MENU_LINES = 8;

/** Lines in a drawn box, without the box. */
const bare = (line: string) => line.replace(/^[\s│┃|╎]+|[\s│┃|╎]+$/g, '');

/** The question in which a program stopped, read off the last lines of its screen; nothing when it asks none. */
export function questionIn(screenLines: readonly string[]): string | undefined {
  const lines = screenLines.map(bare).filter(Boolean);
  const last = lines.at(-1);
  return last && ENDS_AS_QUESTION.test(last) ? last : questionAbove(lines, CHOSEN);
}

/**
 * The same of a program that fills the screen and may be anything: the text in an editor can end in any question, but
 * hardly in a numbered menu with one entry chosen.
 */
export const questionOfMenuIn = (screenLines: readonly string[]) =>
  questionAbove(screenLines.map(bare).filter(Boolean), CHOSEN_NUMBER);

function questionAbove(lines: readonly string[], mark: RegExp): string | undefined {
  const chosen = lines.findLastIndex((line) => mark.test(line));
  if (chosen < 0) return undefined;
  return lines.slice(Math.max(0, chosen - MENU_LINES), chosen).findLast((line) => ASKS.test(line));
}

/** What a terminal sends by itself: its kind, its cursor, the mouse, a gained or lost focus. Nobody answered. */
export function isOnlyReport(input: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: terminals speak in escapes
  return /^(\x1b\[([IO]|<[\d;]+[Mm]|[?>]?[\d;]*[$]?[cnRy])|\x1b[\]P][^\x07\x1b]*(\x07|\x1b\\))+$/.test(
    input,
  );
}
