/** What the desktop process asks a window to do, because only a page can. */
export interface PageServices {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /** A PNG file in base64, or "" without an image. */
  readImage(): Promise<string>;
  /** Tells whether the user clicked it. */
  notify(title: string, body: string): Promise<boolean>;
  beep(): Promise<void>;
}

export function pageServices(): PageServices {
  const { clipboard } = navigator;
  return {
    readText: () => clipboard.readText(),
    writeText: (text) => clipboard.writeText(text),
    async readImage() {
      const items = await clipboard.read();
      const item = items.find(({ types }) => types.includes('image/png'));
      if (!item) return '';
      const reader = new FileReader();
      reader.readAsDataURL(await item.getType('image/png'));
      await new Promise((resolve) => {
        reader.onload = resolve;
      });
      return String(reader.result).replace(/^.*,/, '');
    },
    async notify(title, body) {
      if (Notification.permission === 'default') await Notification.requestPermission();
      if (Notification.permission !== 'granted') throw new Error('Notifications are not allowed.');
      const notice = new Notification(title, { body });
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
      level.gain.exponentialRampToValueAtTime(0.001, audio.currentTime + 0.25);
      tone.connect(level).connect(audio.destination);
      tone.start();
      tone.stop(audio.currentTime + 0.25);
      await new Promise((resolve) => {
        tone.onended = resolve;
      });
      await audio.close();
    },
  };
}
