import { type BrowserReply, messageOf } from '@brenvik/shared-types';
import { scrub } from '@brenvik/shared-types/scrub';
import { callText, PageValue } from '@brenvik/shell/page/scriptText';
import { fencedAt, leftFence, outsideFence, scriptFence } from './fences';
import { type PageTools, pageTools } from './pageScripts';
import { type SitePage, sitePage } from './sitePage';

export const SCRIPT_TIMEOUT_MS = 20_000;

/** The page took too long. Its script may still be running. */
export class PageTimeout extends Error {
  override readonly name = 'PageTimeout';
}

export function withTimeout<T>(work: Promise<T>, deadlineMs: number, what: string): Promise<T> {
  return new Promise((resolve, reject) => {
    const late = () => reject(new PageTimeout(`${what} within ${Math.round(deadlineMs / 1000)}s`));
    const timer = setTimeout(late, deadlineMs);
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** Its message is the whole answer for the caller. */
export class Refusal extends Error {
  override readonly name = 'Refusal';
}

export function pageInView(): SitePage {
  const page = sitePage();
  if (!page?.address) throw new Refusal('No page is open.');
  return page;
}

const refuseAt = (at: string | undefined, fenceId: string | undefined) => {
  if (at !== undefined) throw new Refusal(leftFence(at, fenceId));
};
/** Refuses the call unless the page is where the call may read and act. */
export const stayInside = (fenceId?: string) => refuseAt(outsideFence(fenceId), fenceId);

const TOOLS = new PageValue(
  `{${Object.entries(pageTools)
    .map(([name, tool]) => `${name}:${tool}`)
    .join(',')}}`,
);

/** Runs one of the page scripts. The values reach it as literals. */
export function runInPage<Values extends unknown[], T>(
  page: SitePage,
  script: (tools: PageTools, ...values: Values) => T,
  values: Values,
  { guard = '', failure = 'the page did not answer' } = {},
): Promise<Awaited<T>> {
  const call = `(() => {${guard} return ${callText(script, TOOLS, ...values)};})()`;
  return withTimeout(page.run<Awaited<T>>(call), SCRIPT_TIMEOUT_MS, failure);
}

/** The same for a call that must stay inside a fence. The browser is asked where the page is, before and after. */
export async function runInside<Values extends unknown[], T>(
  fenceId: string | undefined,
  page: SitePage,
  script: (tools: PageTools, ...values: Values) => T,
  ...values: Values
): Promise<Awaited<T>> {
  stayInside(fenceId);
  const result = await runInPage(page, script, values, { guard: scriptFence(fenceId) });
  refuseAt(fencedAt(result, fenceId), fenceId);
  return result;
}

/** The first line of what went wrong, without the stack. The page may have written it. */
export const problemOf = (error: unknown) =>
  scrub(messageOf(error).split('\n', 1)[0]?.slice(0, 300) ?? '').text;

/** What the work answers, or why there is no answer. */
export async function reply(
  work: () => Promise<string>,
  failed: (problem: string) => string,
): Promise<BrowserReply> {
  try {
    return { ok: true, text: await work() };
  } catch (error) {
    const text = error instanceof Refusal ? error.message : failed(problemOf(error));
    return { ok: false, text };
  }
}
