/*
 * Lets pages load and save the user's own keys, with `userSecrets` as the filter in both
 * directions.
 */
import { IPC, type Stop, stopAll, type UserSecrets } from '@brenvik/shared-types';
import { loadSecrets, updateSecrets } from '@brenvik/state';
import type { HostCore } from '../hostCore';

/** Pages see and change the keys that the user typed in, never the account's own. */
function userSecrets({
  geminiApiKey,
  jiraSite,
  jiraEmail,
  jiraApiToken,
}: UserSecrets): UserSecrets {
  return { geminiApiKey, jiraSite, jiraEmail, jiraApiToken };
}

export function startSecrets({ router, stateDir }: HostCore): Stop {
  return stopAll([
    router.register(IPC.secrets.load, () => userSecrets(loadSecrets(stateDir))),
    router.register(IPC.secrets.save, (_, changes) => {
      // A key that was not sent is undefined here and would wipe the stored one when spread. An
      // empty string passes, so a key can be cleared.
      const sent = Object.entries(userSecrets(changes)).filter(([, value]) => value !== undefined);
      updateSecrets((stored) => ({ ...stored, ...Object.fromEntries(sent) }), stateDir);
      return true;
    }),
  ]);
}
