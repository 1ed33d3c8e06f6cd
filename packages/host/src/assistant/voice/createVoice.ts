import { IPC, messageOf, type Stop, stopAll, type VoiceState } from '@brenvik/shared-types';
import { loadSecrets, loadSettings, SPEECH } from '@brenvik/state';
import type { HostCore } from '../../hostCore';
import type { Conversation } from '../conversation';
import { NO_KEY } from './speechFaults';
import { VoiceCall } from './voiceCall';
import { voiceSamples } from './voiceSamples';

type SpeechAddress = Pick<typeof SPEECH, 'address' | 'liveModel' | 'sampleModel'>;

const IDLE: VoiceState = { active: false, phase: 'idle' };
const ELSEWHERE = 'The assistant is already listening in another window.';
const LOST = 'The call has ended, because the connection to Brenvik’s service was lost.';
/** A quarter of a second in base64 is much shorter. */
const LONGEST_CHUNK = 64 * 1024;
/** Its settings name no voice, and the model does not tell which one it takes then. */
const DEFAULT_SAMPLE = 'Zephyr';

/** The spoken conversation: one call for the whole system, with the microphone and the speaker of one window. */
export function createVoice(
  core: HostCore,
  conversation: Conversation,
  speech = SPEECH as SpeechAddress,
) {
  const { router, messages, events, clients, desktop, stateDir } = core;
  const { address, liveModel: model } = speech;
  const key = () => String(loadSecrets(stateDir).geminiApiKey ?? '').trim();
  const sample = voiceSamples(address, speech.sampleModel);
  let current:
    | { readonly clientId: string; readonly call: VoiceCall; begun: Promise<VoiceState> }
    | undefined;

  const state = () => current?.call.state ?? IDLE;
  const tell = (told: VoiceState) => events.emit(IPC.assistant.voiceState, told);
  const refuse = (error: string): VoiceState => ({ ...IDLE, error });
  /** The call, when this client has its microphone. */
  const callOf = (clientId: string) => (current?.clientId === clientId ? current.call : undefined);

  function start(clientId: string, isHere: boolean, projectPath: string) {
    if (current?.clientId === clientId) return current.begun;
    if (current) {
      // Only one window may open its microphone. This one then sees the call of the other.
      setTimeout(() => events.emitTo(clientId, IPC.assistant.voiceState, state()), 100);
      return refuse(ELSEWHERE);
    }
    if (!key()) return refuse(NO_KEY);

    const call: VoiceCall = new VoiceCall({
      ...{ address, model, key, conversation, projectPath: projectPath || undefined },
      voiceName: loadSettings(stateDir).assistantVoiceName ?? '',
      tell(told) {
        if (!told.active && current?.call === call) current = undefined;
        tell(told);
      },
      speak: (audio) => events.emitTo(clientId, IPC.assistant.voiceAudioOut, audio),
      hush: () => events.emitTo(clientId, IPC.assistant.voiceInterrupt),
    });
    async function begin() {
      // The microphone of another device is none of this computer's business.
      const refusal = isHere ? await desktop.microphoneAccess().catch(messageOf) : null;
      if (refusal) call.end(refusal);
      return call.begin();
    }
    const begun = begin();
    current = { clientId, call, begun };
    return begun;
  }

  function end(): VoiceState {
    current?.call.end();
    return IDLE;
  }

  const stop: Stop = stopAll([
    () => void end(),
    router.register(IPC.assistant.voiceStart, ({ clientId, kind }, projectPath) =>
      start(clientId, kind === 'window', projectPath),
    ),
    router.register(IPC.assistant.voiceStop, end),
    router.register(IPC.assistant.previewVoice, (_, voiceName) =>
      sample(voiceName || DEFAULT_SAMPLE, key()),
    ),
    messages.listen(IPC.assistant.voiceAudioIn, (clientId, audio) => {
      if (audio.length <= LONGEST_CHUNK) callOf(clientId)?.hearMicrophone(audio);
    }),
    messages.listen(IPC.assistant.voiceBargeIn, (clientId) => callOf(clientId)?.bargeIn()),
    messages.listen(IPC.assistant.voiceText, (_, text) => current?.call.write(text)),
    clients.onLeave((clientId) => callOf(clientId)?.end()),
    // A client that was away has missed the end of its call. Others ignore the reason.
    clients.onHear((clientId) =>
      events.emitTo(clientId, IPC.assistant.voiceState, current ? state() : refuse(LOST)),
    ),
  ]);

  return {
    stop,
    /** Tells the user aloud of something that has happened. False when there is no call. */
    mention(text: string): boolean {
      if (!current) return false;
      current.call.mention(text);
      return true;
    },
  };
}
