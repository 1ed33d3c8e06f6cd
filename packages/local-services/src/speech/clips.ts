/*
 * Builds the HTTP answers for voice samples and dictated clips, successes and errors alike, as a
 * status with a JSON body. A voice sample is made from the text and the voice in the request,
 * while a dictated clip is answered from the script alone. The readers of voice names and texts
 * also serve the live calls.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { type Fields, fieldsOf, textOf } from '@brenvik/shared-types';
import type { ClipAnswer } from './speechScript';
import { speechSound, VOICES, wavFile } from './speechSound';

export interface HttpAnswer {
  readonly status: number;
  readonly body: unknown;
}

export const refusal = (
  code: number,
  status: string,
  message: string,
  reason?: string,
): HttpAnswer => ({
  status: code,
  body: { error: { code, message, status, ...(reason && { details: [{ reason }] }) } },
});

/**
 * JSON leaves out undefined `parts`, so the candidate then has content without any parts.
 */
const answer = (parts: readonly object[] | undefined, finishReason = 'STOP'): HttpAnswer => ({
  status: 200,
  body: { candidates: [{ content: { parts, role: 'model' }, finishReason, index: 0 }] },
});

/** Reads a text aloud. */
export function voiceSample(model: string, body: Fields, words = false): HttpAnswer {
  const { speechConfig } = fieldsOf(body.generationConfig);
  const voice = voiceOf(speechConfig) ?? 'Kore';
  if (!VOICES.includes(voice)) {
    return refusal(400, 'INVALID_ARGUMENT', `Voice name ${voice} is not supported.`);
  }
  const samples = speechSound(writtenIn(body.contents), { voice, words });
  // The newer models answer a whole file, the older ones bare samples.
  const isFile = model.includes('3.8');
  const data = (isFile ? wavFile(samples, 24_000) : samples).toString('base64');
  const mimeType = isFile ? 'audio/wav' : 'audio/L16;codec=pcm;rate=24000';
  return answer([{ inlineData: { mimeType, data } }]);
}

export const voiceOf = (speechConfig: unknown) =>
  textOf(fieldsOf(fieldsOf(fieldsOf(speechConfig).voiceConfig).prebuiltVoiceConfig).voiceName);

/** The text in a list of contents. */
export function writtenIn(contents: unknown): string {
  const list = Array.isArray(contents) ? contents : [];
  const parts = list.flatMap((content) => fieldsOf(content).parts ?? []);
  // A part without text adds an empty string, so its joining space stays.
  return parts.map((part) => textOf(fieldsOf(part).text) ?? '').join(' ');
}

/** Answers a recorded clip. */
export async function transcribed(clip: ClipAnswer = ''): Promise<HttpAnswer> {
  // Called without a clip, as when the script's clips are used up, it takes the default and
  // answers an empty text.
  if (typeof clip === 'string') return answer([{ text: clip }]);
  await pause(clip.delay);
  const { status, message = 'The script says no.', blocked, finish, text } = clip;
  // A status wins over `blocked`, and both win over `finish` and `text`.
  if (status) return refusal(status, nameOf(status), message);
  if (blocked) return { status: 200, body: { promptFeedback: { blockReason: blocked } } };
  // With "MAX_TOKENS" and no text there are no parts at all; with neither, there is one part with
  // an empty text.
  return answer(finish && text === undefined ? undefined : [{ text: text ?? '' }], finish);
}

export const nameOf = (status: number) => (status === 429 ? 'RESOURCE_EXHAUSTED' : 'UNAVAILABLE');
