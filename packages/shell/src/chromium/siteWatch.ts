import type { Off, SiteEvents } from '../contract';
import type { SiteKey } from '../page/watchSite';
import { eachFrame } from './eachFrame';
import type { Pipe, Session } from './protocol';

/** A site that reports more than this in a second is not listened to for a while. */
const MOST_REPORTS = 400;
const FLOOD_MS = 1000;
const MOST_METHODS = 200;

/** Our scripts in a site have a world of their own, which the site cannot reach. */
export const SITE_WORLD = 'shell';

type SiteFact = ['input'] | ['title', string] | ['key', SiteKey];
interface Reports {
  readonly fact: (fact: SiteFact) => void;
  readonly console: SiteEvents['console'];
  readonly requestFailed: SiteEvents['requestFailed'];
}
interface Entry {
  readonly source: string;
  readonly level: string;
  readonly text: string;
  readonly url?: string;
  readonly lineNumber?: number;
  readonly networkRequestId?: string;
}
interface Sent {
  readonly requestId: string;
  readonly request: { readonly method: string };
}
interface Thrown {
  readonly exceptionDetails: {
    readonly text: string;
    readonly exception?: { readonly description?: string };
    readonly url?: string;
    readonly lineNumber: number;
  };
}
interface ConsoleCall {
  readonly type: string;
  readonly args: readonly { readonly value?: unknown; readonly description?: string }[];
  readonly stackTrace?: { readonly callFrames: readonly { url: string; lineNumber: number }[] };
}

export interface SiteWatch {
  /** Also hears the method of each request from now on. That slows down a page that loads. */
  hearMethods(isOn: boolean): void;
  readonly stop: Off;
}

/** "… responded with a status of 404 (Not Found)", "Failed to load resource: net::ERR_CONNECTION_REFUSED" */
function outcomeOf(text: string): number | string {
  const [, status, error] = /\bstatus of (\d+)|\bnet::(\w+)/.exec(text) ?? [];
  return status ? Number(status) : (error ?? 'ERR_FAILED');
}

/**
 * Hears what a site and our scripts in it report. It has a session of its own, because only a session that ends stops the
 * messages of a site that floods it.
 */
export function watchSite(pipe: Pipe, targetId: string, reports: Reports): SiteWatch {
  let isOver = false;
  let session: Session | undefined;
  let count = 0;
  let hearsMethods = false;
  /** Of the latest requests, by id. */
  const methods = new Map<string, string>();
  const detach = () => {
    const sessionId = session?.id;
    session = undefined;
    if (sessionId) void pipe.browser.send('Target.detachFromTarget', { sessionId }).catch(() => {});
  };
  const timer = setInterval(() => {
    const isCalm = count <= MOST_REPORTS;
    count = 0;
    if (!session && isCalm && !isOver) void attach().catch(() => {});
  }, FLOOD_MS).unref();

  function note<K extends keyof Reports>(report: Reports[K]): Reports[K] {
    return ((...args: Parameters<Reports[K]>) => {
      count += 1;
      if (count > MOST_REPORTS) detach();
      else if (!isOver) (report as (...values: unknown[]) => void)(...args);
    }) as Reports[K];
  }
  const learn = note<'fact'>(reports.fact);
  const tell = note<'console'>(reports.console);
  const failed = note<'requestFailed'>(reports.requestFailed);

  async function attach(): Promise<void> {
    const { sessionId } = await pipe.browser.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    session = pipe.session(sessionId);
    await eachFrame(pipe, session, (frame) => listen(frame));
    if (hearsMethods) hearMethods(true);
  }
  function hearMethods(isOn: boolean): void {
    hearsMethods = isOn;
    session?.send(isOn ? 'Network.enable' : 'Network.disable').catch(() => {});
  }

  async function listen(frame: Session): Promise<void> {
    frame.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }: ConsoleCall) => {
      const isError = type === 'error' || type === 'assert';
      if (!isError && type !== 'warning') {
        count += 1;
        if (count > MOST_REPORTS) detach();
        return;
      }
      const text = args.map(({ value, description }) => String(value ?? description)).join(' ');
      const { url = '', lineNumber = -1 } = stackTrace?.callFrames[0] ?? {};
      tell(isError ? 'error' : 'warn', text, url, lineNumber + 1);
    });
    frame.on('Runtime.exceptionThrown', ({ exceptionDetails }: Thrown) => {
      const { text, exception, url = '', lineNumber } = exceptionDetails;
      tell('error', exception?.description ?? text, url, lineNumber + 1);
    });
    frame.on('Log.entryAdded', ({ entry }: { entry: Entry }) => {
      const { source, level, text, url = '', lineNumber = -1, networkRequestId = '' } = entry;
      if (source === 'network') failed(url, outcomeOf(text), methods.get(networkRequestId));
      if (level === 'error') tell('error', text, url, lineNumber + 1);
      else if (level === 'warning') tell('warn', text, url, lineNumber + 1);
    });
    frame.on('Runtime.bindingCalled', ({ payload }: { payload: string }) =>
      learn(JSON.parse(payload) as SiteFact),
    );
    frame.on('Network.requestWillBeSent', ({ requestId, request }: Sent) => {
      methods.set(requestId, request.method);
      const [oldest] = methods.keys();
      if (methods.size > MOST_METHODS && oldest) methods.delete(oldest);
    });
    // What was said before has been reported already.
    await frame.send('Runtime.discardConsoleEntries');
    await Promise.all([
      frame.send('Runtime.addBinding', { name: 'report', executionContextName: SITE_WORLD }),
      frame.send('Runtime.enable'),
      frame.send('Log.enable'),
    ]);
  }

  void attach().catch(() => {});
  return {
    hearMethods,
    stop() {
      isOver = true;
      clearInterval(timer);
      detach();
    },
  };
}
