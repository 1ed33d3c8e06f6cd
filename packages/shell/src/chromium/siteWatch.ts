import type { Off, SiteEvents } from '../contract';
import type { SiteKey } from '../page/watchSite';
import { eachFrame } from './eachFrame';
import type { Pipe, Session } from './protocol';

/** A site that reports more than this in a second is not listened to for a while. */
const MOST_REPORTS = 400;
const FLOOD_MS = 1000;

/** Our scripts in a site have a world of their own, which the site cannot reach. */
export const SITE_WORLD = 'shell';

type SiteFact = ['input'] | ['title', string] | ['key', SiteKey];
interface Reports {
  readonly fact: (fact: SiteFact) => void;
  readonly console: SiteEvents['console'];
  readonly request: SiteEvents['request'];
}
interface Entry {
  readonly level: string;
  readonly text: string;
  readonly url?: string;
  readonly lineNumber?: number;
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

/**
 * Hears what a site and our scripts in it report. It has a session of its own, because only a session that ends stops the
 * messages of a site that floods it.
 */
export function watchSite(pipe: Pipe, targetId: string, reports: Reports): Off {
  let isOver = false;
  let session: Session | undefined;
  let count = 0;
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
  const ended = note<'request'>(reports.request);

  async function attach(): Promise<void> {
    const { sessionId } = await pipe.browser.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    session = pipe.session(sessionId);
    await eachFrame(pipe, session, (frame) => listen(frame));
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
      const { level, text, url = '', lineNumber = -1 } = entry;
      if (level === 'error') tell('error', text, url, lineNumber + 1);
      else if (level === 'warning') tell('warn', text, url, lineNumber + 1);
    });
    frame.on('Runtime.bindingCalled', ({ payload }: { payload: string }) =>
      learn(JSON.parse(payload) as SiteFact),
    );
    listenToRequests(frame, ended);
    // What was said before has been reported already.
    await frame.send('Runtime.discardConsoleEntries');
    await Promise.all([
      frame.send('Runtime.addBinding', { name: 'report', executionContextName: SITE_WORLD }),
      ...['Runtime', 'Log', 'Network'].map((domain) => frame.send(`${domain}.enable`)),
    ]);
  }

  void attach().catch(() => {});
  return () => {
    isOver = true;
    clearInterval(timer);
    detach();
  };
}

interface Sent {
  readonly requestId: string;
  readonly request: { readonly url: string; readonly method: string };
  readonly redirectResponse?: { readonly status: number };
}

function listenToRequests(frame: Session, ended: SiteEvents['request']): void {
  const underWay = new Map<string, Sent['request']>();
  frame.on('Network.requestWillBeSent', ({ requestId, request }: Sent) => {
    underWay.set(requestId, { url: request.url, method: request.method });
  });
  frame.on(
    'Network.responseReceived',
    ({ requestId, response }: { requestId: string; response: { url: string; status: number } }) => {
      const request = underWay.get(requestId);
      underWay.delete(requestId);
      if (request) ended(request.method, response.url, response.status);
    },
  );
  frame.on(
    'Network.loadingFailed',
    ({ requestId, errorText }: { requestId: string; errorText: string }) => {
      const request = underWay.get(requestId);
      underWay.delete(requestId);
      if (request) ended(request.method, request.url, errorText.replace(/^net::/, ''));
    },
  );
}
