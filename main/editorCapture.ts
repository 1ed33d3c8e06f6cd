import { messageOf } from '@brenvik/shared-types';
import { hostClients, windowForClient } from './host';
import { PICTURE, type SavedPicture, savePicture } from './savePicture';

/** A picture of the editor that the user last turned to. Null if there is none to show. */
export async function captureEditor(): Promise<SavedPicture | null> {
  try {
    const window = windowForClient(hostClients.pick('screen')?.clientId);
    if (!window) return null;
    return await savePicture(await window.capture(PICTURE), 'assistant-view.jpg');
  } catch (error) {
    console.warn(`assistantVision: ${messageOf(error)}`);
    return null;
  }
}
