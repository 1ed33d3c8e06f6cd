import { appVersion } from '../version';
import { apiUrl } from './serviceAddress';

export interface ServiceRequest {
  readonly method?: 'GET' | 'POST' | 'DELETE';
  readonly body?: object;
  /** "" if nobody is signed in. */
  readonly token?: string;
  readonly timeoutMs?: number;
}

/** Sends one request to the account service. The time limit includes reading the answer. */
export async function requestService(
  path: string,
  { method = 'GET', body, token, timeoutMs = 10_000 }: ServiceRequest = {},
): Promise<Response> {
  return fetch((await apiUrl()) + path, {
    method,
    headers: {
      'content-type': 'application/json',
      // The service chooses its notices by the version.
      'x-brenvik-version': appVersion(),
      ...(token && { authorization: `Bearer ${token}` }),
    },
    ...(body && { body: JSON.stringify(body) }),
    signal: AbortSignal.timeout(timeoutMs),
  });
}
