/*
 * Maps a service name and its untyped arguments to one call on the desktop services. Arguments are
 * turned into text or a record before they are passed on, and a failure of an awaited call rejects
 * the returned promise.
 */
import type { BrowserCheck, Notice } from '@brenvik/host';
import { fieldsOf } from '@brenvik/shared-types';
import { desktopServices } from '../desktopServices';

/**
 * Only null and undefined give way to the other text; a number such as 0 becomes "0".
 */
const textOr = (value: unknown, other: string) => String(value ?? other);

/** Runs the services of the desktop that a host in the background service may ask for. */
export async function runService(name: string, args: readonly unknown[]): Promise<unknown> {
  const [first, second] = args;
  // The prefix is cut off and all arguments go along: "browser.previewStatus" asks the browser for
  // "previewStatus".
  if (name.startsWith('browser.'))
    return await desktopServices.browser(name.slice('browser.'.length), args);
  switch (name) {
    case 'notify':
      await desktopServices.notify(fieldsOf(first) as unknown as Notice);
      return true;
    case 'playSound':
      return await desktopServices.playSound(textOr(first, 'default'));
    case 'trashItem':
      return await desktopServices.trashItem(textOr(first, ''));
    case 'microphoneAccess':
      return await desktopServices.microphoneAccess();
    case 'readClipboard':
      return await desktopServices.readClipboard();
    case 'writeClipboard':
      await desktopServices.writeClipboard(textOr(first, ''));
      return true;
    case 'captureEditor':
      return await desktopServices.captureEditor();
    // Nothing keeps the controller, so this signal never aborts.
    case 'verifyBrowserCheck':
      // The host cannot reach it with a signal.
      return await desktopServices.verifyBrowserCheck(
        fieldsOf(first) as unknown as BrowserCheck,
        new AbortController().signal,
      );
    case 'ptyLimitReached':
      await desktopServices.ptyLimitReached();
      return true;
    // Not awaited: the answer is true as soon as the call returns.
    case 'telemetry':
      desktopServices.track(textOr(first, ''), fieldsOf(second));
      return true;
    case 'feedEvent':
      desktopServices.feedEvent(fieldsOf(first));
      return true;
    default:
      throw new Error(`Unknown service: ${name}`);
  }
}
