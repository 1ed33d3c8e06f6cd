/** The answer of a failed request. `error` is a sentence for the user. */
export type Failure = { readonly success: false; readonly error: string };
export type Result<T extends object = object> = ({ readonly success: true } & T) | Failure;

/** The answer of a successful request without further data. */
export const done = { success: true } as const;

export function failure<Details extends object = object>(
  error: string,
  details?: Details,
): Failure & Details {
  return { success: false, error, ...(details as Details) };
}

/** The message of anything that was thrown. */
export function messageOf(thrown: unknown): string {
  return thrown instanceof Error ? thrown.message : String(thrown);
}
