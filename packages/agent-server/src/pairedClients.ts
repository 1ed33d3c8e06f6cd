import type { WebSocket } from 'ws';
import type { Answer } from './doors';

/**
 * Phones and browsers that the user has paired reach this computer through a tunnel. The service has no tunnel yet, so
 * it reports that no device is connected.
 */
export function createPairedClients() {
  let provider: WebSocket | undefined;

  /** Connects the app that answers paired clients. A newer one replaces it. */
  function serveProvider(socket: WebSocket): void {
    provider?.close(1000, 'Another app has taken over');
    provider = socket;
    socket.on('close', () => {
      if (provider === socket) provider = undefined;
    });
    socket.send(JSON.stringify({ type: 'clients', count: 0 }));
  }

  return {
    serveProvider,
    status: (): Answer => ({ body: { connectedClients: 0, sessions: [] } }),
    endSession: (): Answer => ({ status: 404, body: { error: 'No such client is paired.' } }),
  };
}
