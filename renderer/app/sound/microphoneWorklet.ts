/**
 * Runs on the sound thread and hands the microphone's sound to the page, so that nothing is lost while the page is busy.
 * A browser loads it from a file of its own.
 */

/** Known on the sound thread only. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void;

/** 32 ms: what the page lacks when the user lets go of the button. */
const PART_SAMPLES = 512;

class MicrophoneProcessor extends AudioWorkletProcessor {
  private part = new Float32Array(PART_SAMPLES);
  private filled = 0;

  process([input]: Float32Array[][]): boolean {
    // A microphone that has ended gives none.
    const sound = input?.[0];
    for (let from = 0; sound && from < sound.length; ) {
      const piece = sound.subarray(from, from + PART_SAMPLES - this.filled);
      this.part.set(piece, this.filled);
      this.filled += piece.length;
      from += piece.length;
      if (this.filled < PART_SAMPLES) break;
      this.port.postMessage(this.part, [this.part.buffer]);
      this.part = new Float32Array(PART_SAMPLES);
      this.filled = 0;
    }
    return true;
  }
}

registerProcessor('microphone', MicrophoneProcessor);
