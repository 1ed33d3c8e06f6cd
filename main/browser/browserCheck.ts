import { setTimeout as pause } from 'node:timers/promises';
import type { BrowserCheck } from '@brenvik/host';
import { isLocalUrl } from '@brenvik/host/browser/isLocalUrl';
import type { BrowserReply } from '@brenvik/shared-types';
import { clickText, typeInto } from './actOnPage';
import { openPage } from './browserView';
import { originOf } from './fences';
import { showsText } from './pageScripts';
import { PageTimeout, runInPage } from './runInPage';
import { sitePage } from './sitePage';

const EXPECT_MS = 10_000;
const RETRY_MS = 100;

const textOf = ({ ok, text }: BrowserReply) => {
  if (!ok) throw new Error(text);
  return text;
};

/**
 * Walks through a page of the user's own app, to verify work that was delegated. Answers what it found, or throws what went
 * wrong in a sentence.
 */
export async function verifyBrowserCheck(
  { url, steps }: BrowserCheck,
  signal: AbortSignal,
): Promise<string> {
  if (!isLocalUrl(url) || !steps.some(({ kind }) => kind === 'expect'))
    throw new Error('Browser verification requires a local page and an assertion.');
  const stopIfCancelled = () => {
    if (signal.aborted) throw new Error('Verification cancelled.');
  };
  stopIfCancelled();
  textOf(await openPage(url));
  const origin = originOf(url) ?? '';
  const page = sitePage();

  /** The user or a chat may use the browser meanwhile. */
  function checkedPage() {
    stopIfCancelled();
    if (!page?.isOpen || originOf(page.address) !== origin)
      throw new Error('The verification page changed. Run the check again.');
    return page;
  }
  async function expectText(text: string): Promise<string> {
    const end = performance.now() + EXPECT_MS;
    do {
      const failure = 'the assertion did not answer';
      const isShown = await runInPage(checkedPage(), showsText, [text, origin], { failure }).catch(
        (error) => {
          // A click may just have led to the next page, which ends the script.
          if (error instanceof PageTimeout) throw error;
          return false;
        },
      );
      checkedPage();
      if (isShown) return `Found visible text: ${text}`;
      await pause(RETRY_MS);
    } while (performance.now() < end);
    throw new Error(`Expected visible text was not found: ${text}`);
  }

  const observations: string[] = [];
  for (const { kind, text, into } of steps) {
    checkedPage();
    observations.push(
      kind === 'expect'
        ? await expectText(text)
        : textOf(await (kind === 'click' ? clickText(text) : typeInto(text, into))),
    );
  }
  return [checkedPage().address, ...observations].join('\n');
}
