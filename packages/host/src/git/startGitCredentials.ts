/*
 * Keeps one login per host under the state directory and answers requests to store, list and
 * delete them. Storing and deleting both pass through change, which first turns the given host
 * into the site used as key; listing hands out these keys without names or tokens.
 */
import {
  done,
  failure,
  type GitResult,
  IPC,
  messageOf,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { forgetCredential, loadCredentials, saveCredential, siteOf } from './credentials';

/** git is told a credential line by line. */
const isOneLine = (text: string) => text.trim() !== '' && !/[\r\n\0]/.test(text);

/** Names and tokens for remotes over HTTPS: they come in here, and only git gets them back. */
export function startGitCredentials({ router, stateDir }: HostCore): Stop {
  // The act must do its work synchronously: the catch turns what it throws into a failure, but
  // would miss a promise that rejects later.
  function change(host: string, act: (site: string) => void): GitResult {
    const site = siteOf(host);
    if (!site) return failure(`"${host}" is not the name of a host.`);
    try {
      act(site);
      return done;
    } catch (error) {
      return failure(messageOf(error));
    }
  }
  return stopAll([
    router.register(IPC.git.storeCredential, (_, host, username, token) =>
      isOneLine(username) && isOneLine(token)
        ? change(host, (site) => saveCredential(stateDir, site, { username, token }))
        : failure('Signing in takes a user name and a token, each of one line.'),
    ),
    router.register(IPC.git.listCredentialHosts, () => [...loadCredentials(stateDir).keys()]),
    router.register(IPC.git.deleteCredential, (_, host) =>
      change(host, (site) => forgetCredential(stateDir, site)),
    ),
  ]);
}
