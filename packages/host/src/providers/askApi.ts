import { type Fields, failure, fieldsOf, type Result } from '@brenvik/shared-types';

export interface ApiAnswer {
  readonly status: number;
  readonly body: Fields;
}
interface ApiRequest {
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: object;
  readonly timeoutMs?: number;
}

/** Throws when nobody answers with JSON. A redirect is refused, as the key would travel with it. */
export async function askApi(
  url: string,
  { headers, body, timeoutMs = 10_000 }: ApiRequest = {},
): Promise<ApiAnswer> {
  const response = await fetch(url, {
    method: body ? 'POST' : 'GET',
    headers: { ...headers, ...(body && { 'content-type': 'application/json' }) },
    body: body && JSON.stringify(body),
    redirect: 'error',
    signal: AbortSignal.timeout(timeoutMs),
  });
  return { status: response.status, body: fieldsOf(await response.json()) };
}

/** Asks a provider for something that only a valid key gets. */
export async function checkKey(
  name: string,
  url: string,
  headers: Readonly<Record<string, string>>,
  isAccepted: (answer: ApiAnswer) => boolean = ({ status }) => status === 200,
): Promise<Result> {
  try {
    const answer = await askApi(url, { headers });
    if (isAccepted(answer)) return { success: true };
    return answer.status >= 500 || answer.status === 429
      ? failure(`${name} cannot check the key now. Try again in a moment.`)
      : failure(`${name} did not accept this key.`);
  } catch {
    // The reason can name the request, and with it the key.
    return failure(`${name} could not be reached to check the key.`);
  }
}
