/**
 * Turns base64 text into sound: bytes become samples in a buffer with one channel, which plays at
 * 24 kHz. The audio context is made at the first sample, kept for later ones, and made anew if
 * something plays after dispose.
 */
const SAMPLE_RATE = 24_000;

/** Plays 16-bit PCM that arrives as base64. A new sample stops the one before. */
export function createSamplePlayer() {
  let context: AudioContext | undefined;
  let playing: AudioBufferSourceNode | undefined;

  function play(base64: string): void {
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
    const data = new DataView(bytes.buffer);
    // Two bytes make one sample, so 5 bytes give 2 and the odd one is dropped.
    const count = Math.floor(bytes.length / 2);
    if (count === 0) return;
    context ??= new AudioContext({ sampleRate: SAMPLE_RATE });
    const sound = context.createBuffer(1, count, SAMPLE_RATE);
    const samples = sound.getChannelData(0);
    // The samples are little-endian and signed: -32768 becomes -1 and 16384 becomes 0.5.
    for (let index = 0; index < count; index += 1)
      samples[index] = data.getInt16(index * 2, true) / 0x8000;
    playing?.stop();
    playing = context.createBufferSource();
    playing.buffer = sound;
    playing.connect(context.destination);
    playing.start();
  }
  return {
    play,
    dispose: () => {
      void context?.close();
      context = undefined;
      playing = undefined;
    },
  };
}
