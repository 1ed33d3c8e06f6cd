/** How a request answers across a process border: `error` is a sentence for the user. */
export type Failure = { readonly success: false; readonly error: string };
export type Result<T extends object = object> = ({ readonly success: true } & T) | Failure;

/** The answer of an act that has nothing to tell. */
export const done = { success: true } as const;

export function failure<Details extends object = object>(
  error: string,
  details?: Details,
): Failure & Details {
  return { success: false, error, ...(details as Details) };
}

/** What a caught value says of itself. */
export function messageOf(thrown: unknown): string {
  return thrown instanceof Error ? thrown.message : String(thrown);
}
