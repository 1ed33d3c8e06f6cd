import { connect } from 'node:net';
import type { PortAccessPolicy } from '@brenvik/shared-types';
import { createWebSocketStream, type WebSocket } from 'ws';
import { isPortOpen } from './portAccess';

/** Why the gateway gets no connection. It tells the visitor. */
const PORT_CLOSED = 4403;
const NOTHING_THERE = 4404;

/** Connects a browser with a program at a port of this computer. Without a policy, the port is not for visitors. */
export function servePort(
  socket: WebSocket,
  port: number,
  policy: PortAccessPolicy | undefined,
): void {
  socket.on('open', () => {
    if (!policy || !isPortOpen(policy, port)) return socket.close(PORT_CLOSED);
    // It keeps what the browser has sent already.
    const visitor = createWebSocketStream(socket);
    visitor.on('error', () => socket.terminate());
    // Some programs listen on the IPv6 address alone.
    const program = connect({ port, host: 'localhost', autoSelectFamily: true });
    program.once('connect', () => visitor.pipe(program).pipe(visitor));
    program.once('error', () => socket.close(NOTHING_THERE));
    socket.on('close', () => program.destroy());
  });
}
