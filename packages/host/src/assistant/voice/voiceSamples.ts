/*
 * Asks a speech model to say one fixed sentence in a given voice and hands back the sound as
 * base64. The returned function looks in a map by voice name and calls the service on a miss. The
 * answer then goes through soundIn and bareSamples, which strip a WAV head.
 */
import { failure, fieldsOf, type Result, textOf } from '@brenvik/shared-types';
import { askApi } from '../../providers/askApi';
import { NO_KEY, whyRefused, whyUnreachable } from './speechFaults';

const TEXT = 'Hello, this is how I sound.';
const TIMEOUT_MS = 60_000;

type VoiceSample = Result<{ readonly audio: string }>;

/** Speaks a sample of each voice. Every new one costs the user money, so they are kept in memory. */
export function voiceSamples(address: string, model: string) {
  // Promises are kept, not results, so two requests for one voice at the same time share a single
  // paid call.
  const samples = new Map<string, Promise<VoiceSample>>();

  async function speak(voiceName: string, key: string): Promise<VoiceSample> {
    const voiceConfig = { prebuiltVoiceConfig: { voiceName } };
    const body = {
      contents: [{ parts: [{ text: TEXT }] }],
      generationConfig: { responseModalities: ['AUDIO'], speechConfig: { voiceConfig } },
    };
    try {
      const url = `${address}/v1beta/models/${model}:generateContent`;
      const headers = { 'x-goog-api-key': key };
      const answer = await askApi(url, { headers, body, timeoutMs: TIMEOUT_MS });
      if (answer.status !== 200) {
        return failure(whyRefused(answer.status, JSON.stringify(answer.body), key, model).text);
      }
      const audio = soundIn(answer.body);
      return audio ? { success: true, audio } : failure('The speech service sent no sound.');
    } catch (error) {
      return failure(whyUnreachable(error).text);
    }
  }

  return async (voiceName: string, key: string): Promise<VoiceSample> => {
    if (!key) return failure(NO_KEY);
    const sample = samples.get(voiceName) ?? speak(voiceName, key);
    samples.set(voiceName, sample);
    const { success } = await sample;
    // A failure is forgotten so that the next request tries again. A success stays, whatever key
    // comes later.
    if (!success) samples.delete(voiceName);
    return sample;
  };
}

function soundIn(body: unknown): string | undefined {
  const [first] = listOf(fieldsOf(body).candidates);
  const [part] = listOf(fieldsOf(fieldsOf(first).content).parts);
  const data = textOf(fieldsOf(fieldsOf(part).inlineData).data);
  return data ? bareSamples(Buffer.from(data, 'base64')).toString('base64') : undefined;
}
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Some models answer a whole WAV file. Its head would be heard as a click. */
function bareSamples(sound: Buffer): Buffer {
  if (sound.toString('latin1', 0, 4) !== 'RIFF') return sound;
  // The RIFF head takes 12 bytes. After it, a chunk is a four-byte name, a four-byte size and its
  // content: a 16-byte format chunk at 12 leads to 12 + 8 + 16 = 36, and the sound of a data chunk
  // there starts at 44.
  for (let at = 12; at + 8 <= sound.length; ) {
    const size = sound.readUInt32LE(at + 4);
    if (sound.toString('latin1', at, at + 4) === 'data') {
      return sound.subarray(at + 8, at + 8 + size);
    }
    // A chunk of odd length is followed by an empty byte.
    at += 8 + size + (size % 2);
  }
  // Without a data chunk the result is empty, and speak answers that no sound was sent.
  return Buffer.alloc(0);
}
