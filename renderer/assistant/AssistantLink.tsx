import { useEffect, useEffectEvent } from 'react';
import { bridge } from '../app/bridge';
import { useSettings } from '../app/settings';
import { playActivityTick, playDoneTone } from '../app/sound/cues';
import { useStorePart } from '../app/store';
import { useBridgeEvent } from '../app/useBridgeEvent';
import { BrowserAccessDialog } from './BrowserAccessDialog';
import {
  toggleCall,
  toggleMicrophone,
  toggleSpeaker,
  voiceBands,
  voiceCall,
} from './voice/voiceCall';

/** What a signed-in window does for the assistant while its panel may be closed. Only its dialog is ever drawn. */
export function AssistantLink({ onOpenPanel }: { onOpenPanel: () => void }) {
  const { settings } = useSettings();
  // With several windows, the one that has the microphone speaks for the call.
  const isCallHere = useStorePart(voiceCall, ({ voice, isHere }) => voice.active && isHere);
  useMeters(isCallHere);
  useCues(settings !== undefined && settings.assistantSounds !== false);
  useOrb(isCallHere && settings?.assistantPuck !== false);
  useBridgeEvent(bridge.assistant?.onPuckCommand, (command) => {
    if (!isCallHere) return;
    if (command === 'mic') toggleMicrophone();
    else if (command === 'speaker') toggleSpeaker();
    else if (command === 'end') void toggleCall('');
    else onOpenPanel();
  });
  return <BrowserAccessDialog />;
}

/** The orb moves with the voices. */
function useMeters(isCallHere: boolean): void {
  const send = useEffectEvent(() => {
    const { level, speechLevel, micMuted, muted } = voiceCall.snapshot();
    const bands = [...voiceBands];
    bridge.assistant?.voiceMeter?.({ level, speechLevel, bands, micMuted, muted });
  });
  useEffect(() => {
    if (!isCallHere) return;
    // The timers of a hidden page run once a second, and that is when the orb is looked at. Those of a worker do not.
    const clock = new Worker(new URL('./meterClock.worker.ts', import.meta.url), {
      type: 'module',
    });
    clock.onmessage = () => send();
    return () => clock.terminate();
  }, [isCallHere]);
}

/** Work can be heard, so that a pause does not pass for silence. */
function useCues(isOn: boolean): void {
  const isWorking = useStorePart(voiceCall, ({ voice }) => voice.phase === 'working');
  useBridgeEvent(bridge.assistant?.onActivity, () => {
    const { voice, isHere } = voiceCall.snapshot();
    if (isOn && (isHere || !voice.active)) playActivityTick();
  });
  useEffect(() => {
    if (isOn && !isWorking) playDoneTone();
  }, [isOn, isWorking]);
}

function useOrb(isWanted: boolean): void {
  useEffect(() => {
    if (!isWanted) return;
    const show = (on: boolean) =>
      // The call goes on without it.
      void bridge.assistant?.puckShow?.(on).catch(() => undefined);
    show(true);
    return () => show(false);
  }, [isWanted]);
}
