import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { failure, type GitFailure, type GitResult } from '@brenvik/shared-types';
import { loadCredentials, siteOf } from './credentials';
import type { Setting } from './gitProcess';
import type { GitLimits } from './runGit';

/** What a git command needs so that it can ask. */
export type GitAccess = Required<Pick<GitLimits, 'config' | 'env'>>;

/**
 * git runs this in a shell, "get", "store" or "erase" behind it, and speaks with it over its input and output. The
 * answer comes through a socket, since arguments and environment of a program are there for all that it starts.
 */
const HELPER = '!ask() { test "$1" = store || "$BRENVIK_NODE" -e "$BRENVIK_ASK" "$1"; }; ask';
const ASK = `
const host = require('node:net').connect(process.env.BRENVIK_CREDENTIALS);
host.on('error', () => {});
host.write('action=' + process.argv[1] + '\\n');
process.stdin.pipe(host).pipe(process.stdout);
`;

/** A socket that only this user reaches. */
async function privateSocket() {
  if (process.platform === 'win32') {
    return { path: `\\\\.\\pipe\\brenvik-${randomUUID()}`, leave: async () => {} };
  }
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-git-'));
  return {
    path: join(folder, 'socket'),
    leave: () => rm(folder, { recursive: true, force: true }),
  };
}

/** On this computer nobody listens in, as on the way to any other. */
const isPrivate = (protocol: string, site: string) =>
  protocol === 'https' || /^(localhost|127\.[\d.]+|\[::1\])(:\d+)?$/.test(site);

const openConnection = (site: string): GitFailure =>
  failure(`"${site}" asks for a password over a connection that others can read.`, {
    errorCode: 'UNKNOWN' as const,
    suggestion: 'Use its address with "https://", or one for SSH.',
  });

/**
 * Lets the git commands of `work` sign in with the stored credentials. `refused` hears that a login failed, and of
 * which site, as far as git asked for one.
 */
export async function withCredentials<T extends object>(
  stateDir: string,
  work: (access: GitAccess) => Promise<GitResult<T>>,
  refused?: (site: string | undefined) => Promise<void>,
): Promise<GitResult<T>> {
  const credentials = loadCredentials(stateDir);
  let refusal: { readonly site: string; readonly isPrivate: boolean } | undefined;

  function answer(question: string): string {
    const field = (name: string) => new RegExp(`^${name}=(.*)$`, 'm').exec(question)?.[1] ?? '';
    const protocol = field('protocol');
    const site = siteOf(field('host'), protocol);
    if (!site) return '';
    const asked = { site, isPrivate: isPrivate(protocol, site) };
    const credential = asked.isPrivate ? credentials.get(site) : undefined;
    if (field('action') === 'get' && credential) {
      return `username=${credential.username}\npassword=${credential.token}\n`;
    }
    refusal = asked; // nobody knows one, or the site did not take it
    return '';
  }

  const socketFile = await privateSocket();
  // git ends its question by closing its side, and reads on.
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    let question = '';
    socket.setEncoding('utf8');
    socket.on('data', (part) => {
      question += part;
    });
    socket.on('end', () => socket.end(answer(question)));
    socket.on('error', () => {}); // git was stopped while it asked
  });
  try {
    await once(server.listen(socketFile.path), 'listening');
    const outcome = await work({
      config: [
        ['credential.helper', HELPER],
        // Where we know one, nobody else is asked: an old one would win, and ours be copied into their stores.
        ...[...credentials.keys()].flatMap((site) =>
          ['https', 'http']
            .filter((protocol) => isPrivate(protocol, site))
            .flatMap((protocol): Setting[] => [
              [`credential.${protocol}://${site}.helper`, ''],
              [`credential.${protocol}://${site}.helper`, HELPER],
            ]),
        ),
      ],
      env: {
        BRENVIK_NODE: process.execPath,
        BRENVIK_ASK: ASK,
        BRENVIK_CREDENTIALS: socketFile.path,
      },
    });
    if (outcome.success || outcome.errorCode !== 'AUTH_FAILED') return outcome;
    if (refusal && !refusal.isPrivate) return openConnection(refusal.site);
    await refused?.(refusal?.site);
    return outcome;
  } finally {
    server.close();
    await socketFile.leave();
  }
}
