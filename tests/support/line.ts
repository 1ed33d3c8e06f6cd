/*
 * Relays TCP connections from a free local port to the port of the given server, and keeps the
 * sockets of both sides in one set. Cutting destroys them all and turns away new ones; after
 * mending, devices must connect anew.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';

/** The way from a device to a server, which a test can cut. */
export async function startLine(to: string) {
  const { port } = new URL(to);
  const sockets = new Set<Socket>();
  let isCut = false;
  const server = createServer((device) => {
    const onward = connect(Number(port), 'localhost');
    for (const [socket, other] of [
      [device, onward],
      [onward, device],
    ] as const) {
      sockets.add(socket);
      socket.on('error', () => socket.destroy());
      // When one end closes, the other goes too, so neither side waits for a dead partner.
      socket.on('close', () => {
        sockets.delete(socket);
        other.destroy();
      });
    }
    if (isCut) device.destroy();
    else device.pipe(onward).pipe(device);
  });
  server.listen(0, 'localhost');
  await once(server, 'listening');
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}`,
    cut(): void {
      isCut = true;
      for (const socket of sockets) socket.destroy();
    },
    mend(): void {
      isCut = false;
    },
    async stop(): Promise<void> {
      // The server closes only when its last connection is gone.
      this.cut();
      server.close();
      await once(server, 'close');
    },
  };
}
