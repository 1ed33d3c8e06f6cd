import { hostHandle } from './host';
import { listen } from './pageChannels';
import { getAllWindows } from './windowManager';

/**
 * Features that are not built yet. Each function has its final interface and answers that the feature is missing. Its
 * lines are removed when the feature is built.
 */

const missing = (part: string) => `${part} is not part of this version yet.`;

/** The floating orb of the voice assistant. */
export function closePuckWindow(): void {}

/** Passes messages between the window with the microphone and the orb. */
function relay(channel: 'assistant:voiceMeter' | 'assistant:puckCommand'): void {
  listen(channel, (_sender, args) => {
    for (const window of getAllWindows()) window.send(channel, ...args);
  });
}

export function registerStandIns(): void {
  relay('assistant:voiceMeter');
  relay('assistant:puckCommand');
  hostHandle('assistant:puckShow', () => {
    throw new Error(missing('The voice assistant'));
  });
}
