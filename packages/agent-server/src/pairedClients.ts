import type { WebSocket } from 'ws';
import type { Answer } from './doors';

/**
 * Phones and browsers that the owner paired reach this computer through a tunnel. The service holds no tunnel yet, so
 * there are none: it says so here, and an app that runs the host itself learns that nobody waits for its answers.
 */
export function createPairedClients() {
  let provider: WebSocket | undefined;

  /** The app that answers for paired clients; a newer one takes over. */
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
