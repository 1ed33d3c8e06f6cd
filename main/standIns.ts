import { failure } from '@brenvik/shared-types';
import { hostHandle } from './host';
import { listen } from './pageChannels';
import { getAllWindows } from './windowManager';

/**
 * Features that are not built yet. Each function has its final interface and answers that the feature is missing. Its
 * lines are removed when the feature is built.
 */

const missing = (part: string) => `${part} is not part of this version yet.`;
const REMOTE = missing('Remote access');
const UPDATES = 'Updates are not part of this version yet.';

/** The floating orb of the voice assistant. */
export function closePuckWindow(): void {}

/** Paired clients hear of a changed state through the remote access. */
export function refreshStateSync(): void {}
export function relayIfRemoteOn(): void {}
export function restoreRemoteFromDaemon(): void {}
export function cleanupRemote(): void {}

/** Passes messages between the window with the microphone and the orb. */
function relay(channel: 'assistant:voiceMeter' | 'assistant:puckCommand'): void {
  listen(channel, (_sender, args) => {
    for (const window of getAllWindows()) window.send(channel, ...args);
  });
}

export function registerStandIns(): void {
  relay('assistant:voiceMeter');
  relay('assistant:puckCommand');
  hostHandle('assistant:puckShow', () => {
    throw new Error(missing('The voice assistant'));
  });

  hostHandle('update:getStatus', () => ({ status: 'error', error: UPDATES }) as const);
  hostHandle('update:check', () => failure(UPDATES));
  hostHandle('update:download', () => failure(UPDATES));
  hostHandle('update:install', () => {});

  hostHandle('remote:enable', () => failure(REMOTE));
  hostHandle('remote:disable', () => ({ success: true, alreadyDisabled: true }) as const);
  hostHandle('remote:setVisibility', () => failure(REMOTE));
  hostHandle('remote:setPortAccess', () => failure(REMOTE));
  hostHandle('remote:setKeepAwake', () => ({ success: false }));
  hostHandle(
    'remote:getStatus',
    () =>
      ({
        enabled: false,
        visibility: 'private',
        tunnelUrl: null,
        connectedClients: 0,
        sessions: [],
      }) as const,
  );
  hostHandle('remote:getPairingInfo', () => null);
  hostHandle('remote:disconnectClient', () => failure(REMOTE));
  hostHandle('remote:listHosts', () => ({ signedIn: true, hosts: [], error: REMOTE }));
  hostHandle('remote:cloudHost', () => failure(REMOTE));
  hostHandle('remote:forgetHost', () => failure(REMOTE));
  hostHandle('remote:openWebApp', () => failure(REMOTE));
}
