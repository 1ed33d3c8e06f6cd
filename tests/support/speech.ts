import type { SpeechScript } from '@brenvik/local-services/speech/speechScript';
import { startSpeechService } from '@brenvik/local-services/speech/speechService';
import { speechSound } from '@brenvik/local-services/speech/speechSound';
import { updateSecrets } from '@brenvik/state';
import { startChatApp } from './chatAgent';
import type { AppWindow, Home } from './runningApp';

/** The only key that the speech service of the tests takes. */
const KEY = 'made-up';

/** Starts a scripted speech service and stores its key in this state folder. */
export async function connectSpeech(stateDir: string, script: SpeechScript = {}, port = 0) {
  const speech = await startSpeechService({ key: KEY, ...script }, port);
  updateSecrets((secrets) => ({ ...secrets, geminiApiKey: KEY }), stateDir);
  return speech;
}

/** Starts the app like `startChatApp`, with a speech service and a microphone into which a test speaks. */
export async function startVoiceApp(home: Home, project: string, script: SpeechScript = {}) {
  const speech = await connectSpeech(home.env.BRENVIK_STATE_DIR ?? '', script);
  home.env.BRENVIK_SPEECH_URL = speech.address;
  const started = await startChatApp(home, project);
  return {
    ...started,
    speech,
    microphone: await fakeMicrophone(started.app),
    async quit() {
      await started.quit();
      await speech.stop();
    },
  };
}

interface MicrophonePage {
  microphoneTracks: MediaStreamTrack[];
  hear: (base64: string) => Promise<void>;
}
const RATE = 48_000;

/** Replaces the microphone of this page. Words become sound, which the page records like any other. */
async function fakeMicrophone(app: AppWindow['app']) {
  await app.evaluate((rate) => {
    const page = globalThis as unknown as MicrophonePage;
    const context = new AudioContext({ sampleRate: rate });
    const room = context.createMediaStreamDestination();
    page.microphoneTracks = [];
    navigator.mediaDevices.getUserMedia = async () => {
      const stream = room.stream.clone();
      page.microphoneTracks.push(...stream.getTracks());
      return stream;
    };
    page.hear = async (base64) => {
      const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
      const samples = Float32Array.from(new Int16Array(bytes.buffer), (sample) => sample / 32_768);
      const buffer = context.createBuffer(1, samples.length, rate);
      buffer.copyToChannel(samples, 0);
      const source = new AudioBufferSourceNode(context, { buffer });
      source.connect(room);
      await context.resume();
      await new Promise((resolve) => {
        source.onended = resolve;
        source.start();
      });
    };
  }, RATE);
  return {
    /** Says something, and waits until it has been said. */
    say: (text: string) =>
      app.evaluate(
        (sound) => (globalThis as unknown as MicrophonePage).hear(sound),
        speechSound(text, { rate: RATE }).toString('base64'),
      ),
    isOpen: () =>
      app.evaluate(() =>
        (globalThis as unknown as MicrophonePage).microphoneTracks.some(
          ({ readyState }) => readyState === 'live',
        ),
      ),
  };
}
