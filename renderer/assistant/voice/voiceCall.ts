import type { VoiceState } from '@brenvik/shared-types';
import { createStore } from '../../app/store';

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

/** Read single parts of it with `useStorePart`: the levels change ten times a second. */
export const voiceCall = createStore<VoiceCall>({
  voice: { active: false, phase: 'idle' },
  ...{ micError: '', level: 0, speechLevel: 0 },
  ...{ muted: false, micMuted: false, isHere: false },
});

/** The loudness in four bands from low to high, from 0 to 1. Whoever draws them reads them for each picture. */
export const voiceBands: readonly number[] = [0, 0, 0, 0];

/** Begins a call, or ends the one that is there. */
export async function toggleCall(_projectPath: string): Promise<void> {}
/** Mutes the answer. */
export function toggleSpeaker(): void {}
export function toggleMicrophone(): void {}
