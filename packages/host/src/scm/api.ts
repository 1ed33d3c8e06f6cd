/*
 * Sends one HTTP request to a provider and turns whatever comes back into a `Result`. `createApi`
 * binds address, token and display name to one function; that function hands back refusals,
 * timeouts and lost connections as failures with a readable text, so its callers test `success`
 * and need no `try`. The small readers at the end give untyped JSON a fixed type, with an empty
 * value where a field is missing or of another kind.
 */
import { type Fields, failure, fieldsOf, messageOf, type Result } from '@brenvik/shared-types';

export interface ApiCall {
  readonly method?: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  readonly body?: Fields;
  readonly accept?: string;
}
export type Answered = Result<{ readonly text: string; readonly data: unknown }>;
export type Api = (path: string, call?: ApiCall) => Promise<Answered>;

const PATIENCE_MS = 30_000;
/**
 * The pattern must match the whole host name, so a name that only begins with "localhost" does not
 * pass. `URL` keeps the brackets of an IPv6 host.
 */
const isLoopback = ({ hostname }: URL) => /^(localhost|127\.[\d.]+|\[::1\])$/.test(hostname);

/** Speaks with one provider. The token goes to it alone, and never in the clear over a network. */
export function createApi(address: string, token: string, name: string): Api {
  const base = new URL(address);
  return async (path, { method = 'GET', body, accept = 'application/json' } = {}) => {
    if (base.protocol !== 'https:' && !isLoopback(base))
      return failure(`${name} is only asked over https.`);
    let response: Response;
    try {
      // The path is appended as text, which keeps a path that `address` already has. It must
      // therefore begin with a slash.
      response = await fetch(address + path, {
        method,
        headers: {
          Accept: accept,
          Authorization: `Bearer ${token}`,
          'User-Agent': 'Brenvik',
          ...(body && { 'Content-Type': 'application/json' }),
        },
        body: body && JSON.stringify(body),
        signal: AbortSignal.timeout(PATIENCE_MS),
      });
      // Reading the body stays inside the `try`, since the time limit can also strike after the
      // headers have come.
      const text = await response.text();
      if (response.ok) return { success: true, text, data: parsed(text) };
      return failure(refusal(name, response.status, parsed(text)));
    } catch (error) {
      const isLate = error instanceof Error && error.name === 'TimeoutError';
      return failure(
        isLate
          ? `${name} did not answer in time.`
          : `${name} could not be reached. ${whyOf(error)}`,
      );
    }
  };
}

/** `fetch` says "fetch failed", and why only inside. */
const whyOf = (error: unknown) =>
  messageOf(error instanceof Error && error.cause ? error.cause : error);

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined; // a diff, or nothing
  }
}

function refusal(name: string, status: number, data: unknown): string {
  const { message, error, errors } = fieldsOf(data);
  // Gathers the reasons from the shapes they come in: a message "Validation Failed" with errors [{
  // message: "No commits" }] becomes "Validation Failed · No commits", and a message that is a
  // list is joined by commas. An entry without a readable text adds nothing.
  const details = [message, error, ...(Array.isArray(errors) ? errors : [])].flatMap((one) => {
    const text = typeof one === 'string' ? one : fieldsOf(one).message;
    return typeof text === 'string' ? [text] : Array.isArray(one) ? [one.join(', ')] : [];
  });
  const said = [...new Set(details)].join(' · ').slice(0, 400);
  if (status === 401) return `${name} did not accept the token. Connect it again.`;
  if (status === 403 && /rate limit/i.test(said)) return `${name} asks for a pause: ${said}`;
  if (status === 404) return `${name} does not show this to the connected account.`;
  return said ? `${name}: ${said}` : `${name} refused with status ${status}.`;
}

/** Further pages are not read: what a person looks through fits on one. */
export const listOf = (data: unknown): readonly Fields[] =>
  Array.isArray(data) ? data.map(fieldsOf) : [];
/**
 * Callers build on the empty results of these two: `text(x) || null` and `number(x) || 5` put
 * their own default in place of '' and 0.
 */
export const text = (value: unknown) => (typeof value === 'string' ? value : '');
export const number = (value: unknown) => (typeof value === 'number' ? value : 0);
