import microphoneWorklet from './microphoneWorklet.ts?worker&url';
import { CAPTURE_SAMPLE_RATE } from './samples';
import { wakeContext } from './wakeContext';

/** 256 ms. */
const FRAME_SAMPLES = 4096;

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
  /** What was heard since the last whole frame. */
  readonly lastFrame: () => Float32Array;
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
    const [opened] = await Promise.all([
      askForStream(),
      context.audioWorklet.addModule(microphoneWorklet),
    ]);
    signal.throwIfAborted();
    for (const track of opened.getTracks()) track.addEventListener('ended', onGone);

    const source = new MediaStreamAudioSourceNode(context, { mediaStream: opened });
    const worklet = new AudioWorkletNode(context, 'microphone', {
      ...{ numberOfOutputs: 0, channelCount: 1, channelCountMode: 'explicit' },
    });
    source.connect(worklet);
    let frame = new Float32Array(FRAME_SAMPLES);
    let filled = 0;
    // The worklet's parts fill whole frames.
    worklet.port.onmessage = ({ data: part }: MessageEvent<Float32Array>) => {
      if (signal.aborted) return;
      frame.set(part, filled);
      filled += part.length;
      if (filled < FRAME_SAMPLES) return;
      const whole = frame;
      frame = new Float32Array(FRAME_SAMPLES);
      filled = 0;
      onFrame(whole);
    };
    const lastFrame = () => frame.subarray(0, filled);
    return { context, source, lastFrame };
  } catch (error) {
    close();
    throw error;
  }
}
