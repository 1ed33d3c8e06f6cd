import { fillLevelBands, rms } from './loudness';
import { decodePcm16Base64, PLAYBACK_SAMPLE_RATE } from './samples';
import { wakeContext } from './wakeContext';

/** A piece that comes when nothing is queued starts so much later, so that the next one may be a little late. */
const PLAYBACK_LEAD_SECONDS = 0.06;
const LEVEL_WINDOW_SECONDS = 0.04;
const LEVEL_WINDOW_SAMPLES = PLAYBACK_SAMPLE_RATE * LEVEL_WINDOW_SECONDS;
/** Speech that breaks off within a wave would end with a click. */
const FADE_SECONDS = 0.008;

/** Plays speech that arrives in pieces, without gaps, and tells how loud it is when it is heard. */
export class PcmPlayer {
  private context: AudioContext | undefined;
  private analyser: AnalyserNode | undefined;
  private spectrum = new Uint8Array(0);
  /** Between the pieces and the analyser. Every stop fades it out, and the next piece gets a new one. */
  private volume: GainNode | undefined;
  private readonly playing = new Set<AudioBufferSourceNode>();
  private readonly levelTimers = new Set<ReturnType<typeof setTimeout>>();
  private nextStart = 0;

  constructor(private readonly onLevel?: (level: number) => void) {}

  /** Opens the speaker before the first piece comes, which would otherwise wait for it. */
  prepare(): AudioContext {
    if (!this.context) {
      this.context = new AudioContext({ sampleRate: PLAYBACK_SAMPLE_RATE });
      this.analyser = new AnalyserNode(this.context, {
        fftSize: 256,
        smoothingTimeConstant: 0.72,
      });
      this.analyser.connect(this.context.destination);
      this.spectrum = new Uint8Array(this.analyser.frequencyBinCount);
    }
    wakeContext(this.context);
    return this.context;
  }

  /** Takes 16-bit PCM in base64. */
  enqueue(base64: string): void {
    const samples = decodePcm16Base64(base64);
    if (samples.length === 0) return;
    const context = this.prepare();
    const buffer = context.createBuffer(1, samples.length, PLAYBACK_SAMPLE_RATE);
    buffer.copyToChannel(samples, 0);
    const source = new AudioBufferSourceNode(context, { buffer });
    source.connect(this.openVolume(context));
    const start = Math.max(this.nextStart, context.currentTime + PLAYBACK_LEAD_SECONDS);
    source.start(start);
    this.nextStart = start + buffer.duration;
    this.playing.add(source);
    source.onended = () => {
      source.disconnect();
      this.playing.delete(source);
    };
    this.announceLevels(samples, start - context.currentTime);
  }

  /** Bands from low to high, from 0 to 1. */
  readBands(bands: number[]): void {
    if (!this.analyser) {
      bands.fill(0);
      return;
    }
    this.analyser.getByteFrequencyData(this.spectrum);
    fillLevelBands(this.spectrum, bands);
  }

  /** How much is queued and not yet heard. */
  pendingSeconds(): number {
    return this.context ? Math.max(0, this.nextStart - this.context.currentTime) : 0;
  }

  stop(): void {
    for (const timer of this.levelTimers) clearTimeout(timer);
    this.levelTimers.clear();
    this.onLevel?.(0);
    this.nextStart = 0;
    if (!this.context || !this.volume) return;
    const now = this.context.currentTime;
    this.volume.gain.setValueAtTime(1, now).linearRampToValueAtTime(0, now + FADE_SECONDS);
    this.volume = undefined;
    for (const source of this.playing) source.stop(now + FADE_SECONDS);
    this.playing.clear();
  }

  dispose(): void {
    this.stop();
    this.context?.close().catch(() => {
      // It is closed already.
    });
    this.context = undefined;
    this.analyser = undefined;
  }

  private openVolume(context: AudioContext): GainNode {
    if (!this.volume) {
      this.volume = new GainNode(context);
      if (this.analyser) this.volume.connect(this.analyser);
    }
    return this.volume;
  }

  private announceLevels(samples: Float32Array, delaySeconds: number): void {
    const { onLevel } = this;
    if (!onLevel) return;
    for (let from = 0; from < samples.length; from += LEVEL_WINDOW_SAMPLES) {
      const level = rms(samples.subarray(from, from + LEVEL_WINDOW_SAMPLES));
      const heardIn = delaySeconds + from / PLAYBACK_SAMPLE_RATE;
      const timer = setTimeout(
        () => {
          this.levelTimers.delete(timer);
          onLevel(level);
        },
        Math.max(0, heardIn * 1000),
      );
      this.levelTimers.add(timer);
    }
  }
}
