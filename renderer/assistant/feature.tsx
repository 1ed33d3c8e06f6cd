import type { FunctionComponent } from 'react';
import { notYet } from '../app/features/notYet';
import { loadOnUse } from '../app/loadOnUse';

export const AssistantPanel = loadOnUse(
  async () => (await import('./panel/AssistantPanel')).AssistantPanel,
);
/** The assistant's small window. */
export const VoicePuck: FunctionComponent = notYet('The voice assistant is');
