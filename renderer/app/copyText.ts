import { bridge } from './bridge';

/** Whether the clipboard took the text. */
export async function copyText(text: string): Promise<boolean> {
  try {
    // An ordinary browser has its own way to the clipboard.
    await (bridge.clipboard?.writeText ?? ((written) => navigator.clipboard.writeText(written)))(
      text,
    );
    return true;
  } catch {
    return false; // the browser has refused it, or the page came without encryption
  }
}
