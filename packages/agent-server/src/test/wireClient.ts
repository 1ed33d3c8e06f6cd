/*
 * Connects to the service or a host over a WebSocket, sends JSON messages and keeps what comes
 * back. A response settles the `ask` that is waiting for its id; other messages are stored as
 * events or as terminal output. After each message, the questions of all pending `until` calls are
 * asked again, so a test can wait for a state instead of sleeping.
 */
import { once } from 'node:events';
import WebSocket from 'ws';
import type { RunningService } from './runningService';

type Address = Pick<RunningService, 'port' | 'token'>;

type Message = Record<string, unknown>;
const KEPT = 20_000;

/** A client that speaks the protocol directly, without any code of the app. */
export class WireClient {
  /** All events except terminal output. */
  readonly events: { channel: string; args: unknown[] }[] = [];
  /**
   * `text` is only the end of the output, at most `KEPT` characters, while `length` counts
   * everything that ever came.
   */
  private readonly output = new Map<string, { text: string; length: number }>();
  private lastId = 0;
  /**
   * Keyed by the exact id that was sent. A map tells 1 from "1", so a response must repeat the id
   * with its type.
   */
  private readonly answers = new Map<string | number, (message: Message) => void>();
  private readonly watchers = new Set<() => void>();

  private constructor(
    readonly socket: WebSocket,
    private readonly idPrefix: string,
  ) {
    // Without a listener, an `error` event would be thrown and could end the test run. A failed
    // connection still rejects in `open`, because `once` listens for errors itself.
    socket.on('error', () => {});
    socket.on('message', (data) => {
      const message = JSON.parse(String(data)) as Message;
      if (message.type === 'response') this.answers.get(message.id as string)?.(message);
      else this.hear(message as never);
      // Runs after the message has been stored, so that the questions see it. A watcher may remove
      // itself during this loop.
      for (const look of this.watchers) look();
    });
  }

  static async open(service: Address, path: string, prefix = 'w') {
    const headers = { Authorization: `Bearer ${service.token}` };
    const socket = new WebSocket(`ws://127.0.0.1:${service.port}${path}`, { headers });
    // The client listens before the connection opens, so a message that arrives right after
    // opening isn't lost.
    const client = new WireClient(socket, prefix);
    await once(socket, 'open');
    return client;
  }

  /** The control connection numbers its requests. */
  static control(service: Address) {
    return WireClient.open(service, '/host', '');
  }

  /** A desktop window: it starts the host, sends its greeting and subscribes to all events. */
  static async window(
    service: Address,
    capabilities = ['ui', 'screen', 'browser', 'voice', 'desktop'],
  ) {
    const control = await WireClient.control(service);
    const { result } = await control.ask('desktopHost.start', { locale: 'de-DE' });
    control.close();
    // The host listens on a port of its own, told in the answer, and accepts the same token.
    return WireClient.greeted(
      { ...service, port: (result as Address).port },
      '/client',
      capabilities,
    );
  }

  /** Says that it is a desktop window, whichever endpoint it connects to. */
  static async greeted(service: Address, path: string, capabilities: readonly string[]) {
    const client = await WireClient.open(service, path);
    const about = { kind: 'desktop', version: '1.2.3' };
    client.write({ type: 'hello', protocolVersion: 1, client: about, capabilities });
    client.write({ type: 'subscribe', channel: '*' });
    return client;
  }

  write(message: object): void {
    this.socket.send(JSON.stringify(message));
  }

  /** Answers the whole response message. */
  async ask(channel: string, ...args: unknown[]): Promise<Message> {
    this.lastId += 1;
    // With the prefix "w" the ids are "w1", "w2"; with an empty prefix they are the numbers 1, 2.
    const id = this.idPrefix ? `${this.idPrefix}${this.lastId}` : this.lastId;
    // Registered before the request is sent, so the response always finds it.
    const answer = new Promise<Message>((answered) => this.answers.set(id, answered));
    this.write({ id, type: 'invoke', channel, args });
    const message = await answer;
    this.answers.delete(id);
    return message;
  }

  /** Waits until `question` answers something. */
  async until<T>(question: () => T | undefined | false, deadlineMs = 20_000): Promise<T> {
    return await new Promise((resolve, reject) => {
      const late = setTimeout(() => end(reject, new Error('It did not come in time.')), deadlineMs);
      const end = <V>(settle: (value: V) => void, value: V) => {
        clearTimeout(late);
        this.watchers.delete(look);
        settle(value);
      };
      const look = () => {
        const found = question();
        // Any falsy answer means "not yet", including 0 and an empty string.
        if (found) end(resolve, found);
      };
      // Added before the first look. If that look already succeeds, `end` removes the watcher
      // again; in the reverse order it would stay behind.
      this.watchers.add(look);
      look();
    });
  }

  private hear(event: { channel: string; args: unknown[] }): void {
    // "terminal:data:t1" gives "t1". For other channels there is no match, and `terminal` is
    // undefined.
    const [, terminal] = /^terminal:data:(.*)$/.exec(event.channel) ?? [];
    if (terminal === undefined) {
      this.events.push(event);
      return;
    }
    const { text, length } = this.output.get(terminal) ?? { text: '', length: 0 };
    const piece = String(event.args[0]);
    // With 19,990 characters kept, a piece of 30 leaves the last 20,000 as `text`, while `length`
    // grows by the full 30.
    this.output.set(terminal, { text: (text + piece).slice(-KEPT), length: length + piece.length });
  }

  /** The last output of a terminal, and below it the length of all its output. */
  printed = (terminal: string) => this.output.get(terminal)?.text ?? '';
  printedLength = (terminal: string) => this.output.get(terminal)?.length ?? 0;

  close(): void {
    // Drops the connection at once, without the closing handshake.
    this.socket.terminate();
  }
}
