import type { TunnelManager } from '@brenvik/remote-tunnel';
import { createTurns, fieldsOf, type TunnelStatusInfo } from '@brenvik/shared-types';

interface Local {
  readonly localPort: number;
  readonly daemonToken: string;
}
const NONE: TunnelStatusInfo = { status: 'stopped', url: null, error: null };

/** The tunnel of this service, which stays when the app quits. */
export function createHeldTunnel(onStatus: (info: TunnelStatusInfo) => void) {
  let held: TunnelManager | undefined;
  /** One app may start a tunnel while another one stops it. */
  const inTurn = createTurns();

  async function end(): Promise<void> {
    const tunnel = held;
    held = undefined;
    await tunnel?.stop();
  }
  const heldOne = () => {
    if (!held) throw new Error('Remote access is not running.');
    return held;
  };

  return {
    start: (order: unknown, local: Local) =>
      inTurn(async () => {
        const { TunnelManager, normalizePortAccess } = await import('@brenvik/remote-tunnel');
        await end();
        const { visibility, portAccess, ...given } = fieldsOf(order);
        const text = (name: string) => {
          const value = given[name];
          if (typeof value !== 'string' || !value) throw new Error(`"${name}" must be a text.`);
          return value;
        };
        const tunnel = new TunnelManager({
          ...local,
          ...{ authToken: text('authToken'), hostId: text('hostId'), hostName: text('hostName') },
          ...{
            gatewayUrl: text('gatewayUrl'),
            accountUrl: text('accountUrl'),
            hostKind: 'desktop',
          },
          visibility: visibility === 'public' ? 'public' : 'private',
          portAccess: normalizePortAccess(portAccess),
          onStatusChange: (info) => held === tunnel && onStatus(info),
        });
        held = tunnel;
        await tunnel.start().catch((error) => {
          held = undefined;
          throw error;
        });
        return tunnel.status;
      }),
    /** A start that is under way ends, too: the gateway may take long to answer it, or never answer. */
    async stop(): Promise<void> {
      await held?.stop();
      await inTurn(end);
    },
    /** Only the owner can come in from now on, and sees only these ports. */
    async endSharing(ports: unknown): Promise<void> {
      await held?.setVisibility('private');
      await held?.setPortAccess(ports);
    },
    endSignIn: (signIn: string): void => held?.endSignIn(signIn),
    status: () => held?.status ?? NONE,
    setVisibility: async (visibility: unknown) => heldOne().setVisibility(visibility),
    setPortAccess: async (policy: unknown) => heldOne().setPortAccess(policy),
  };
}
