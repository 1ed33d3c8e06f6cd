/*
 * Joins the desktop's own dialogs and clipboard tools with the services of a page into one
 * `System`. With a display the desktop is tried first and the page steps in where it cannot serve;
 * without one the page is used at once. Dialogs signal that by throwing `NotPossible`, the
 * clipboard helpers by undefined or false. The appearance is only stored here:
 * `setSystemAppearance` has to be called from outside to change it.
 */
import { dirname } from 'node:path';
import type { Appearance, Bounds, Off, PageDialogs, ShellWindow, System } from '../contract';
import { NotPossible } from '../contract';
import type { PageServices } from '../page/services';
import type { PageWindow } from '../pageWindow';
import { imageOf, readClipboardPng, readClipboardText, writeClipboardText } from './clipboard';
import { askQuestion, pickFiles } from './dialogs';
import { openTarget, revealFile } from './open';
import { pickInPage } from './pageFileDialog';
import { stayAwake } from './stayAwake';
import { moveToTrash } from './trash';

interface SystemOptions {
  /** The X11 id of a window, so that a dialog can belong to it. */
  readonly systemIdOf: (window: ShellWindow | undefined) => number | undefined;
  /** The window that the user is most likely looking at. */
  readonly currentWindow: () => PageWindow;
  readonly dialogs: PageDialogs;
  readonly workAreas: () => Promise<readonly Bounds[]>;
  /** If false, the clipboard and the dialogs of the user's display are not used. */
  readonly hasDisplay: boolean;
}

export interface WatchedSystem extends System {
  setSystemAppearance(appearance: Appearance): void;
}

export function createSystem(options: SystemOptions): WatchedSystem {
  const { systemIdOf, currentWindow, dialogs, workAreas, hasDisplay } = options;
  // The window is looked up on each call, so a request goes to the one that is current at that
  // moment.
  const serve = <K extends keyof PageServices>(name: K, ...args: Parameters<PageServices[K]>) =>
    currentWindow().link.serve(name, ...args);
  const listeners = new Set<(appearance: Appearance) => void>();
  let appearance: Appearance = 'light';

  /** Uses the desktop's dialogs if there are any, else those of the page. */
  async function native<T>(ask: () => Promise<T>, instead: () => Promise<T>): Promise<T> {
    if (!hasDisplay) return instead();
    try {
      return await ask();
    } catch (error) {
      // Other errors reach the caller. A dialog the user closed returns normally, so it does not
      // open a second one in the page.
      if (error instanceof NotPossible) return instead();
      throw error;
    }
  }

  return {
    pick: (window, dialog) =>
      native(
        () => pickFiles(systemIdOf(window), dialog),
        () => pickInPage(dialogs, window ?? currentWindow(), dialog),
      ),
    ask: (window, question) =>
      native(
        () => askQuestion(systemIdOf(window), question),
        () => dialogs.ask(window ?? currentWindow(), question),
      ),
    // `??` lets an empty text count as an answer; only undefined makes the page read instead.
    readText: async () => (hasDisplay ? await readClipboardText() : undefined) ?? serve('readText'),
    async writeText(text) {
      if (!hasDisplay || !(await writeClipboardText(text))) await serve('writeText', text);
    },
    async readImage() {
      const png = hasDisplay ? await readClipboardPng() : undefined;
      // An empty buffer also counts as an answer: `imageOf` turns it into undefined without asking
      // the page.
      return imageOf(png ?? Buffer.from(await serve('readImage'), 'base64'));
    },
    async toJpeg(png, quality) {
      const picture = Buffer.from(png).toString('base64');
      // The page gets the quality as a fraction, so 80 becomes 0.8.
      return Buffer.from(await serve('toJpeg', picture, quality / 100), 'base64');
    },
    openExternal: openTarget,
    reveal: (path) => revealFile(path, dirname(path)),
    trash: moveToTrash,
    async notify({ title, body }, clicked) {
      const shown = serve('notify', title, body);
      // The answer comes when the notice is closed, which may take hours. Only a refusal comes at once.
      void shown.then((isClicked) => isClicked && clicked()).catch(() => undefined);
      // Turns a refusal into a value, so this promise never rejects, even if it settles long after
      // the race is over.
      const refusal = shown.then(
        () => undefined,
        (error: Error) => new NotPossible(error.message),
      );
      // Silence for 300 ms counts as success. A refusal that comes later is dropped.
      const soon = new Promise<undefined>((resolve) => setTimeout(resolve, 300, undefined));
      const refused = await Promise.race([refusal, soon]);
      if (refused) throw refused;
    },
    beep: () => void serve('beep').catch(() => undefined),
    stayAwake,
    workAreas,
    appearance: () => appearance,
    onAppearance(listener): Off {
      // A set holds a listener once, so after adding the same function twice, one removal ends
      // both.
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    setSystemAppearance(now) {
      if (now === appearance) return;
      // Stored before the calls, so a listener that asks `appearance()` gets the new value.
      appearance = now;
      for (const listener of listeners) listener(now);
    },
  };
}
