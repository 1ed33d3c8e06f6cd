/*
 * Does for the desktop process what needs a browser page: clipboard, pictures, notices, sound, and
 * the look and life of the app's iframe. `PageLink.serve` names a service and sends its arguments
 * as JSON, which is why pictures travel as base64 text. The services share one iframe element, and
 * its inline style also carries state: the zoom set here is read back when a site is placed. Once
 * the iframe has been removed, services that need the app's window reject.
 */
import type { FrameColors } from '../contract';
import type { SiteFrames } from './siteFrames';

export type EditCommand = 'copy' | 'cut' | 'paste' | 'selectAll' | 'undo' | 'redo';

/** What only a page can do for the desktop process. */
export interface PageServices extends SiteFrames {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /** A PNG file in base64, or "" without an image. */
  readImage(): Promise<string>;
  /** Both pictures in base64; `quality` counts to 1. */
  toJpeg(png: string, quality: number): Promise<string>;
  /** Tells whether the user clicked it. */
  notify(title: string, body: string): Promise<boolean>;
  beep(): Promise<void>;
  reload(): Promise<void>;
  zoom(factor: number): Promise<void>;
  edit(command: EditCommand): Promise<void>;
  setColors(colors: FrameColors): Promise<void>;
  /** Puts the page into the middle of a larger window. */
  resizePage(width: number, height: number): Promise<void>;
  /** Opens an address in a new tab. False if the browser blocks it. */
  openTab(address: string): Promise<boolean>;
  /** Ends the app's page. Its unload handlers have run when this resolves. */
  unload(): Promise<void>;
  close(): Promise<void>;
}

export function pageServices(frame: HTMLIFrameElement): Omit<PageServices, keyof SiteFrames> {
  // Looks the window up at each call, because `contentWindow` becomes null when the iframe leaves
  // the document.
  const app = () => {
    if (!frame.contentWindow) throw new Error('The page is not there.');
    return frame.contentWindow;
  };
  const { clipboard } = navigator;
  const base64Of = async (blob: Blob) => {
    const reader = new FileReader();
    reader.readAsDataURL(blob);
    await new Promise((resolve) => {
      reader.onload = resolve;
    });
    // The reader gives `data:image/png;base64,iVBO...`. Base64 has no comma, so cutting through
    // the last one leaves just `iVBO...`.
    return String(reader.result).replace(/^.*,/, '');
  };
  // `atob` returns one character per byte, so each character code is a byte of the PNG file.
  const pictureOf = (png: string) =>
    createImageBitmap(new Blob([Uint8Array.from(atob(png), (sign) => sign.charCodeAt(0))]));

  return {
    readText: () => clipboard.readText(),
    writeText: (text) => clipboard.writeText(text),
    async readImage() {
      const items = await clipboard.read();
      const item = items.find(({ types }) => types.includes('image/png'));
      return item ? base64Of(await item.getType('image/png')) : '';
    },
    async toJpeg(png, quality) {
      const image = await pictureOf(png);
      const canvas = new OffscreenCanvas(image.width, image.height);
      const context = canvas.getContext('2d');
      if (context) {
        // JPEG has no transparency.
        context.fillStyle = 'white';
        context.fillRect(0, 0, image.width, image.height);
        context.drawImage(image, 0, 0);
      }
      return base64Of(await canvas.convertToBlob({ type: 'image/jpeg', quality }));
    },
    async notify(title, body) {
      // The browser asks the user only while the permission is still `default`. An earlier refusal
      // goes straight to the error below.
      if (Notification.permission === 'default') await Notification.requestPermission();
      if (Notification.permission !== 'granted') throw new Error('Notifications are not allowed.');
      const notice = new Notification(title, { body, icon: '/~shell/icon' });
      // Stays pending as long as the notice does, so `PageLink.serve` sets no deadline for this
      // service. The first event settles it: a close after a click changes nothing.
      return new Promise((resolve, reject) => {
        notice.onclick = () => resolve(true);
        notice.onclose = () => resolve(false);
        notice.onerror = () => reject(new Error('This computer shows no notifications.'));
      });
    },
    async beep() {
      const audio = new AudioContext();
      const tone = new OscillatorNode(audio, { frequency: 660 });
      const level = new GainNode(audio, { gain: 0.15 });
      // An exponential ramp cannot reach zero, so it ends at a level too low to hear.
      level.gain.exponentialRampToValueAtTime(0.001, audio.currentTime + 0.25);
      tone.connect(level).connect(audio.destination);
      tone.start();
      tone.stop(audio.currentTime + 0.25);
      // Closing the audio context earlier would cut the tone off.
      await new Promise((resolve) => {
        tone.onended = resolve;
      });
      await audio.close();
    },
    async reload() {
      app().location.reload();
    },
    async zoom(factor) {
      // `placeSite` reads this value and divides by it: at 1.5, a bound of 300 becomes 200px.
      frame.style.zoom = String(factor);
    },
    async edit(command) {
      app().document.execCommand(command);
    },
    async setColors({ background }) {
      const theme = document.querySelector('meta[name=theme-color]') as HTMLMetaElement;
      theme.content = background;
      for (const element of [document.documentElement, document.body]) {
        element.style.background = background;
      }
    },
    async resizePage(width, height) {
      // The window may still get its own size.
      const middle = (length: number) => `round(up, 50% - ${length / 2}px, 1px)`;
      Object.assign(frame.style, {
        inset: 'auto',
        left: middle(width),
        top: middle(height),
        width: `${width}px`,
        height: `${height}px`,
      });
    },
    async openTab(address) {
      const tab = window.open(address, '_blank');
      // Cuts the new tab's reference back to this window.
      if (tab) tab.opener = null;
      return tab !== null;
    },
    async unload() {
      frame.remove();
    },
    async close() {
      // Goes first, so that the app's unload handlers run while this page still exists.
      frame.remove();
      window.close();
    },
  };
}
