/*
 * Starts an account service and a gateway and joins them to one server. The gateway gets a
 * callback that passes requests by path to the account service or to the release files. The
 * account service starts first, because the gateway needs its address, and stops last. The command
 * line part turns strings into options, prints how to reach the server and stops it on a signal.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { messageOf } from '@brenvik/shared-types';
import { startAccountService } from './account/accountService';
import { startGateway } from './gateway/gateway';
import type { WebPages } from './gateway/pages';
import { sendRelease } from './updates';

/**
 * A server of one's own: accounts, the gateway to one's computers with the web client, and updates, at one address.
 */
interface ServerOptions {
  readonly folder: string;
  readonly port?: number;
  /** "https://brenvik.example:8443" */
  readonly address?: string;
  readonly certificate?: { readonly cert: Buffer; readonly key: Buffer };
  readonly mostAccounts?: number;
  readonly pages?: WebPages;
  /** The folder with the releases of the app. */
  readonly updates?: string;
}

/**
 * The group ends before a query: "/updates/app.zip?x=1" gives "app.zip", and "/updates/" gives an
 * empty name, which still counts as a match.
 */
const UPDATES = /^\/updates\/([^?]*)/;
/**
 * The name has to end there, so "/user" and "/user?id=1" match but "/users" does not.
 */
const ACCOUNT = /^\/(auth|user|hosts|telemetry|cloud)(\/|$|\?)/;

export async function startServer(options: ServerOptions) {
  const { folder, address, mostAccounts, updates, ...rest } = options;
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const publicHost = address && new URL(address).host;
  const requestsASecond = 2000;
  const account = await startAccountService({
    ...{ folder, publicHost, mostAccounts, requestsASecond },
  });
  const gateway = await startGateway({
    ...{ ...rest, folder, address, accountUrl: account.address },
    // Answers whether it took the request. Without an `updates` folder, a path under "/updates/"
    // is not taken.
    others(incoming, response) {
      const path = incoming.url ?? '';
      const release = UPDATES.exec(path)?.[1];
      if (ACCOUNT.test(path)) account.respond(incoming, response);
      else if (updates && release !== undefined) void sendRelease(updates, release, response);
      else return false;
      return true;
    },
  });
  return {
    address: gateway.address,
    async stop() {
      await gateway.stop();
      await account.stop();
    },
  };
}

const USAGE = `Runs a server of your own for Brenvik: your account, and the way from your phone to your computers.

  npm run server -- --folder ~/brenvik-server --address https://brenvik.example:8443 --cert cert.pem --key key.pem

  --folder    where the accounts are stored
  --port      8443 when left out
  --address   under which computers and phones find this server
  --cert, --key   the certificate of that name. For previews it has to include "*.<name>". Without one, the server
              is for this computer alone.
  --accounts  how many people may have an account here. 1 when left out.
  --updates   a folder of “npm run pack”. Installed apps find new versions at <address>/updates.
`;

/** The arguments of the command line. */
export async function runServer(args: readonly string[], pages: WebPages): Promise<void> {
  const text = { type: 'string' } as const;
  const { values } = parseArgs({
    args: [...args],
    options: {
      ...{
        folder: text,
        port: text,
        address: text,
        cert: text,
        key: text,
        accounts: text,
        updates: text,
      },
      help: { type: 'boolean' },
    },
  });
  const { folder, port = '8443', address, cert, key, accounts = '1', updates, help } = values;
  // A certificate without its key, or the reverse, counts as wrong use: it prints the usage and
  // sets exit code 1, as a missing folder does. `--help` gives 0.
  if (help || !folder || Boolean(cert) !== Boolean(key)) {
    console.log(USAGE);
    process.exitCode = help ? 0 : 1;
    return;
  }
  const server = await startServer({
    ...{ folder, address, pages, updates },
    ...{ port: Number(port), mostAccounts: Number(accounts) },
    ...(cert && key && { certificate: { cert: readFileSync(cert), key: readFileSync(key) } }),
  });
  const gateway = server.address.replace(/^http/, 'ws');
  console.log(`Brenvik's server runs at ${server.address}. Start the app on your computers with

  BRENVIK_API_URL=${server.address} BRENVIK_GATEWAY_URL=${gateway} BRENVIK_WEB_APP_URL=${server.address}
`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    // Runs once. A second signal of the same kind has its default effect and ends the process
    // without waiting for `stop`.
    process.once(signal, () => {
      server.stop().then(
        () => process.exit(0),
        (error) => {
          console.error(messageOf(error));
          process.exit(1);
        },
      );
    });
  }
}
