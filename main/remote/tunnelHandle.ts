import type { TunnelOrder } from '@brenvik/remote-protocol';
import {
  messageOf,
  type PortAccessPolicy,
  type RemoteVisibility,
  type TunnelStatusInfo,
} from '@brenvik/shared-types';
import { apiUrl } from '../account/serviceAddress';
import { daemonManager } from '../daemon/daemonManager';
import { hostClient } from '../daemon/hostClient';
import { gatewayUrl } from './addresses';
import { hostCredential } from './hostCredential';

export interface TunnelTerms {
  readonly visibility: RemoteVisibility;
  readonly portAccess: PortAccessPolicy;
}
/** The tunnel that is held, in the background service or in this process. */
export interface TunnelHandle {
  readonly url: () => string | null;
  /** It ends with this process. */
  readonly inProcess: boolean;
  readonly setVisibility: (visibility: unknown) => Promise<unknown>;
  readonly setPortAccess: (policy: PortAccessPolicy) => Promise<unknown>;
  readonly stop: () => Promise<unknown>;
}

/** By these words a background service says that it is too old for tunnels. */
const TOO_OLD = 'Unknown channel';
/** By these words it says that the gateway is away. Then another credential does not help. */
const AWAY = 'cannot be reached';

let serviceUrl: string | null = null;
let hear: ((info: TunnelStatusInfo) => void) | undefined;

/** The service tells each change of its tunnel. */
export function followServiceTunnel(told: (info: TunnelStatusInfo) => void): void {
  if (!hear) {
    hostClient.on('tunnel.status', (payload) => {
      const info = payload as TunnelStatusInfo;
      serviceUrl = info.url ?? null;
      hear?.(info);
    });
  }
  hear = told;
}

export function serviceTunnel({ url }: TunnelStatusInfo): TunnelHandle {
  serviceUrl = url;
  return {
    url: () => serviceUrl,
    inProcess: false,
    setVisibility: (visibility) => hostClient.invoke('tunnel.setVisibility', visibility),
    setPortAccess: (policy) => hostClient.invoke('tunnel.setPortAccess', policy),
    stop: () => hostClient.invoke('tunnel.stop'),
  };
}

/** Registers this computer at the gateway. The background service does it where it can, because it outlives the app. */
export async function startTunnel(
  identity: { readonly id: string; readonly name: string },
  sessionToken: string,
  terms: TunnelTerms,
  told: (info: TunnelStatusInfo) => void,
): Promise<TunnelHandle> {
  const orderFor = async (authToken: string): Promise<TunnelOrder> => ({
    ...{ ...terms, authToken, hostId: identity.id, hostName: identity.name },
    ...{ gatewayUrl: gatewayUrl(), accountUrl: await apiUrl() },
  });
  const credential = await hostCredential(identity, sessionToken);
  if (hostClient.isConnected()) {
    followServiceTunnel(told);
    const start = async (authToken: string) =>
      (await hostClient.invoke('tunnel.start', await orderFor(authToken))) as TunnelStatusInfo;
    try {
      return serviceTunnel(await start(credential));
    } catch (error) {
      const problem = messageOf(error);
      if (!problem.includes(TOO_OLD)) {
        // The account may have taken the stored credential back.
        if (credential === sessionToken || problem.includes(AWAY)) throw error;
        return serviceTunnel(await start(await hostCredential(identity, sessionToken, true)));
      }
    }
  }
  const { TunnelManager } = await import('@brenvik/remote-tunnel');
  const tunnel = new TunnelManager({
    ...(await orderFor(credential)),
    ...{ localPort: daemonManager.getPort(), daemonToken: daemonManager.getToken() },
    ...{ hostKind: 'desktop', onStatusChange: told },
  });
  await tunnel.start();
  return {
    url: () => tunnel.url,
    inProcess: true,
    setVisibility: (visibility) => tunnel.setVisibility(visibility),
    setPortAccess: (policy) => tunnel.setPortAccess(policy),
    stop: () => tunnel.stop(),
  };
}
