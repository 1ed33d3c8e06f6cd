/**
 * The text of a function that runs in a page. It is sent there alone, so it may use only what
 * the page has and its arguments. The development runtime wraps named functions in `__name`, which a page does not know.
 */
export const callText = (run: (...args: never[]) => unknown, ...args: unknown[]): string =>
  `((__name) => (${run})(${args.map(textOf).join(',')}))((f) => f)`;

/** A value that only the page can make, as the text that makes it. */
export class PageValue {
  constructor(readonly text: string) {}
}

const textOf = (value: unknown) =>
  value instanceof PageValue ? value.text : (JSON.stringify(value) ?? 'undefined');
