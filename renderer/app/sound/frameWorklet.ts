/**
 * Runs on the sound thread and gathers the microphone's sound into frames, so that nothing is lost while the page is
 * busy. A browser loads it from a file of its own.
 */

/** Known on the sound thread only. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void;

/** 256 ms. */
const FRAME_SAMPLES = 4096;

class FrameProcessor extends AudioWorkletProcessor {
  private frame = new Float32Array(FRAME_SAMPLES);
  private filled = 0;

  constructor() {
    super();
    // The page wants what there is of the last frame.
    this.port.onmessage = () => this.give(this.frame.slice(0, this.filled));
  }

  process([input]: Float32Array[][]): boolean {
    // A microphone that has ended gives none.
    const sound = input?.[0];
    for (let from = 0; sound && from < sound.length; ) {
      const part = sound.subarray(from, from + FRAME_SAMPLES - this.filled);
      this.frame.set(part, this.filled);
      this.filled += part.length;
      from += part.length;
      if (this.filled === FRAME_SAMPLES) this.give(this.frame);
    }
    return true;
  }

  private give(frame: Float32Array<ArrayBuffer>): void {
    this.port.postMessage(frame, [frame.buffer]);
    if (frame === this.frame) this.frame = new Float32Array(FRAME_SAMPLES);
    this.filled = 0;
  }
}

registerProcessor('frames', FrameProcessor);
