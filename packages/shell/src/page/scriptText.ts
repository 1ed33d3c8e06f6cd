/**
 * The text of a function that runs in a page. It may use only its arguments and what the page has. The development
 * runtime wraps named functions in `__name`, which does not exist in a page.
 */
export const callText = (run: (...args: never[]) => unknown, ...args: unknown[]): string =>
  `((__name) => (${run})(${args.map(textOf).join(',')}))((f) => f)`;

/** An expression that the page evaluates. */
export class PageValue {
  constructor(readonly text: string) {}
}

const textOf = (value: unknown) =>
  value instanceof PageValue ? value.text : (JSON.stringify(value) ?? 'undefined');
