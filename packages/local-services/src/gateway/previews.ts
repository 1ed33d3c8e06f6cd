import { randomBytes } from 'node:crypto';
import { Agent, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { createWebSocketStream } from 'ws';
import type { AccountClient } from './accountClient';
import type { Computer, Computers } from './computers';

const PREVIEW_HOST = /^preview-([a-z0-9]{10})-(\d{1,5})\./i;
/** The web client sends the owner's browser here with a pass, and gets it back with a cookie. */
const ENTER = '/.brenvik/enter';
const NAME = 'brenvik-preview';
const VISIT_MS = 12 * 60 * 60 * 1000;
const AT_ONCE = 24;
/** A page that someone else shows, also on this server, could otherwise use the owner's cookie. */
const OTHERS = new Set(['cross-site', 'same-site']);

interface Preview {
  readonly computer: Computer;
  readonly port: number;
}
interface Options {
  readonly computers: Computers;
  readonly whose: AccountClient;
  /** Where the owner signs in to look at a private preview. */
  readonly webClient: string;
  readonly isSecure: boolean;
}

export const isPreview = ({ headers }: IncomingMessage) => PREVIEW_HOST.test(headers.host ?? '');

const page = (title: string, text: string) =>
  `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title><style>body{font:16px/1.5 system-ui;max-width:32em;margin:20vh auto;padding:0 1em;color-scheme:light dark}</style><h1>${title}</h1><p>${text}</p>`;

/** Asked for by a page of another address. A person who follows a link is fine. */
function isFromOthers({ headers }: IncomingMessage): boolean {
  const { origin, host } = headers;
  if (origin && !origin.endsWith(`//${host}`)) return true;
  const isVisit = headers['sec-fetch-mode'] === 'navigate';
  return OTHERS.has(String(headers['sec-fetch-site'])) && !isVisit;
}

/** Shows the pages of programs that run on a computer: its owner always, others while they are shared. */
export function createPreviews({ computers, whose, webClient, isSecure }: Options) {
  // With this prefix, browsers take the cookie from no other name of the same domain.
  const cookieName = isSecure ? `__Host-${NAME}` : NAME;
  const cookieOf = (cookies = '') =>
    new RegExp(`(?:^|; )${cookieName}=([\\w-]+)`).exec(cookies)?.[1];
  const FRAMES = `frame-ancestors 'self' ${new URL(webClient).origin}`;
  /** By the cookie of the browser. */
  const visitors = new Map<string, { readonly userId: string; readonly until: number }>();
  /** Connections are used again. They end when the computer changes its terms. */
  const agents = new WeakMap<Computer, Map<number, Agent>>();

  function previewOf({ headers }: IncomingMessage): Preview | undefined {
    const [, code = '', digits] = PREVIEW_HOST.exec(headers.host ?? '') ?? [];
    const computer = computers.byCode(code);
    const port = Number(digits);
    if (!computer) return undefined;
    const { mode, allowedPorts } = computer.terms.portAccess;
    const isOpen = mode === 'full' || allowedPorts.includes(port);
    return isOpen ? { computer, port } : undefined;
  }
  function mayLook({ computer }: Preview, incoming: IncomingMessage): boolean {
    if (computer.terms.visibility === 'public') return true;
    if (isFromOthers(incoming)) return false;
    const visitor = visitors.get(cookieOf(incoming.headers.cookie) ?? '');
    return visitor?.userId === computer.userId && visitor.until > Date.now();
  }

  function agentFor({ computer, port }: Preview): Agent {
    const known = agents.get(computer) ?? new Map<number, Agent>();
    agents.set(computer, known);
    const agent = known.get(port) ?? createAgent(computer, port);
    known.set(port, agent);
    return agent;
  }

  async function enter(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const { searchParams } = new URL(incoming.url ?? '/', 'http://preview');
    const holder = await whose(searchParams.get('pass') ?? '');
    if (!holder) return answer(response, 403, 'This link has run out', 'Open the preview again.');
    for (const [old, { until }] of visitors) if (until < Date.now()) visitors.delete(old);
    const id = randomBytes(32).toString('base64url');
    visitors.set(id, { userId: holder.userId, until: Date.now() + VISIT_MS });
    // Only a path: the link must not lead to other sites. Browsers leave out tabs and line ends, as this does.
    const own = new URL('http://preview');
    const given = searchParams.get('to') ?? '/';
    const to = URL.canParse(given, own.href) ? new URL(given, own) : own;
    const secure = isSecure ? '; Secure' : '';
    response.writeHead(302, {
      location: to.origin === own.origin ? to.pathname.replace(/^\/+/, '/') + to.search : '/',
      'set-cookie': `${cookieName}=${id}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${VISIT_MS / 1000}${secure}`,
      'cache-control': 'no-store',
    });
    response.end();
  }

  function show(incoming: IncomingMessage, response: ServerResponse): void {
    if (incoming.url?.startsWith(`${ENTER}?`)) {
      enter(incoming, response).catch(() =>
        answer(response, 502, 'The account service does not answer', 'Try again in a moment.'),
      );
      return;
    }
    const preview = previewOf(incoming);
    if (!preview || !mayLook(preview, incoming)) {
      const address = `${isSecure ? 'https' : 'http'}://${incoming.headers.host}${incoming.url}`;
      if (incoming.headers['sec-fetch-dest'] !== 'document') {
        answer(response, 403, 'Not shared', 'This preview is private, or it has ended.');
        return;
      }
      // The owner signs in there. For everybody else it is the same whether there is such a preview.
      response.writeHead(302, {
        location: `${webClient}#${new URLSearchParams({ preview: address })}`,
      });
      response.end();
      return;
    }
    const { port } = preview;
    const asked = request(
      {
        ...{ method: incoming.method, path: incoming.url, headers: headersFor(incoming, port) },
        ...{ agent: agentFor(preview), setHost: false },
      },
      (answered) => {
        const headers = headersBack(answered, incoming, port, isSecure);
        // Another page could put a private one below its own and catch the owner's clicks.
        const isPrivate = preview.computer.terms.visibility === 'private';
        const policies = [answered.headers['content-security-policy'] ?? [], FRAMES]
          .flat()
          .join(', ');
        response.writeHead(answered.statusCode ?? 502, {
          ...headers,
          ...(isPrivate && { 'content-security-policy': policies }),
        });
        answered.pipe(response);
        answered.on('error', () => response.destroy());
      },
    );
    asked.on('error', () => {
      if (response.headersSent) return response.destroy();
      answer(
        response,
        502,
        'Nothing runs there',
        `No program answers at port ${port} of this computer.`,
      );
    });
    response.on('close', () => asked.destroy());
    incoming.pipe(asked);
  }

  /** Development servers tell the page over a WebSocket what has changed. */
  async function upgrade(incoming: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    const preview = previewOf(incoming);
    if (!preview || !mayLook(preview, incoming)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    const { computer, port } = preview;
    const program = createWebSocketStream(await computer.visit(port));
    const fields = { ...headersFor(incoming, port), connection: 'Upgrade', upgrade: 'websocket' };
    const lines = Object.entries(fields).flatMap(([name, value]) =>
      [value ?? []].flat().map((one) => `${name}: ${one}\r\n`),
    );
    program.write(`GET ${incoming.url} HTTP/1.1\r\n${lines.join('')}\r\n`);
    program.write(head);
    const end = () => {
      socket.destroy();
      program.destroy();
    };
    for (const side of [socket, program]) side.on('error', end);
    socket.on('close', end);
    // What the program said last is still on its way to the browser.
    program.on('close', () => socket.end());
    computer.changed.addEventListener('abort', end, { once: true });
    socket.pipe(program).pipe(socket);
  }
  return { show, upgrade };
}

function answer(response: ServerResponse, status: number, title: string, text: string): void {
  response.writeHead(status, { 'content-type': 'text/html', 'cache-control': 'no-store' });
  response.end(page(title, text));
}

/** The program believes that a browser on its own computer asks. Most development servers refuse other names. */
function headersFor({ headers }: IncomingMessage, port: number): IncomingMessage['headers'] {
  const { host = '', cookie, origin, connection: _ours, ...rest } = headers;
  const cookies = cookie?.split('; ').filter((one) => !/^(__Host-)?brenvik-preview=/.test(one));
  return {
    ...rest,
    host: `localhost:${port}`,
    'x-forwarded-host': host,
    ...(cookies?.length && { cookie: cookies.join('; ') }),
    ...(origin && { origin: origin.endsWith(`//${host}`) ? `http://localhost:${port}` : origin }),
  };
}

function headersBack(
  { headers }: IncomingMessage,
  { headers: asked }: IncomingMessage,
  port: number,
  isSecure: boolean,
): IncomingMessage['headers'] {
  const { location, connection: _ours, 'transfer-encoding': _chunked, ...rest } = headers;
  const own = new RegExp(`^https?://(localhost|127\\.0\\.0\\.1):${port}(?=/|$)`);
  const here = `${isSecure ? 'https' : 'http'}://${asked.host}`;
  return { ...rest, ...(location && { location: location.replace(own, here) }) };
}

function createAgent(computer: Computer, port: number): Agent {
  const agent = new Agent({ keepAlive: true, maxSockets: AT_ONCE, timeout: 60_000 });
  Object.assign(agent, {
    createConnection(_options: object, made: (error: Error | null, socket?: Duplex) => void) {
      computer.visit(port).then(
        (connection) => made(null, asSocket(createWebSocketStream(connection))),
        (error) => made(error),
      );
    },
  });
  computer.changed.addEventListener('abort', () => agent.destroy(), { once: true });
  return agent;
}

/** What the HTTP client expects of a connection besides reading and writing. */
function asSocket(stream: Duplex): Duplex {
  const same = () => stream;
  const missing = ['setKeepAlive', 'setNoDelay', 'setTimeout', 'ref', 'unref'];
  return Object.assign(stream, Object.fromEntries(missing.map((name) => [name, same])));
}
