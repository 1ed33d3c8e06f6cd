import { failure, fieldsOf, messageOf, type Result } from '@brenvik/shared-types';
import { loadSecrets, SPEECH } from '@brenvik/state';
import { hostHandle } from './host';
import { STATE_DIR } from './stateDir';

/** At 16 kHz: 90 s, and 0.3 s. A shorter clip is a button that was only brushed. */
const MAX_PCM_BYTES = 16_000 * 2 * 90;
const MIN_PCM_BYTES = 16_000 * 2 * 0.3;
const REQUEST_TIMEOUT_MS = 20_000;
/** The model misses words that begin or end with the clip. */
const LEAD_SILENCE_MS = 200;
const TAIL_SILENCE_MS = 500;
const ERROR_CHARACTERS = 160;

const SYSTEM_INSTRUCTION = [
  'You transcribe speech for a developer who is dictating into a terminal.',
  "Return only the words that were spoken, as a single line of plain text, in the speaker's own language — never translate, never answer, never add quotes, labels or commentary.",
  'Keep commands, file paths, flags and identifiers exactly as said: "git status", "npm run dev", "src/main/index.ts".',
  'Spoken symbols become the symbol, with the spacing a shell expects.',
  '"dash dash" or "double dash" followed by a word is a long flag: a space, then "--" glued to the word. "dash" followed by one or more letters is a short flag: a space, then "-" glued to the letters.',
  '"dot" is ".", "slash" is "/", "pipe" is "|", "tilde" is "~", "star" is "*", "equals" is "=".',
  'Letters spelled out one at a time are lowercase and run together: "l a" is "la", "r f" is "rf". Command names are lowercase even when they sound like initials: "L S" is "ls", "C D" is "cd".',
  'Examples — "git status dash dash short" → "git status --short"; "npm run dev dash dash port 3000" → "npm run dev --port 3000"; "ls dash l a" → "ls -la"; "rm dash r f node modules" → "rm -rf node_modules"; "cd src slash main" → "cd src/main"; "git commit dash m fix the login bug" → "git commit -m fix the login bug".',
  'Do not end the line with a period unless the speaker clearly dictated one.',
  'If nothing intelligible was said, return an empty string.',
].join(' ');

/** Puts silence before and after mono 16-bit sound. */
function padPcm16(
  pcm: Buffer,
  rate: number,
  leadMs = LEAD_SILENCE_MS,
  tailMs = TAIL_SILENCE_MS,
): Buffer {
  const silence = (ms: number) => Buffer.alloc(2 * Math.round((rate * ms) / 1000));
  return Buffer.concat([silence(leadMs), pcm, silence(tailMs)]);
}

