/*
 * Runs one local HTTP server that answers voice samples and dictation as plain requests and live
 * calls as WebSocket upgrades. Its state is the current script with two queues, answers and clips,
 * which are used up from the front. `steer`, called directly or by a request to "/steer", changes
 * that state while calls go on. Each accepted upgrade becomes a `LiveCall`, which reads the
 * script, takes its answers and writes its log through the shared desk.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type Fields, fieldsOf, messageOf } from '@brenvik/shared-types';
import { WebSocketServer } from 'ws';
import { type HttpAnswer, nameOf, refusal, transcribed, voiceSample } from './clips';
import { type CallDesk, LiveCall, type LogEntry } from './liveCall';
import type { CallIncident, ClipAnswer, SpeechScript, SpokenAnswer } from './speechScript';

interface SpeechRequest {
  readonly path: string;
  readonly headers: IncomingMessage['headers'];
  readonly body: Fields;
}
export interface SpeechService {
  readonly address: string;
  /** The newest messages of all live calls. */
  readonly log: readonly LogEntry[];
  /**
   * The HTTP requests other than those to "/steer", including the ones refused for their key.
   */
  readonly requests: readonly SpeechRequest[];
  /** Replaces parts of the script. `now` befalls the newest call. */
  readonly steer: (change: SpeechScript & { readonly now?: CallIncident }) => void;
  /** Cuts every connection. */
  readonly stop: () => Promise<void>;
}

const LOG_LENGTH = 5000;
/**
 * Nothing may follow the method name, so a path with a query does not match and gets 404.
 */
const LIVE =
  /^\/ws\/google\.ai\.generativelanguage\.v1\w*\.GenerativeService\.BidiGenerateContent$/;

/**
 * Stands in for the speech models, so that calls, dictation and voice samples can be tried without a key. What it
 * answers is written in a script. It listens on the loopback interface only.
 */
export async function startSpeechService(
  script: SpeechScript = {},
  port = 0,
): Promise<SpeechService> {
  let now = script;
  let answers: SpokenAnswer[] = [];
  let clips: ClipAnswer[] = [];
  const log: LogEntry[] = [];
  const requests: SpeechRequest[] = [];
  let newest: LiveCall | undefined;

  function steer({ now: incident, ...change }: Parameters<SpeechService['steer']>[0]) {
    // Merges the top level only: a new `setup` replaces the whole old one.
    now = { ...now, ...change };
    if (Array.isArray(change.answers)) {
      // Replaces what is left of the queue. An answer A with `times: 2` and then B give A, A, B;
      // `times: 0` leaves an answer out.
      answers = change.answers.flatMap((answer) => Array(answer.times ?? 1).fill(answer));
    }
    // A copy, because `shift` takes clips out of it.
    if (change.clips) clips = [...change.clips];
    if (incident) newest?.befall(incident);
  }
  // Fills both queues from the first script.
  steer(script);

  // Without a key in the script every key is accepted, even an empty one.
  const isKnown = (key: string) => !now.key || key === now.key;
  const desk: CallDesk = {
    // A function, so that a running call sees what `steer` has changed.
    script: () => now,
    nextAnswer: (turn) =>
      typeof now.answers === 'function'
        ? now.answers(turn)
        : (answers.shift() ?? { say: 'The script has no more answers.' }),
    log(entry) {
      log.push(entry);
      if (log.length > LOG_LENGTH) log.shift();
    },
    isKnown,
    handles: new Map(),
  };

  async function answer(incoming: IncomingMessage): Promise<HttpAnswer> {
    const chunks: Buffer[] = [];
    for await (const chunk of incoming) chunks.push(chunk);
    const body = fieldsOf(JSON.parse(Buffer.concat(chunks).toString() || '{}'));
    const path = incoming.url ?? '';
    // Comes before the record and the key check, so steering needs no key and does not show up in
    // `requests`.
    if (path === '/steer') {
      steer(body);
      return { status: 200, body: {} };
    }
    requests.push({ path, headers: incoming.headers, body });
    if (!isKnown(keyOf(incoming))) {
      const text = 'API key not valid. Please pass a valid API key.';
      return refusal(400, 'INVALID_ARGUMENT', text, 'API_KEY_INVALID');
    }
    const [, model] = /\/models\/([^/:]+):generateContent$/.exec(path) ?? [];
    if (!model) return refusal(404, 'NOT_FOUND', `Nothing is at ${path}.`);
    const { responseModalities } = fieldsOf(body.generationConfig);
    const isSample = Array.isArray(responseModalities) && responseModalities.includes('AUDIO');
    // Each dictation takes one clip from the queue, whatever its sound is.
    return isSample ? voiceSample(model, body, now.words) : transcribed(clips.shift());
  }

  async function respond(incoming: IncomingMessage, response: ServerResponse) {
    const { status, body } = await answer(incoming).catch((error: unknown) =>
      refusal(400, 'INVALID_ARGUMENT', messageOf(error)),
    );
    response.writeHead(status, { 'content-type': 'application/json; charset=UTF-8' });
    response.end(JSON.stringify(body));
  }

  const server = createServer((incoming, response) => void respond(incoming, response));
  // `noServer` leaves the upgrade to the handler below, which can refuse a path or follow the
  // script's status before the handshake.
  const sockets = new WebSocketServer({ noServer: true });
  server.on('upgrade', (incoming: IncomingMessage, stream: Duplex, head: Buffer) => {
    const status = LIVE.test(incoming.url ?? '') ? now.setup?.status : 404;
    if (status) return refuseUpgrade(stream, status);
    sockets.handleUpgrade(incoming, stream, head, (socket) => {
      newest = new LiveCall(socket, keyOf(incoming), desk);
    });
  });
  server.listen(port, '127.0.0.1');
  // Port 0 lets the system choose, so the real port can be read only after this. A port already in
  // use makes it reject.
  await once(server, 'listening');

  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    log,
    requests,
    steer,
    async stop() {
      // `closeAllConnections` leaves out upgraded sockets, and `close` waits for open connections,
      // so the live calls have to be cut as well.
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

const keyOf = (incoming: IncomingMessage) => String(incoming.headers['x-goog-api-key'] ?? '');

/** The reason stands in the body, as in an answer over HTTP. */
function refuseUpgrade(stream: Duplex, status: number) {
  // The text is plain ASCII, so its length in characters is also its length in bytes, which
  // Content-Length needs.
  const body = JSON.stringify(refusal(status, nameOf(status), 'The script says no.').body);
  const head = [
    `HTTP/1.1 ${status} Refused`,
    'Content-Type: application/json',
    `Content-Length: ${body.length}`,
    'Connection: close',
  ];
  stream.end(`${head.join('\r\n')}\r\n\r\n${body}`);
}
