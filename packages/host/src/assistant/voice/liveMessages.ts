import { type Fields, fieldsOf, textOf } from '@brenvik/shared-types';

export interface ToolCall {
  readonly id: string;
  readonly name: string;
  readonly args: Fields;
}

/** What the speech service tells in a call. */
export type LiveEvent =
  /** The call can begin. */
  | { readonly kind: 'ready' }
  /** A piece of what the user says. It may come late, when the answer has begun. */
  | { readonly kind: 'heard'; readonly text: string }
  | { readonly kind: 'pause' }
  /** Base64 of 16-bit PCM, mono, 24 kHz. */
  | { readonly kind: 'speech'; readonly audio: string }
  | { readonly kind: 'said'; readonly text: string }
  /** The user has spoken over the answer. */
  | { readonly kind: 'interrupted' }
  /** All that belongs to the answer has been sent, and it has been played. */
  | { readonly kind: 'turnEnd' }
  /** All speech of the answer has been sent. */
  | { readonly kind: 'allSaid' }
  | { readonly kind: 'calls'; readonly calls: readonly ToolCall[] }
  | { readonly kind: 'cancelled'; readonly ids: readonly string[] }
  /** The call can be resumed from here. */
  | { readonly kind: 'handle'; readonly handle: string }
  /** The service closes the connection soon. */
  | { readonly kind: 'leaving'; readonly leftMs: number };

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
const textIn = (value: unknown) => textOf(fieldsOf(value).text) ?? '';

/** One message can tell several things. They come in the order in which a call goes on. */
export function readLiveMessage(message: Fields): LiveEvent[] {
  const told: LiveEvent[] = [];
  const content = fieldsOf(message.serverContent);

  if (message.setupComplete) told.push({ kind: 'ready' });
  const { newHandle, resumable } = fieldsOf(message.sessionResumptionUpdate);
  const handle = textOf(newHandle);
  if (handle && resumable === true) told.push({ kind: 'handle', handle });

  const heard = textIn(content.inputTranscription);
  if (heard) told.push({ kind: 'heard', text: heard });
  if (fieldsOf(message.voiceActivity).voiceActivityType === 'ACTIVITY_END') {
    told.push({ kind: 'pause' });
  }
  for (const part of listOf(fieldsOf(content.modelTurn).parts)) {
    const audio = textOf(fieldsOf(fieldsOf(part).inlineData).data);
    if (audio) told.push({ kind: 'speech', audio });
  }
  const said = textIn(content.outputTranscription);
  if (said) told.push({ kind: 'said', text: said });

  const calls = listOf(fieldsOf(message.toolCall).functionCalls).map(fieldsOf);
  if (calls.length > 0) {
    told.push({
      kind: 'calls',
      calls: calls.map(({ id, name, args }) => ({
        id: textOf(id) ?? '',
        name: textOf(name) ?? '',
        args: fieldsOf(args),
      })),
    });
  }
  const ids = listOf(fieldsOf(message.toolCallCancellation).ids).map(String);
  if (ids.length > 0) told.push({ kind: 'cancelled', ids });

  if (content.interrupted) told.push({ kind: 'interrupted' });
  if (content.generationComplete) told.push({ kind: 'allSaid' });
  if (content.turnComplete) told.push({ kind: 'turnEnd' });
  if (message.goAway) {
    const seconds = Number.parseFloat(textOf(fieldsOf(message.goAway).timeLeft) ?? '');
    told.push({ kind: 'leaving', leftMs: Number.isFinite(seconds) ? seconds * 1000 : 0 });
  }
  return told;
}