/** A WAV file of mono 16-bit sound. */
function wavFromPcm16(pcm: Buffer, rate: number): Buffer {
  const header = Buffer.alloc(44);
  header.write('RIFF', 0, 'latin1');
  header.writeUInt32LE(36 + pcm.length, 4);
  header.write('WAVEfmt ', 8, 'latin1');
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(rate, 24);
  header.writeUInt32LE(rate * 2, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write('data', 36, 'latin1');
  header.writeUInt32LE(pcm.length, 40);
  return Buffer.concat([header, pcm]);
}

/** Removes quotes around the whole line. `"a" "b"` is not one quoted text. */
function withoutQuotes(line: string): string {
  const [, open = '', inside = '', close = ''] = /^(["'`“‘])(.*)(["'`”’])$/su.exec(line) ?? [];
  return open && !inside.includes(open) && !inside.includes(close) ? inside.trim() : line;
}

/** One line that can be typed into a shell. Nothing in it acts as Enter or as another control character. */
export function cleanTranscript(text: string): string {
  const unfenced = text
    .trim()
    // The word after the fence is a language only if the line ends with it.
    .replace(/^```(?:[a-z]*\r?\n)?/i, '')
    .replace(/```$/, '')
    .trim();
  return (
    withoutQuotes(unfenced)
      .replace(/[\s\p{Cc}\p{Bidi_C}]+/gu, ' ')
      .trim()
      // Models end what they take for a sentence with a period. In "git add ." it belongs to the command.
      .replace(/([\p{L}\p{N}])\.$/u, '$1')
  );
}

function transcriptFromResponse(body: unknown): { text: string; error?: string } {
  const { promptFeedback, candidates } = fieldsOf(body);
  const { blockReason } = fieldsOf(promptFeedback);
  if (blockReason) return { text: '', error: `The model declined the clip (${blockReason}).` };
  const [first] = Array.isArray(candidates) ? candidates : [];
  const { parts } = fieldsOf(fieldsOf(first).content);
  const texts = (Array.isArray(parts) ? parts : []).map((part) => fieldsOf(part).text);
  return { text: cleanTranscript(texts.filter((text) => typeof text === 'string').join('')) };
}

/** Thinking counts as part of the answer, and could use up its length before the first word. */
const withoutThinking = (model: string) =>
  /gemini-2\./.test(model) ? { thinkingBudget: 0 } : { thinkingLevel: 'minimal' };

function requestBody(wav: Buffer): string {
  const inlineData = { mimeType: 'audio/wav', data: wav.toString('base64') };
  return JSON.stringify({
    systemInstruction: { parts: [{ text: SYSTEM_INSTRUCTION }] },
    contents: [{ role: 'user', parts: [{ inlineData }, { text: 'Transcribe this clip.' }] }],
    generationConfig: {
      ...{ temperature: 0, maxOutputTokens: 512 },
      thinkingConfig: withoutThinking(SPEECH.dictationModel),
    },
  });
}

/** The service explains a refusal in a record. Anything else is shown as it came. */
function refusalOf(body: string): string {
  try {
    const { message } = fieldsOf(fieldsOf(JSON.parse(body)).error);
    if (typeof message === 'string') return message;
  } catch {
    // It is no record.
  }
  return body;
}

async function send(clip: Buffer, rate: number, key: string): Promise<Result<{ text: string }>> {
  const address = `${SPEECH.address}/v1beta/models/${SPEECH.dictationModel}:generateContent`;
  const response = await fetch(address, {
    method: 'POST',
    headers: { 'x-goog-api-key': key, 'Content-Type': 'application/json' },
    body: requestBody(wavFromPcm16(padPcm16(clip, rate), rate)),
    // The key would travel with it.
    redirect: 'error',
    signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
  });
  if (!response.ok) {
    // A refusal may repeat the key.
    const reason = refusalOf(await response.text().catch(() => '')).replaceAll(key, '…');
    return failure(
      `Transcription failed (${response.status}). ${reason.slice(0, ERROR_CHARACTERS)}`,
    );
  }
  const { text, error } = transcriptFromResponse(await response.json().catch(() => undefined));
  return error ? failure(error) : { success: true, text };
}

/** Without a network, `fetch` names the reason in the cause alone. */
function reasonOf(error: unknown): string {
  const { code } = fieldsOf(fieldsOf(error).cause);
  return code ? `The speech service cannot be reached (${code}).` : messageOf(error);
}

/** Turns a clip of mono 16-bit sound in base64 into one line of text, with the user's own key. Never throws. */
export async function transcribe(audio: unknown, rate: unknown): Promise<Result<{ text: string }>> {
  const key = String(loadSecrets(STATE_DIR).geminiApiKey ?? '').trim();
  if (!key) return failure('Dictation needs a Gemini API key — add one in Settings › Voice.');
  // Such a key cannot be sent, and the failure would name it. Copied from a page, it may have hidden characters.
  if (!/^[!-~]+$/.test(key))
    return failure(
      'The Gemini API key has a character that no key has — paste it again in Settings › Voice.',
    );
  if (typeof audio !== 'string' || !audio) return failure('No audio arrived.');
  if (!Number.isInteger(rate) || Number(rate) < 8000 || Number(rate) > 48_000)
    return failure('Unsupported sample rate.');
  const clip = Buffer.from(audio, 'base64');
  if (clip.length > MAX_PCM_BYTES) return failure('That clip is too long for one line.');
  if (clip.length < (MIN_PCM_BYTES * Number(rate)) / 16_000) return { success: true, text: '' };
  try {
    return await send(clip, Number(rate), key);
  } catch (error) {
    const reason = reasonOf(error);
    console.warn('dictation: transcription failed', reason);
    return failure(/abort|timeout/i.test(reason) ? 'Transcription timed out.' : reason);
  }
}

export function registerDictationHandlers(): void {
  hostHandle('terminal:dictate', (_event, audio, rate) => transcribe(audio, rate));
}
