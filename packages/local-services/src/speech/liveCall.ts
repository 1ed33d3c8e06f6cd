/*
 * Plays the service's side of a live call over a WebSocket: it checks each message, notices from
 * the loudness of the sound when the user speaks, and plays scripted answers at a lifelike pace.
 * What the client sends leads to `#next`, directly or through `#nextWhenFree`, and `#next` starts
 * `#play`. One AbortController stands for the answer under way; aborting it ends the pauses of
 * `#play`. A turn ends in `#endTurn`, unless it is held open for the results of blocking tools.
 * The desk, with its script, log and handles, is shared by all calls.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { type Fields, fieldsOf, messageOf, textOf } from '@brenvik/shared-types';
import type { WebSocket } from 'ws';
import { voiceOf, writtenIn } from './clips';
import { complaintAbout, declaredTools } from './liveRules';
import type { CallIncident, SpeechScript, SpokenAnswer, SpokenTurn } from './speechScript';
import { speechSound } from './speechSound';

/** What all calls of the service share. */
export interface CallDesk {
  readonly script: () => SpeechScript;
  readonly nextAnswer: (turn: SpokenTurn) => SpokenAnswer;
  readonly log: (entry: LogEntry) => void;
  readonly isKnown: (key: string) => boolean;
  /** The calls that can be resumed, by their handles. */
  readonly handles: Map<string, LiveCall>;
}
/** `in` is what the client has written. */
export type LogEntry =
  | { readonly in: Fields }
  | { readonly out: Fields }
  | { readonly close: { readonly code: number; readonly reason: string } };

/** 100 ms of speech, which is sent four times as fast as it plays. */
const STEP_BYTES = 4800;
const STEP_MS = 25;
/**
 * Sent speech has 24,000 samples a second of two bytes each, so 48 bytes a millisecond, and a step
 * of 4800 bytes lasts 100 ms.
 */
const BYTES_A_MS = 48;
const LOUD = 0.01;
const START_MS = 100;
const END_MS = 500;
/**
 * Heard speech is taken as 16,000 samples a second of two bytes each, or 32 bytes a millisecond,
 * so a window lasts 20 ms.
 */
const WINDOW_BYTES = 640;

/**
 * Counts the handles and tool calls of all calls together, so that no id comes twice while the
 * process runs.
 */
let counter = 0;
/**
 * Each word keeps the space after it, so that pieces can simply be joined: "Here it is." becomes
 * "Here ", "it " and "is.".
 */
const pieces = (text = '') => text.match(/\S+\s*/g) ?? [];

/** The service's end of one live call. */
export class LiveCall {
  readonly #socket: WebSocket;
  readonly #desk: CallDesk;
  readonly #key: string;
  #setup: Fields | undefined;
  /** The answer that is under way, until it has been played. */
  #answer: AbortController | undefined;
  /** The answer waits for the results of its tools. */
  #isHeld = false;
  /** Another answer follows this one. */
  #isDue = false;
  #text = '';
  readonly #waiting = new Set<string>();
  /**
   * Ids taken back by an interruption. A late result for one of them is ignored instead of closing
   * the call.
   */
  readonly #cancelled = new Set<string>();
  #results: unknown[] = [];
  #isTalking = false;
  #loudMs = 0;
  #quietMs = 0;

