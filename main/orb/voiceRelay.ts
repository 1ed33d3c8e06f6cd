import { listen } from '../pageChannels';
import { getAllWindows } from '../windowManager';

/** Passes the levels from the window with the microphone to the orb, and the orb's commands back. */
export function registerVoiceRelay(): void {
  for (const channel of ['assistant:voiceMeter', 'assistant:puckCommand']) {
    listen(channel, (_sender, args) => {
      for (const window of getAllWindows()) window.send(channel, ...args);
    });
  }
}
