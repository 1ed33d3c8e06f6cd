const MOST_REDIRECTS = 5;
const HERE = ['localhost', '127.0.0.1', '[::1]'];

/** The feed answered, but not with what was asked for. */
export class FeedError extends Error {
  constructor(readonly httpStatus: number) {
    super(`The update feed answered ${httpStatus}.`);
  }
}

/** Only a feed on this computer may be read without encryption. */
function checked(address: URL): URL {
  const isSafe =
    address.protocol === 'https:' ||
    (address.protocol === 'http:' && HERE.includes(address.hostname));
  if (!isSafe) throw new Error('Updates are read over https only.');
  return address;
}

/** Reads a file of the feed. It may lie on another server, which never gets the account's token. */
export async function readFeed(
  feed: string,
  name: string,
  token: string,
  signal: AbortSignal,
): Promise<Response> {
  const base = new URL(feed.endsWith('/') ? feed : `${feed}/`);
  let address = checked(new URL(name, base));
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects += 1) {
    const isFeed = address.origin === base.origin;
    const answer = await fetch(address, {
      headers: {
        ...(token && isFeed && { authorization: `Bearer ${token}` }),
        'cache-control': 'no-cache',
      },
      redirect: 'manual',
      signal,
    });
    if (answer.ok) return answer;
    await answer.body?.cancel();
    const target = answer.headers.get('location');
    if (answer.status < 300 || answer.status > 399 || !target) throw new FeedError(answer.status);
    const next = checked(new URL(target, address));
    // A server elsewhere has no business with the programs on this computer.
    if (HERE.includes(next.hostname) && !HERE.includes(base.hostname)) {
      throw new Error('Updates are read over https only.');
    }
    address = next;
  }
  throw new Error('The update feed leads in circles.');
}

/** Reads a short text. A feed that sends more than that is given up. */
export async function readText(answer: Response, mostBytes: number): Promise<string> {
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of answer.body ?? []) {
    size += part.length;
    if (size > mostBytes) throw new Error('The update feed sends more than a release.');
    parts.push(part);
  }
  return Buffer.concat(parts).toString('utf8');
}
