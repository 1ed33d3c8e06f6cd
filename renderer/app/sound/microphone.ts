import frameWorklet from './frameWorklet.ts?worker&url';
import { CAPTURE_SAMPLE_RATE } from './samples';
import { wakeContext } from './wakeContext';

/** The sound thread answers within a few milliseconds, unless the device hangs. */
const LAST_FRAME_MS = 200;

interface MicrophoneOptions {
  /** Closes the microphone, also while the user is still being asked for it. */
  readonly signal: AbortSignal;
  /** Gets 4096 samples at a time. */
  readonly onFrame: (samples: Float32Array) => void;
  /** The device was unplugged, or taken away by the system. */
  readonly onGone: () => void;
}

export interface Microphone {
  readonly context: AudioContext;
  readonly source: AudioNode;
  /** Waits for what was heard since the last whole frame. The microphone stays open. */
  readonly lastFrame: () => Promise<void>;
}

/** Rejects when the microphone cannot be opened, or when `signal` closed it meanwhile. */
export async function openMicrophone(options: MicrophoneOptions): Promise<Microphone> {
  const { signal, onFrame, onGone } = options;
  signal.throwIfAborted();
  if (!navigator.mediaDevices)
    throw new Error('the browser offers it only to pages with a secure address.');
  let stream: MediaStream | undefined;
  // The browser resamples the sound to the rate of the context.
  const context = new AudioContext({ sampleRate: CAPTURE_SAMPLE_RATE });
  let isClosed = false;
  function close() {
    for (const track of stream?.getTracks() ?? []) track.stop();
    if (!isClosed) void context.close();
    isClosed = true;
  }
  async function askForStream() {
    const audio = {
      ...{ channelCount: 1, echoCancellation: true },
      ...{ noiseSuppression: true, autoGainControl: true },
    };
    stream = await navigator.mediaDevices.getUserMedia({ audio });
    // The user may have answered after the end.
    if (isClosed) close();
    return stream;
  }
  signal.addEventListener('abort', close);
  try {
    wakeContext(context);
    const worklet = context.audioWorklet.addModule(frameWorklet);
    const [opened] = await Promise.all([askForStream(), worklet]);
    signal.throwIfAborted();
    for (const track of opened.getTracks()) track.addEventListener('ended', onGone);

    const source = new MediaStreamAudioSourceNode(context, { mediaStream: opened });
    const frames = new AudioWorkletNode(context, 'frames', {
      ...{ numberOfOutputs: 0, channelCount: 1, channelCountMode: 'explicit' },
    });
    source.connect(frames);
    frames.port.onmessage = ({ data }: MessageEvent<Float32Array>) => {
      if (!signal.aborted && data.length > 0) onFrame(data);
    };
    const lastFrame = () =>
      new Promise<void>((resolve) => {
        setTimeout(resolve, LAST_FRAME_MS);
        // A whole frame that was under way will do: it has just ended.
        frames.port.addEventListener('message', () => resolve(), { once: true });
        frames.port.postMessage('last');
      });
    return { context, source, lastFrame };
  } catch (error) {
    close();
    throw error;
  }
}
