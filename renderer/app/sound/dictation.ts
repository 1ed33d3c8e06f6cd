import type { Stop } from '@brenvik/shared-types/stop';
import { ask } from '../ask';
import { bridge } from '../bridge';
import { createStore } from '../store';
import { rms } from './loudness';
import { type Microphone, openMicrophone } from './microphone';
import { MICROPHONE_GONE, microphoneProblem } from './microphoneTexts';
import { base64Of, CAPTURE_SAMPLE_RATE, concatSamples, pcm16 } from './samples';

const MIN_HOLD_MS = 300;
const SHORTEST_SAMPLES = 0.3 * CAPTURE_SAMPLE_RATE;
/** A frame that is not as loud counts as quiet. */
const QUIET_LEVEL = 0.02;
const QUIET_MS = 500;
const SOFT_CUT_MS = 12_000;
const HARD_CUT_MS = 30_000;
const LEVEL_GAP_MS = 80;

const milliseconds = (samples: number) => (samples * 1000) / CAPTURE_SAMPLE_RATE;

/** Whether a piece of a recording is sent now, while the user goes on: in a pause if it is long, else at the latest. */
export const speechChunkDue = (audioMs: number, quietMs: number) =>
  audioMs >= HARD_CUT_MS || (audioMs >= SOFT_CUT_MS && quietMs >= QUIET_MS);

export const joinTranscripts = (texts: readonly (string | undefined)[]) =>
  texts
    .filter(Boolean)
    .join(' ')
    .replace(/\s{2,}/g, ' ')
    .trim();

interface Recording {
  readonly startedAt: number;
  /** Aborted when the microphone closes. */
  readonly end: AbortController;
  microphone?: Microphone;
  /** Of the piece that is being recorded. */
  frames: Int16Array[];
  samples: number;
  quietSamples: number;
  /** One for each piece that was sent, in the order of speech. It is empty while the answer is missing. */
  readonly texts: (string | undefined)[];
  readonly inFlight: Promise<void>[];
  lastError?: string;
}

export interface DictationState {
  readonly phase: 'idle' | 'listening' | 'transcribing';
  /** The loudness of the voice, from 0 to 1. */
  readonly level: number;
  /** What the user should know about the last recording. */
  readonly note?: string;
}

/** Ends the recording of the field that listens. Only one field of the page listens at a time. */
let stopListening: (() => void) | undefined;

/** While a dictation listens, the microphone does not speak to the assistant. */
export const isDictating = () => stopListening !== undefined;

async function transcribe(recording: Recording): Promise<void> {
  const audio = base64Of(concatSamples(recording.frames, recording.samples));
  recording.frames = [];
  recording.samples = 0;
  recording.quietSamples = 0;
  const index = recording.texts.push(undefined) - 1;
  const dictate = () =>
    ask(bridge.terminal.dictate(audio, CAPTURE_SAMPLE_RATE), 'Brenvik did not answer.');
  let answer = await dictate();
  if (!answer.success) answer = await dictate();
  if (answer.success) recording.texts[index] = answer.text ?? '';
  else recording.lastError = answer.error ?? recording.lastError;
}

/** What the user is told about a recording that has ended, next to its text. */
function noteOf({ texts, lastError }: Recording, text: string): string | undefined {
  const failed = texts.filter((part) => part === undefined).length;
  if (text === '') {
    if (failed === 0) return 'Nothing heard.';
    if (!lastError) return 'Transcription failed.';
    return lastError.startsWith('Transcription')
      ? lastError
      : `Transcription failed — ${lastError}`;
  }
  if (failed === 0) return undefined;
  return failed === 1
    ? 'One stretch could not be transcribed.'
    : `${failed} stretches could not be transcribed.`;
}

/** Records speech for one field, and gives it the words. */
export function createDictation() {
  let receive: ((text: string) => void) | undefined;
  const state = createStore<DictationState>({ phase: 'idle', level: 0 });
  let recording: Recording | undefined;
  /** Recordings whose words are still to come. They are given in the order of speech. */
  let pending = 0;
  let earlier: Promise<unknown> = Promise.resolve();
  let levelAt = 0;

  /** An earlier recording may end while a newer one listens. */
  function show(change: Partial<DictationState> = {}) {
    const phase = recording ? 'listening' : pending > 0 ? 'transcribing' : 'idle';
    state.set({ ...state.snapshot(), phase, ...(recording ? {} : { level: 0 }), ...change });
  }

  function hear(mine: Recording, frame: Float32Array) {
    const level = rms(frame);
    // Done at once, so that the words do not wait for it at the end.
    mine.frames.push(pcm16(frame));
    mine.samples += frame.length;
    mine.quietSamples = level < QUIET_LEVEL ? mine.quietSamples + frame.length : 0;
    if (recording !== mine) return;
    const now = performance.now();
    if (now - levelAt > LEVEL_GAP_MS) {
      levelAt = now;
      show({ level: Math.min(1, 4 * level) });
    }
    if (speechChunkDue(milliseconds(mine.samples), milliseconds(mine.quietSamples)))
      mine.inFlight.push(transcribe(mine));
  }

  /** From now on nothing listens. The microphone closes with `end`. */
  function release(): Recording | undefined {
    const mine = recording;
    if (mine) stopListening = undefined;
    recording = undefined;
    return mine;
  }

  function start() {
    if (recording || !bridge.terminal?.dictate) return;
    stopListening?.();
    const mine: Recording = {
      ...{ startedAt: performance.now(), end: new AbortController() },
      ...{ frames: [], samples: 0, quietSamples: 0, texts: [], inFlight: [] },
    };
    recording = mine;
    stopListening = stop;
    show({ note: undefined });
    openMicrophone({
      signal: mine.end.signal,
      onFrame: (frame) => hear(mine, frame),
      onGone: () => recording === mine && void finish(MICROPHONE_GONE),
    }).then(
      (microphone) => {
        mine.microphone = microphone;
      },
      (error) => {
        if (recording !== mine) return;
        release();
        show({ note: microphoneProblem(error) });
      },
    );
  }

  async function finish(reason?: string): Promise<void> {
    const mine = release();
    if (!mine) return;
    if (mine.microphone) hear(mine, mine.microphone.lastFrame());
    const isTap = performance.now() - mine.startedAt < MIN_HOLD_MS && mine.texts.length === 0;
    if (mine.samples >= SHORTEST_SAMPLES && !isTap) mine.inFlight.push(transcribe(mine));
    // Closing takes a moment, and the words are already on their way.
    mine.end.abort();
    if (mine.texts.length === 0) {
      show({ note: reason ?? 'Hold the button while you speak.' });
      return;
    }
    pending += 1;
    show();
    const settled = Promise.all([earlier, ...mine.inFlight]);
    earlier = settled;
    await settled;
    pending -= 1;
    const text = joinTranscripts(mine.texts);
    if (text) receive?.(text);
    show({ note: reason ?? noteOf(mine, text) });
  }
  const stop = () => void finish();

  function cancel() {
    release()?.end.abort();
    show();
  }
  return {
    ...{ state, start, stop, cancel },
    /** Without the field, a recording ends, and words that are still to come are dropped. */
    giveTo(field: (text: string) => void): Stop {
      receive = field;
      return () => {
        receive = undefined;
        cancel();
      };
    },
    toggle() {
      if (recording) stop();
      else if (pending === 0) start();
    },
  };
}
