/*
 * Keeps the last 16 loudness values and draws them as bars: a new value enters at the end and the
 * oldest leaves at the front. Silence resets them all, and a busy phase covers them with one even
 * height.
 */
import type { VoicePhase } from '@brenvik/shared-types';
import { type CSSProperties, useEffect, useState } from 'react';
import './VoiceBand.css';

const BARS = 16;
/**
 * One shared array, so setting silence again is no change to React.
 */
const SILENCE: readonly number[] = Array.from({ length: BARS }, () => 0);
const BUSY: ReadonlySet<VoicePhase> = new Set(['thinking', 'transcribing', 'working']);

interface VoiceBandProps {
  phase: VoicePhase;
  level: number;
  active: boolean;
  muted: boolean;
}

/** The loudness of the last moments, of the user or of the answer. */
export function VoiceBand({ phase, level, active, muted }: VoiceBandProps) {
  const [values, setValues] = useState(SILENCE);
  const isSpeaking = phase === 'speaking';
  // Muting silences the user's side only; an answer being spoken still moves the bars.
  const isSilent = !active || (muted && !isSpeaking);
  useEffect(() => {
    // A level of 0.1 gives 0.7 for the user and 0.52 for the answer, and loud values stop at 1.
    const next = Math.min(1, level * (isSpeaking ? 5.2 : 7));
    setValues((held) => (isSilent ? SILENCE : [...held.slice(1), next]));
  }, [level, isSpeaking, isSilent]);
  // The floor of 0.06 keeps a silent bar visible.
  const heights = values.map((value) => (BUSY.has(phase) ? 0.22 : Math.max(value, 0.06)));
  return (
    <div
      className="voice-band"
      aria-hidden
      data-phase={BUSY.has(phase) ? 'busy' : phase}
      data-muted={muted || undefined}
    >
      {heights.map((height, index) => (
        <i
          // biome-ignore lint/suspicious/noArrayIndexKey: the bars stand still, and their heights pass through them
          key={index}
          style={{ '--height': height, '--late': `${(index % 12) * 70}ms` } as CSSProperties}
        />
      ))}
    </div>
  );
}
