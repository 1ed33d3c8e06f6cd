import { useEffect, useEffectEvent } from 'react';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { Dot } from '../app/controls/Dot';
import { useSettings } from '../app/settings';
import { playActivityTick, playDoneTone } from '../app/sound/cues';
import { useStorePart } from '../app/store';
import { TopBarEnd } from '../app/topbar/slots';
import { useBridgeEvent } from '../app/useBridgeEvent';
import { BrowserAccessDialog } from './BrowserAccessDialog';
import {
  toggleCall,
  toggleMicrophone,
  toggleSpeaker,
  voiceBands,
  voiceCall,
} from './voice/voiceCall';

interface AssistantLinkProps {
  /** Settings or projects are in front, and with the workspace its sign of a call is gone. */
  isCovered: boolean;
  onOpenPanel: () => void;
}

/** What a signed-in window does for the assistant while its panel may be closed. */
export function AssistantLink({ isCovered, onOpenPanel }: AssistantLinkProps) {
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
  return (
    <>
      <BrowserAccessDialog />
      {isCallHere && isCovered && (
        // The user must always see that the microphone is open.
        <TopBarEnd>
          <Button small kind="quiet" onClick={() => void toggleCall('')}>
            <Dot tone="success" live />
            End call
          </Button>
        </TopBarEnd>
      )}
    </>
  );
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
