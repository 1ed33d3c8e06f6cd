/*
 * Gathers what the host asks of the desktop into one object, `desktopServices`, partly from
 * functions written here and partly from imported ones. Code that needs the shell calls
 * `currentShell()` at each use, so none is needed while the module loads. Several failures become
 * plain results: a sound that cannot be played becomes a beep, a failed move to the trash becomes
 * false, and a failed microphone check becomes null.
 */
import type { ChildProcess } from 'node:child_process';
import { execFile, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { DesktopServices, Notice } from '@brenvik/host';
import { track, trackFeedEvent } from './account/telemetry';
import { verifyBrowserCheck } from './browser/browserCheck';
import { callBrowser } from './browser/callBrowser';
import { clipboardImageDir } from './clipboardImages';
import { currentShell } from './currentShell';
import { captureEditor } from './editorCapture';
import { maybePromptPtyLimitRaise } from './ptyLimit';
import { getAllWindows } from './windowManager';

export async function showNotification({ title, body }: Notice): Promise<void> {
  await currentShell().system.notify({ title, body }, () => {
    // With no window open, `window` is undefined and the callback does nothing.
    const [window] = getAllWindows();
    void window?.focus();
  });
}

let audition: ChildProcess | undefined;

/** Plays a sound for the picker in the settings. A new sound stops the previous one. */
function playNotificationSound(sound: string): { played: true } {
  const file = join('/System/Library/Sounds', `${sound}.aiff`);
  // A name such as "a/b" has the basename "b", so it gets the beep instead of a file from another
  // folder.
  const isBareName = basename(sound) === sound && !sound.includes('\\');
  if (process.platform === 'darwin' && sound !== 'default' && isBareName && existsSync(file)) {
    audition?.kill();
    const player = spawn('afplay', [file], { stdio: 'ignore' });
    audition = player;
    // Without a listener, the error of a player that cannot start would be thrown as an uncaught
    // exception.
    player.on('error', () => currentShell().system.beep());
    player.on('exit', () => {
      // A stopped player exits after its successor is stored. Without the comparison, its exit
      // would clear the successor, and the next sound could not stop that one.
      if (audition === player) audition = undefined;
    });
  } else {
    currentShell().system.beep();
  }
  return { played: true };
}

const JPEG_QUALITY = 72;

export const desktopServices: DesktopServices = {
  notify: showNotification,
  playSound: async (sound) => playNotificationSound(sound),
  trashItem: (path) =>
    currentShell()
      .system.trash(path)
      .then(
        () => true,
        () => false,
      ),
  // On other systems the browser asks when the page starts to record. macOS records silence until the app is allowed to.
  microphoneAccess: async () => (process.platform === 'darwin' ? macMicrophoneAccess() : null),
  // Text wins over a picture. Blanks alone count as no text, but other text is returned untrimmed.
  async readClipboard() {
    const { system } = currentShell();
    const text = await system.readText();
    if (text.trim()) return { text };
    const image = await system.readImage();
    if (!image) return null;
    const jpeg = await system.toJpeg(image.png, JPEG_QUALITY);
    const { width, height } = image;
    return { image: { jpegBase64: Buffer.from(jpeg).toString('base64'), width, height } };
  },
  writeClipboard: (text) => currentShell().system.writeText(text),
  captureEditor,
  ptyLimitReached: maybePromptPtyLimitRaise,
  track,
  feedEvent: trackFeedEvent,
  locale: () => Intl.DateTimeFormat().resolvedOptions().locale || 'en-US',
  clipboardImageDir,
  browser: callBrowser,
  verifyBrowserCheck,
};

/** Null if the microphone may be used, else the reason for the user. */
function macMicrophoneAccess(): Promise<string | null> {
  return new Promise((resolve) => {
    const script =
      'use framework "AVFoundation"\nreturn (current application\'s AVCaptureDevice\'s authorizationStatusForMediaType:"soun") as integer';
    execFile('osascript', ['-e', script], (error, stdout) => {
      // In AVFoundation, 1 means restricted and 2 denied. Not asked yet (0), allowed (3) and a
      // failed script all give null.
      const refused = !error && ['1', '2'].includes(stdout.trim());
      resolve(
        refused
          ? 'Brenvik is not allowed to use the microphone — turn it on in System Settings › Privacy & Security › Microphone, then try again.'
          : null,
      );
    });
  });
}
