import type { IncomingMessage } from 'node:http';
import { fieldsOf } from '@brenvik/shared-types';
import WebSocket from 'ws';
import { type LiveEvent, readLiveMessage } from './liveMessages';
import { type SpeechFault, whyEnded, whyRefused, whyUnreachable } from './speechFaults';

const PATH = '/ws/google.ai.generativelanguage.v1beta.GenerativeService.BidiGenerateContent';
const SETUP_MS = 10_000;
const MOST_BODY_BYTES = 16 * 1024;
const MOST_MESSAGE_BYTES = 16 * 1024 * 1024;
/** A lost network tells nothing. The service may take half a minute to answer a ping, but it is never silent so long. */
const PING_MS = 10_000;
const SILENT_MS = 40_000;
const OVER: SpeechFault = { text: 'The call has ended.', isFinal: true };

export interface LiveConnection {
  readonly send: (message: object) => void;
  /** Nothing is heard of it afterwards. */
  readonly close: () => void;
}
interface ConnectionParts {
  readonly address: string;
  readonly key: string;
  readonly setup: object;
  readonly signal: AbortSignal;
  readonly hear: (event: LiveEvent) => void;
  readonly lost: (fault: SpeechFault) => void;
}

/** Answers when sound may be sent, or why it cannot. */
export function connectLive(parts: ConnectionParts): Promise<LiveConnection | SpeechFault> {
  const { address, key, setup, signal, hear, lost } = parts;
  return new Promise((resolve) => {
    if (signal.aborted) return resolve(OVER);
    let socket: WebSocket;
    try {
      // The key stands in a header, because addresses end up in logs.
      socket = new WebSocket(address.replace(/^http/, 'ws') + PATH, {
        headers: { 'x-goog-api-key': key },
        handshakeTimeout: SETUP_MS,
        perMessageDeflate: false,
        maxPayload: MOST_MESSAGE_BYTES,
      });
    } catch (error) {
      return resolve(whyUnreachable(error));
    }
    let isReady = false;
    let isOver = false;
    let latestSignAt = Date.now();

    function close() {
      if (isOver) return;
      isOver = true;
      clearTimeout(late);
      clearInterval(pings);
      signal.removeEventListener('abort', giveUp);
      // The next connection is refused while this one is open, and a close handshake can take seconds.
      if (socket.readyState === WebSocket.OPEN) socket.close(1000);
      setTimeout(() => socket.terminate(), 500).unref();
    }
    function end(fault: SpeechFault) {
      if (isOver) return;
      close();
      if (isReady) lost(fault);
      else resolve(fault);
    }
    const giveUp = () => end(OVER);
    const late = setTimeout(
      () => end({ text: 'The speech service did not answer in time.', isFinal: false }),
      SETUP_MS,
    );
    const pings = setInterval(() => {
      if (Date.now() - latestSignAt > SILENT_MS) end(whyEnded(1006, '', key));
      else if (socket.readyState === WebSocket.OPEN) socket.ping();
    }, PING_MS);
    signal.addEventListener('abort', giveUp);

    socket.on('open', () => socket.send(JSON.stringify(setup)));
    socket.on('pong', () => {
      latestSignAt = Date.now();
    });
    socket.on('message', (data) => {
      latestSignAt = Date.now();
      for (const event of readLiveMessage(readRecord(data))) {
        if (isOver) return;
        if (event.kind !== 'ready') hear(event);
        else if (!isReady) {
          isReady = true;
          clearTimeout(late);
          resolve({
            send: (message) => {
              if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(message));
            },
            close,
          });
        }
      }
    });
    socket.on('unexpected-response', (_request, response) => {
      void readBody(response).then((body) => end(whyRefused(response.statusCode ?? 0, body, key)));
    });
    socket.on('close', (code, reason) => end(whyEnded(code, String(reason), key)));
    socket.on('error', (error) => end(whyUnreachable(error)));
  });
}

function readRecord(data: WebSocket.RawData) {
  try {
    return fieldsOf(JSON.parse(String(data)));
  } catch {
    // Nothing can be understood of it, and the call goes on.
    return {};
  }
}

async function readBody(response: IncomingMessage): Promise<string> {
  let body = '';
  try {
    for await (const chunk of response.setEncoding('utf8')) {
      body += chunk;
      if (body.length > MOST_BODY_BYTES) break;
    }
  } catch {
    // The status tells enough.
  }
  return body;
}
