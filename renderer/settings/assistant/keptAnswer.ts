import type { AssistantRequests } from '@brenvik/shared-types';

/** Undefined before the first answer, null when the assistant does not answer. */
export type Kept<T> = T | null | undefined;

/** A failed reading leaves what is shown. */
export async function readKept<T extends object>(
  call: Promise<T> | undefined,
  show: (change: (before: Kept<T>) => Kept<T>) => void,
): Promise<void> {
  const answer = await call?.catch(() => undefined);
  show((before) => answer ?? before ?? null);
}

type ContextResult = ReturnType<AssistantRequests['assistant:contextAdd']>;

export const contextResultOr = (answer: ContextResult | undefined): ContextResult =>
  answer ?? { ok: false, detail: 'The context could not be reached.' };
