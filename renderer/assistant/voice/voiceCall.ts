import type { VoiceState } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import { MICROPHONE_GONE, microphoneProblem } from '../../app/sound/microphoneTexts';
import type { PcmPlayer } from '../../app/sound/pcmPlayer';
import { createStore } from '../../app/store';
import { openCallSound } from './callSound';

/** The spoken conversation, as this window sees it. */
export interface VoiceCall {
  readonly voice: VoiceState;
  /** A problem of the microphone, for the user. */
  readonly micError: string;
  /** The loudness of the microphone. 0 while it is muted. */
  readonly level: number;
  /** The loudness of the answer, at the moment when it is heard. */
  readonly speechLevel: number;
  readonly muted: boolean;
  readonly micMuted: boolean;
  /** This window has the microphone. */
  readonly isHere: boolean;
}

const OFF: VoiceState = { active: false, phase: 'idle' };

/** Read single parts of it with `useStorePart`: the levels change ten times a second. */
export const voiceCall = createStore<VoiceCall>(
  {
    voice: OFF,
    ...{ micError: '', level: 0, speechLevel: 0 },
    ...{ muted: false, micMuted: false, isHere: false },
  },
  async () => listen(),
);
const change = (part: Partial<VoiceCall>) => voiceCall.set({ ...voiceCall.snapshot(), ...part });

const UNREACHED = 'The assistant could not be reached. Try again in a moment.';
const ENDED_ELSEWHERE = 'The call was ended from another window.';

const bands = [0, 0, 0, 0];
/** The loudness in four bands from low to high, from 0 to 1. Whoever draws them reads them for each picture. */
export const voiceBands: readonly number[] = bands;

interface CallHere {
  readonly end: AbortController;
  /** Missing until the microphone is open. */
  player?: PcmPlayer;
}
/** The call that this window has begun, and whose microphone and speaker it has. */
let here: CallHere | undefined;
/** The host is being asked for a call. */
let asking: AbortController | undefined;

/** Another window has the microphone. */
function isElsewhere(): boolean {
  const { voice, isHere } = voiceCall.snapshot();
  return voice.active && !isHere;
}
/** What is muted here, while this window shows the call of another one. */
let ownMutes: Pick<VoiceCall, 'micMuted' | 'muted'> | undefined;

function listen(): void {
  const { assistant } = bridge;
  // Why a call has ended matters to the window that had it.
  assistant?.onVoiceState?.((state) => hearState(here || state?.active !== false ? state : OFF));
  assistant?.onVoiceAudioOut?.((speech) => {
    if (!voiceCall.snapshot().muted) here?.player?.enqueue(speech);
  });
  assistant?.onVoiceInterrupt?.(() => here?.player?.stop());
  // The window with the microphone tells the others, too.
  assistant?.onVoiceMeter?.(({ level, speechLevel, micMuted, muted }) => {
    if (!isElsewhere()) return;
    const { micMuted: isMicMuted, muted: isMuted } = voiceCall.snapshot();
    ownMutes ??= { micMuted: isMicMuted, muted: isMuted };
    change({ level, speechLevel, micMuted, muted });
  });
  // The host would go on talking to a page that is gone.
  addEventListener('pagehide', () => {
    if (here) void endCall();
  });
}

function hearState(state: VoiceState | undefined): void {
  if (typeof state?.active !== 'boolean' || typeof state.phase !== 'string') return;
  const { voice } = voiceCall.snapshot();
  // The reason why the last call has ended stays until the next one.
  const isOldNews = !state.active && !voice.active && !state.error;
  if (!isOldNews) change({ voice: state });
  if (state.active) return;
  if (ownMutes) change(ownMutes);
  ownMutes = undefined;
  // Before it ends a call, this window closes the sound itself.
  if (here && !state.error) change({ micError: ENDED_ELSEWHERE });
  closeSound();
}

function closeSound(): void {
  here?.end.abort();
  here = undefined;
  change({ isHere: false, level: 0, speechLevel: 0 });
}

async function openSound(): Promise<void> {
  if (here) return;
  const mine: CallHere = { end: new AbortController() };
  here = mine;
  change({ isHere: true, micError: '' });
  const giveUp = (micError: string) => {
    if (here !== mine) return;
    change({ micError });
    void endCall();
  };
  try {
    mine.player = await openCallSound({
      signal: mine.end.signal,
      isMicMuted: () => voiceCall.snapshot().micMuted,
      isSpeaking: () => voiceCall.snapshot().voice.phase === 'speaking',
      bands,
      onAudio: (base64) => bridge.assistant.voiceAudioIn(base64),
      onLevel: (level) => change({ level }),
      onSpeechLevel: (speechLevel) => change({ speechLevel }),
      onBargeIn: () => bridge.assistant.voiceBargeIn(),
      onProblem: (micError) => change({ micError }),
      onGone: () => giveUp(MICROPHONE_GONE),
    });
  } catch (error) {
    giveUp(microphoneProblem(error));
  }
}

/** The microphone closes before the host is told. */
async function endCall(): Promise<void> {
  asking?.abort();
  closeSound();
  // If the host does not answer, its call has ended with it, and the state stays as it was told last.
  hearState(await bridge.assistant.voiceStop().catch(() => undefined));
}

async function beginCall(projectPath: string): Promise<void> {
  const mine = new AbortController();
  asking = mine;
  change({ micError: '', voice: OFF });
  const state = await bridge.assistant.voiceStart(projectPath).catch(() => undefined);
  if (asking === mine) asking = undefined;
  if (!mine.signal.aborted) {
    if (!state) change({ micError: UNREACHED });
    hearState(state);
    if (state?.active) await openSound();
  } else if (state?.active) {
    // The user has given up while the host was connecting.
    await endCall();
  }
}

/** Begins a call, or ends the one that is there. */
export async function toggleCall(projectPath: string): Promise<void> {
  // The first one who listens connects the store.
  voiceCall.subscribe(() => {})();
  if (voiceCall.snapshot().voice.active) await endCall();
  // Nothing shows yet that the host connects, so a second press means the same as the first.
  else if (!asking) await beginCall(projectPath);
}

/** Mutes the answer. */
export function toggleSpeaker(): void {
  if (isElsewhere()) {
    bridge.assistant?.puckCommand?.('speaker');
    return;
  }
  const muted = !voiceCall.snapshot().muted;
  change({ muted });
  if (muted) here?.player?.stop();
}

export function toggleMicrophone(): void {
  if (isElsewhere()) {
    bridge.assistant?.puckCommand?.('mic');
    return;
  }
  const micMuted = !voiceCall.snapshot().micMuted;
  change({ micMuted, ...(micMuted && { level: 0 }) });
}

/** The user goes on in writing, and knows by now why the last call has failed. */
export function forgetLastCall(): void {
  const { voice, micError } = voiceCall.snapshot();
  if (!voice.active && (micError || voice.error)) change({ micError: '', voice: OFF });
}
