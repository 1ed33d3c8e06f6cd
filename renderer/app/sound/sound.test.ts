/*
 * Checks the pure helpers for sound with values worked out by hand: the PCM conversion, loudness,
 * the spectrum bands, and the rules for cutting and joining dictated pieces. No audio device is
 * needed.
 */
import { expect, test } from 'vitest';
import { joinTranscripts, speechChunkDue } from './dictation';
import { byteRms, fillLevelBands, rms } from './loudness';
import { decodePcm16Base64, pcm16Base64 } from './samples';

test('16-bit sound survives the way to the host and back, and what is too loud is cut off', () => {
  const samples = Float32Array.of(0, 1, -1, 2, -0.5);
  // Low byte first: 1 becomes 32767, or ff 7f, and -0.5 becomes -16384, or 00 c0. The 2 is clamped
  // to 1.
  expect(atob(pcm16Base64(samples))).toBe('\0\0\xff\x7f\0\x80\xff\x7f\0\xc0');
  expect([...decodePcm16Base64(pcm16Base64(samples))]).toEqual([
    ...[0, 32767 / 32768, -1, 32767 / 32768, -0.5],
  ]);
  // Three bytes hold one whole sample, -32768; the odd last byte is dropped.
  expect([...decodePcm16Base64(btoa('\0\x80\x01'))]).toEqual([-1]);
  expect(decodePcm16Base64('no base64!')).toHaveLength(0);
  // 960,000 bytes need 30 rounds of the encoder's loop, so this covers the joins between them.
  const long = new Float32Array(480_000).fill(0.25);
  expect(decodePcm16Base64(pcm16Base64(long))).toHaveLength(long.length);
});

test('loudness is 0 in silence and without sound, and 1 at the loudest', () => {
  expect([rms(new Float32Array(0)), rms(Float32Array.of(1, -1))]).toEqual([0, 1]);
  expect([byteRms(new Uint8Array(0)), byteRms(Uint8Array.of(128, 128))]).toEqual([0, 0]);
  expect(byteRms(Uint8Array.of(0, 0))).toBe(1);
});

test('the bands cover the lower part of the spectrum without gaps, and grow wider', () => {
  const bands = [0, 0, 0, 0];
  // 128 bins: the bands end before the bins 7, 23, 47 and 79.
  const spectrum = new Uint8Array(128).map((_none, bin) => (bin < 7 || bin >= 79 ? 255 : 0));
  fillLevelBands(spectrum, bands);
  expect(bands).toEqual([1, 0, 0, 0]);
  fillLevelBands(new Uint8Array(128).fill(255), bands);
  expect(bands).toEqual([1, 1, 1, 1]);
});

// The rows sit on both sides of each limit: 12 s needs 500 ms of quiet, 30 s needs none.
test.each([
  [11_999, 10_000, false],
  [12_000, 499, false],
  [12_000, 500, true],
  [30_000, 0, true],
])('after %i ms, with %i ms of quiet at the end, a piece is sent: %s', (audio, quiet, isDue) =>
  expect(speechChunkDue(audio, quiet)).toBe(isDue),
);

test('the pieces of a recording make one line, without those that failed', () => {
  expect(joinTranscripts([undefined, '', 'git ', ' status'])).toBe('git status');
});
