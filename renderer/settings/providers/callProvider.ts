import { type Failure, failure, messageOf } from '@brenvik/shared-types/result';

type Answer = { readonly success: true } | (Failure & { readonly errorKind?: string });

/** The reason comes from the host. The text stands in where there is none. */
export async function callProvider(
  call: Promise<Answer> | undefined,
  text: string,
): Promise<Answer> {
  try {
    const answer = await call;
    if (answer?.success) return answer;
    return { ...answer, ...failure(answer?.error || text) };
  } catch (error) {
    return failure(messageOf(error) || text);
  }
}
