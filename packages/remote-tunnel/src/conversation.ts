import { randomUUID } from 'node:crypto';
import { deflateRawSync } from 'node:zlib';
import { createSealedMessages } from '@brenvik/remote-protocol/sealedMessages';
import type { Bytes, Sealing } from '@brenvik/remote-protocol/sealing';
import { WebSocket } from 'ws';

/** While the device has not got this much, nothing more is read for it. */
const MOST_WAITING = 1024 * 1024;
/** A device that has lost its line comes back within this time, or begins anew. */
const KEPT_MS = 60_000;
const BEAT_MS = 4_000;
const SILENT_MS = 10_000;
/** The device has left by itself, and does not come back. */
const GOODBYES: ReadonlySet<number> = new Set([1000, 1001]);
/** These codes tell that a connection ended without one. */
const UNSENDABLE: ReadonlySet<number> = new Set([1005, 1006]);

export interface Conversation {
  readonly isOpen: () => boolean;
  /** Goes on over this connection to the device, in place of the one before. */
  readonly continueOver: (device: WebSocket, sealing: Sealing) => void;
  readonly end: () => void;
}

/**
 * What one page of a device and the service of this computer say to each other. It outlives the lines in between, except
 * for guests: they do not come back to it, and can say no more than `guestBytes` at once.
 */
export function startConversation(service: WebSocket, guestBytes?: number): Conversation {
  let line: WebSocket | undefined;
  const leave = () => setTimeout(() => service.terminate(), KEPT_MS);
  let leaving = leave();
  const isOpen = () => service.readyState === WebSocket.OPEN;
  const messages = createSealedMessages({
    conversation: randomUUID(),
    mostBytes: guestBytes,
    deflate: (plain) => deflateRawSync(plain, { level: 1 }),
    onText: (text) => isOpen() && service.send(text),
    // Only the service asks how far its messages have been read.
    onPing: () => undefined,
    onPong: (mark) => isOpen() && service.pong(mark),
    onHeard: () => messages.waiting() < MOST_WAITING / 2 && service.resume(),
  });
  const beat = setInterval(() => {
    if (Date.now() - messages.heardAt() > SILENT_MS) line?.terminate();
    else messages.probe();
  }, BEAT_MS);

  service.on('message', (data) => {
    messages.sendText(data as Buffer);
    if (messages.waiting() > MOST_WAITING) service.pause();
  });
  service.on('ping', (mark) => messages.ping(String(mark)));
  service.on('error', () => {});
  service.on('close', (code, reason) => {
    clearInterval(beat);
    clearTimeout(leaving);
    line?.close(UNSENDABLE.has(code) ? 1001 : code, reason);
  });

  return {
    isOpen,
    end: () => service.terminate(),
    continueOver(device, sealing) {
      clearTimeout(leaving);
      const before = line;
      line = device;
      before?.terminate();
      const hear = messages.attach({
        sealing,
        send: (sealed) => device.readyState === WebSocket.OPEN && device.send(sealed),
        // Nobody knows what has got lost.
        onBroken: () => service.terminate(),
      });
      device.on('message', (data) => hear(new Uint8Array(data as Buffer) as Bytes));
      device.on('close', (code) => {
        if (line !== device) return;
        line = undefined;
        messages.detach();
        if (guestBytes !== undefined || GOODBYES.has(code)) service.terminate();
        else leaving = leave();
      });
    },
  };
}
