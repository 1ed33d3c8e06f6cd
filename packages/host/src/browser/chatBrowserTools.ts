import { randomUUID } from 'node:crypto';
import { resolve } from 'node:path';
import { type Fields, fieldsOf } from '@brenvik/shared-types';
import type { HostTool, HostToolAnswer } from '../agents/hostTool';
import type { HostCore } from '../hostCore';
import { listRunningProjects } from '../runner/startProjectRunner';
import { fromOutside } from '../untrustedMarks';
import { browserAccess, noteBrowserUse } from './browserAccess';
import { ACTING_TOOLS, type PageTool, READING_TOOLS } from './pageTools';

/** How long one call may keep the page to itself. */
const LONGEST_CALL_MS = 60_000;

const refused = (text: string): HostToolAnswer => ({ text, isError: true });

/** Fails when the signal fires. */
const endOf = (signal: AbortSignal, reason: string) =>
  new Promise<never>((_, reject) => {
    const end = () => reject(new Error(reason));
    if (signal.aborted) end();
    signal.addEventListener('abort', end, { once: true });
  });

/**
 * The browser's tools for the agent of a project chat. Each call is held to the app that the project runs, and the page
 * cannot lead it elsewhere. An agent that may not act only reads.
 */
export function chatBrowserTools(
  { desktop, stateDir }: Pick<HostCore, 'desktop' | 'stateDir'>,
  { folders, mayAct }: { readonly folders: readonly string[]; readonly mayAct: boolean },
): readonly HostTool[] {
  if (!browserAccess(stateDir).enabled) return [];

  /** A chat in a copy of the project uses the app that runs there, if one does. */
  function runningApp(): string | undefined {
    const running = listRunningProjects();
    return folders
      .map((folder) => running.find(({ projectPath }) => projectPath === resolve(folder))?.url)
      .find(Boolean);
  }

  async function useInside(
    app: string,
    tool: PageTool,
    input: Fields,
    signal: AbortSignal,
  ): Promise<HostToolAnswer> {
    const fence = randomUUID();
    const { busy } = fieldsOf(await desktop.browser('fence', [fence, [app], LONGEST_CALL_MS]));
    if (busy) return refused('The browser is loading another page. Try again in a moment.');
    const late = AbortSignal.timeout(LONGEST_CALL_MS);
    let answer: HostToolAnswer;
    let blocked: unknown;
    try {
      answer = await Promise.race([
        tool.use((method, ...args) => desktop.browser(method, [...args, fence]), input),
        endOf(signal, 'Stopped.'),
        endOf(late, 'The browser did not answer within a minute.'),
      ]);
    } finally {
      // From now on, what is still under way for this call is refused in the browser.
      ({ blocked } = fieldsOf(await desktop.browser('fence', [fence, null])));
    }
    if (!Array.isArray(blocked) || blocked.length === 0) return answer;
    const told = fromOutside('addresses', blocked.join('\n'));
    return {
      ...answer,
      text: `${answer.text}\n\nThe page wanted to leave your app, and was stopped:\n${told}`,
    };
  }

  /** Two calls at once would take the page from each other. */
  let latest: Promise<unknown> = Promise.resolve();
  async function inTurn<T>(work: () => Promise<T>): Promise<T> {
    const mine = latest.then(work);
    latest = mine.catch(() => {});
    return await mine;
  }

  const offered = mayAct ? [...READING_TOOLS, ...ACTING_TOOLS] : READING_TOOLS;
  return offered.map(({ use, ...tool }) => ({
    ...tool,
    run: (input, signal) =>
      inTurn(async () => {
        noteBrowserUse(tool.name);
        const app = runningApp();
        if (!app)
          return refused(
            "The project's app is not running, so there is no page to use. The user can start it with Run in the top bar.",
          );
        const address = String(input.address ?? '').trim();
        // "/beds" is a page of the app.
        const page = !address || address.startsWith('/') ? new URL(address, app).href : address;
        return useInside(app, { ...tool, use }, { ...input, address: page }, signal);
      }),
  }));
}
