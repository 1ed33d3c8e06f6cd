import { failure, type Result } from '@brenvik/shared-types/result';

/** A refused call, or one that this page's bridge lacks, is a failure with that text. */
export async function ask<T extends object>(
  call: Promise<Result<T>> | undefined,
  text: string,
): Promise<Result<T>> {
  try {
    return (await call) ?? failure(text);
  } catch {
    // What the caller can tell the user is the text; the process that refused has logged the reason.
    return failure(text);
  }
}
