/*
 * Exports the panel and the small window as components whose modules load by dynamic import.
 */
import { loadOnUse } from '../app/loadOnUse';

export const AssistantPanel = loadOnUse(
  async () => (await import('./panel/AssistantPanel')).AssistantPanel,
);
/** The assistant's small window. */
export const VoicePuck = loadOnUse(async () => (await import('./orb/VoicePuck')).VoicePuck);
