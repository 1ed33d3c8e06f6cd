import { messageOf } from '@brenvik/shared-types';
import { PICTURE, type SavedPicture, savePicture } from '../savePicture';
import { outsideFence } from './fences';
import { SCRIPT_TIMEOUT_MS, withTimeout } from './runInPage';
import { sitePage } from './sitePage';

/** What is visible of the page. Null without a page, or when it is outside the call's fence. */
export async function capturePage(fenceId?: string): Promise<SavedPicture | null> {
  const page = sitePage();
  if (!page || outsideFence(fenceId) !== undefined) return null;
  try {
    const jpeg = await withTimeout(page.capture(PICTURE), SCRIPT_TIMEOUT_MS, 'no picture came');
    if (outsideFence(fenceId) !== undefined) return null;
    return await savePicture(jpeg, 'assistant-page.jpg');
  } catch (error) {
    console.warn(`assistantBrowser: capture failed — ${messageOf(error)}`);
    return null;
  }
}
