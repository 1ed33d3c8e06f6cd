import type { Greeting, GreetingAnswer } from '@brenvik/remote-protocol/tunnel';
import { messageOf } from '@brenvik/shared-types';
import type { WebSocket } from 'ws';
import type { AccountClient } from './accountClient';
import type { Computers } from './computers';
import { joinSockets } from './joinSockets';

const GREETING_MS = 10_000;

/** Leads a device to the computer with this code, if it may go there. The computer checks it once more by itself. */
export function receiveDevice(
  device: WebSocket,
  code: string,
  computers: Computers,
  whose: AccountClient,
): void {
  const late = setTimeout(() => device.close(1002, 'No greeting came'), GREETING_MS);
  device.on('close', () => clearTimeout(late));
  device.once('message', (data) => {
    clearTimeout(late);
    lead(String(data)).catch((error) => {
      const answer: GreetingAnswer = { error: messageOf(error) };
      device.send(JSON.stringify(answer), () => device.close(1000));
    });
  });

  async function lead(greeting: string): Promise<void> {
    const { pass }: Partial<Greeting> = JSON.parse(greeting);
    const computer = computers.byCode(code);
    const holder = typeof pass === 'string' ? await whose(pass) : undefined;
    const isOwners = computer !== undefined && holder?.userId === computer.userId;
    const isGuest = pass === undefined && computer?.terms.visibility === 'public';
    // A stranger is not told whether there is such a computer.
    if (!computer || !(isOwners || isGuest)) {
      throw new Error('This computer is not online, or it is not shared with you.');
    }
    const connection = await computer.visit();
    if (device.readyState !== device.OPEN) return connection.terminate();
    joinSockets(device, connection);
    connection.send(greeting);
    // Guests go when sharing ends.
    if (isGuest) {
      const leave = () => device.close(1000, 'Sharing has ended');
      computer.changed.addEventListener('abort', leave, { once: true });
    }
  }
}