  constructor(socket: WebSocket, key: string, desk: CallDesk) {
    this.#socket = socket;
    this.#desk = desk;
    this.#key = key;
    socket.on('message', (data) => {
      // A close reason may have at most 123 bytes, so the message is cut.
      this.#receive(fieldsOf(JSON.parse(String(data)))).catch((error: unknown) =>
        this.#socket.close(1011, messageOf(error).slice(0, 120)),
      );
    });
    socket.on('close', (code, reason) => {
      // Ends the pauses of `#play`, which would otherwise go on for a client that has left.
      this.#answer?.abort();
      desk.log({ close: { code, reason: String(reason) } });
    });
    // A connection that was cut ends with "close", too.
    socket.on('error', () => {});
  }

  get isOpen() {
    return this.#socket.readyState === this.#socket.OPEN;
  }

  /** Answers whether the call has ended, or soon will. */
  befall({ cut, close, goAway, interrupted }: CallIncident): boolean {
    if (cut) this.#socket.terminate();
    if (close) this.#socket.close(...close);
    if (goAway) void this.#goAway(goAway);
    if (interrupted) this.#interrupt();
    // `goAway` is left out, since the answer goes on until the time is up. `interrupted` counts
    // because `#interrupt` has already ended the turn, and `#play` must send no more of it.
    return Boolean(cut || close || interrupted);
  }

  #send(message: Fields) {
    if (!this.isOpen) return;
    this.#desk.log({ out: message });
    // The real service sends its JSON in binary frames, too.
    this.#socket.send(Buffer.from(JSON.stringify(message)));
  }

  async #goAway(timeLeft: string) {
    this.#send({ goAway: { timeLeft } });
    await pause(Number.parseFloat(timeLeft) * 1000);
    this.#socket.close(1008, 'The operation was aborted.');
  }

  async #receive(message: Fields) {
    this.#desk.log({ in: message });
    const complaint = complaintAbout(message, !this.#setup);
    if (complaint) return this.#socket.close(1007, complaint.slice(0, 120));
    if (message.setup) return this.#begin(fieldsOf(message.setup));
    if (message.toolResponse) return this.#takeResults(fieldsOf(message.toolResponse));
    if (message.clientContent) {
      const { turns, turnComplete } = fieldsOf(message.clientContent);
      this.#interrupt();
      if (turnComplete) this.#next(writtenIn(turns));
      return;
    }
    const { text, audio, audioStreamEnd } = fieldsOf(message.realtimeInput);
    if (text) {
      this.#interrupt();
      this.#next(String(text));
    } else if (audioStreamEnd && this.#isTalking) this.#userEnds();
    else if (audio) this.#hear(Buffer.from(textOf(fieldsOf(audio).data) ?? '', 'base64'));
  }

  async #begin(setup: Fields) {
    // Set before the first wait, so that a second setup during the delay is already refused.
    this.#setup = setup;
    const { delay, close } = this.#desk.script().setup ?? {};
    if (!this.#desk.isKnown(this.#key)) {
      return this.#socket.close(1007, 'API key not valid. Please pass a valid API key.');
    }
    // The earlier call serves only for the two checks below; nothing of its state is taken over.
    const handle = textOf(fieldsOf(setup.sessionResumption).handle);
    const earlier = handle ? this.#desk.handles.get(handle) : undefined;
    if (handle && !earlier) return this.#socket.close(1008, 'Requested entity was not found.');
    // The earlier connection has to be closed first.
    if (earlier?.isOpen) return this.#socket.close(1011, 'Internal error encountered.');
    await pause(delay);
    if (close) return this.#socket.close(...close);
    this.#send({ setupComplete: {} });
    this.#giveHandle();
  }

  #giveHandle() {
    if (!this.#setup?.sessionResumption) return;
    const newHandle = `handle-${++counter}`;
    this.#desk.handles.set(newHandle, this);
    this.#send({ sessionResumptionUpdate: { newHandle, resumable: true } });
  }

  #takeResults({ functionResponses }: Fields) {
    const responses = (Array.isArray(functionResponses) ? functionResponses : []).map(fieldsOf);
    let isWanted = false;
    for (const { id, response } of responses) {
      const call = textOf(id) ?? '';
      // Deleting tells at once whether the id was waiting. A second result for the same id is
      // therefore unknown and closes the call.
      if (this.#waiting.delete(call)) {
        isWanted = true;
        this.#results.push(response);
      } else if (!this.#cancelled.has(call)) {
        return this.#socket.close(1008, 'Requested entity was not found.');
      }
    }
    // With "call-3" and "call-4" open, the result of "call-3" is only stored; that of "call-4"
    // then starts the next answer.
    if (isWanted && this.#waiting.size === 0) this.#nextWhenFree();
  }

  /** A turn of the user ends with a pause. */
  #hear(samples: Buffer) {
    // A window needs one whole sample, or `loudness` would divide by zero. The counters are
    // fields, so speech and silence add up across messages.
    for (let at = 0; at + 1 < samples.length; at += WINDOW_BYTES) {
      const window = samples.subarray(at, at + WINDOW_BYTES);
      const ms = window.length / 32;
      if (loudness(window) > LOUD) {
        this.#loudMs += ms;
        this.#quietMs = 0;
      } else this.#quietMs += ms;
      // Short sounds with more than 200 ms of quiet between them do not add up to speech; shorter
      // gaps are forgiven.
      if (!this.#isTalking && this.#quietMs > 200) this.#loudMs = 0;
      if (!this.#isTalking && this.#loudMs >= START_MS) this.#userStarts();
      if (this.#isTalking && this.#quietMs >= END_MS) this.#userEnds();
    }
  }

  #userStarts() {
    this.#isTalking = true;
    this.#tellActivity('ACTIVITY_START');
    this.#interrupt();
  }

  #userEnds() {
    this.#isTalking = false;
    this.#loudMs = 0;
    this.#tellActivity('ACTIVITY_END');
    this.#nextWhenFree();
  }

  #tellActivity(voiceActivityType: string) {
    if (this.#desk.script().activity) this.#send({ voiceActivity: { voiceActivityType } });
  }

  #interrupt() {
    if (!this.#answer) return;
    this.#answer.abort();
    // Otherwise `#endTurn` would start the answer that was due.
    this.#isDue = false;
    if (this.#waiting.size > 0) {
      this.#send({ toolCallCancellation: { ids: [...this.#waiting] } });
      for (const id of this.#waiting) this.#cancelled.add(id);
      this.#waiting.clear();
    }
    this.#send({ serverContent: { interrupted: true } });
    this.#endTurn();
  }

  #endTurn() {
    this.#answer = undefined;
    this.#isHeld = false;
    this.#send({ serverContent: { turnComplete: true }, usageMetadata: { totalTokenCount: 940 } });
    // While tool calls are open, the session is not offered for resuming.
    if (this.#waiting.size === 0) this.#giveHandle();
    if (this.#isDue) this.#next();
  }

  /** An answer that is under way is finished first. */
  #nextWhenFree() {
    // A held answer only waits for results, so the next one may replace it. Any other is left to
    // finish, and `#endTurn` then starts the next.
    if (this.#answer && !this.#isHeld) this.#isDue = true;
    else this.#next();
  }

  #next(text = '') {
    this.#answer?.abort();
    const answer = new AbortController();
    this.#answer = answer;
    this.#isHeld = false;
    this.#isDue = false;
    this.#text = text;
    this.#play(answer.signal).catch((error: unknown) => {
      // An abort makes the pauses in `#play` throw. That is expected, so only other errors close
      // the call.
      if (!answer.signal.aborted) this.#socket.close(1011, messageOf(error).slice(0, 120));
    });
  }

  async #play(signal: AbortSignal) {
    const { generationConfig, sessionResumption, tools, ...setup } = this.#setup ?? {};
    const { hurry, words } = this.#desk.script();
    const declared = declaredTools(tools);
    // Taken before any wait, so an answer that is interrupted is used up all the same. `splice`
    // hands over the results and empties the list, so the next answer does not get them again.
    const answer = this.#desk.nextAnswer({
      text: this.#text,
      tools: declared.map(({ name }) => String(name)),
      results: this.#results.splice(0),
    });
    if (sessionResumption) this.#send({ sessionResumptionUpdate: { resumable: false } });
    if (setup.inputAudioTranscription) {
      for (const text of pieces(answer.heard)) {
        this.#send({ serverContent: { inputTranscription: { text } } });
      }
    }
    await pause(answer.delay, undefined, { signal });

    const voice = voiceOf(fieldsOf(generationConfig).speechConfig) ?? undefined;
    const sound = answer.say ? speechSound(answer.say, { voice, words }) : Buffer.alloc(0);
    const steps = Math.ceil(sound.length / STEP_BYTES);
    const spoken = pieces(answer.say);
    const beganAt = Date.now();
    // Goes one round past the last step, so that an answer without speech, which has 0 steps,
    // still meets its incident.
    for (let step = 0; step <= steps; step++) {
      if (step === steps >> 1 && this.befall(answer)) return;
      if (step === steps) break;
      const data = sound.subarray(step * STEP_BYTES, (step + 1) * STEP_BYTES).toString('base64');
      // Spreads the words over the steps: 5 words in 3 steps give the bounds 0, 2, 4 and 5. With
      // fewer words than steps, some steps have no text.
      const wordAt = (position: number) => Math.ceil((position * spoken.length) / steps);
      const text = spoken.slice(wordAt(step), wordAt(step + 1)).join('');
      this.#send({
        serverContent: {
          modelTurn: { parts: [{ inlineData: { mimeType: 'audio/pcm;rate=24000', data } }] },
          ...(text && setup.outputAudioTranscription ? { outputTranscription: { text } } : {}),
        },
      });
      await pause(hurry ? 0 : STEP_MS, undefined, { signal });
    }

    const functionCalls = (answer.tools ?? []).map(({ name, args = {} }) => {
      const id = `call-${++counter}`;
      this.#waiting.add(id);
      return { id, name, args };
    });
    if (functionCalls.length > 0) this.#send({ toolCall: { functionCalls } });
    const blocking = declared.filter(({ behavior }) => behavior === 'BLOCKING');
    // The turn stays open until the results are in.
    if (functionCalls.some((call) => blocking.some(({ name }) => name === call.name))) {
      // `#answer` stays set, so that an interruption can still cancel these calls. Tools not
      // declared as BLOCKING let the turn end, and their results start another answer later.
      this.#isHeld = true;
      return;
    }
    this.#send({ serverContent: { generationComplete: true } });
    // 48,000 bytes play for 1000 ms but are sent in ten steps of 25 ms, so about 750 ms are left.
    // Until they are over, speech can still interrupt.
    const left = sound.length / BYTES_A_MS - (Date.now() - beganAt);
    if (!hurry) await pause(Math.max(0, left), undefined, { signal });
    this.#endTurn();
  }
}

/**
 * The root mean square of the samples, from 0 to 1. It needs at least one sample and ignores an
 * odd last byte.
 */
function loudness(samples: Buffer): number {
  const count = samples.length >> 1;
  let sum = 0;
  for (let at = 0; at < count; at++) sum += (samples.readInt16LE(at * 2) / 32_768) ** 2;
  return Math.sqrt(sum / count);
}
