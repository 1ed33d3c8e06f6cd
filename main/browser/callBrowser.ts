/*
 * Passes a call, given by name, to the matching function of the built-in browser. The arguments
 * arrive as unknown values, so the entries of the map turn texts, numbers and fence ids into their
 * types first. A name that is not in the map makes `callBrowser` reject.
 */
import { clickText, typeInto } from './actOnPage';
import { closePage, control, guardView, openPage, previewStatus, settle } from './browserView';
import { capturePage } from './capturePage';
import { fence } from './fences';
import { readNetwork, readPage } from './readPage';
import { clearSiteData, listCookies } from './siteData';

type Arguments = readonly unknown[];
const textOf = (value: unknown) => String(value ?? '');
/** A call without a fence may go anywhere, so only a missing one counts as none. */
const fenceOf = (value: unknown) => (value == null ? undefined : String(value));

/** What the host may ask of the built-in browser. */
const calls = new Map<string, (...args: Arguments) => unknown>(
  Object.entries({
    // A missing address becomes an empty text, for which `openPage` looks for a running
    // development server.
    openPage: (address, fenceId) => openPage(textOf(address), fenceOf(fenceId)),
    control: (action, fenceId) => control(textOf(action), fenceOf(fenceId)),
    closePage,
    previewStatus,
    currentUrl: previewStatus,
    // A missing number becomes `NaN`, which `settle` counts as 0.
    settle: (ms) => settle(Number(ms)),
    readPage: (part, fenceId) => readPage(part, fenceOf(fenceId)),
    readNetwork: (fenceId) => readNetwork(fenceOf(fenceId)),
    listCookies: (fenceId) => listCookies(fenceOf(fenceId)),
    clearSiteData: (fenceId) => clearSiteData(fenceOf(fenceId)),
    capturePage: (fenceId) => capturePage(fenceOf(fenceId)),
    clickText: (label, fenceId) => clickText(textOf(label), fenceOf(fenceId)),
    typeInto: (text, into, fenceId) => typeInto(textOf(text), textOf(into), fenceOf(fenceId)),
    fence: async (id, addresses, lapseMs) => {
      // The guard has to be up before the fence is, or the page's requests could not be stopped
      // from the start. Lifting a fence, with null, needs none.
      if (addresses) await guardView();
      return fence(
        textOf(id),
        Array.isArray(addresses) ? addresses.map(String) : null,
        typeof lapseMs === 'number' ? lapseMs : undefined,
      );
    },
  } satisfies Record<string, (...args: Arguments) => unknown>),
);

export async function callBrowser(method: string, args: Arguments): Promise<unknown> {
  const call = calls.get(method);
  if (!call) throw new Error(`Unknown browser call: ${method}`);
  return await call(...args);
}
