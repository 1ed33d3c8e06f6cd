/**
 * Wraps the page's console methods so that messages are still written and also reported with their
 * source, and adds uncaught errors and rejected promises.
 */
type Level = 'debug' | 'info' | 'warn' | 'error';
type Report = (level: Level, text: string, source: string, line: number) => void;

/** Reports console messages from a tab of an ordinary browser. */
export function reportConsole(page: Window & typeof globalThis, report: Report): void {
  const { console } = page;
  for (const level of ['debug', 'info', 'log', 'warn', 'error'] as const) {
    // Bound before the replacement, or the wrapper would call itself.
    const write = console[level].bind(console);
    console[level] = (...values: unknown[]) => {
      write(...values);
      const [, source = '', line = '0'] =
        /((?:https?):[^\s)]+?):(\d+):\d+\)?$/.exec(new Error().stack?.split('\n')[2] ?? '') ?? [];
      report(level === 'log' ? 'info' : level, values.map(String).join(' '), source, Number(line));
    };
  }
  page.addEventListener('error', ({ message, error, filename, lineno }) =>
    report('error', String(error?.stack ?? message), filename, lineno),
  );
  page.addEventListener('unhandledrejection', ({ reason }) =>
    report('error', `Uncaught (in promise) ${reason?.stack ?? reason}`, page.location.href, 0),
  );
}
