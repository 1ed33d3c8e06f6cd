/** Chromium's own way, which is not in the types yet. */
interface Announcer {
  ariaNotify?: (text: string) => void;
}

const HEARD_MS = 1000;

/** Reads a text out to people who use a screen reader. Nothing is seen of it. */
export function announce(text: string, from: Element = document.body): void {
  const { ariaNotify } = from as Announcer;
  if (ariaNotify) {
    ariaNotify.call(from, text);
    return;
  }
  const region = document.createElement('p');
  region.className = 'spoken';
  region.role = 'status';
  document.body.append(region);
  // Only a change of the region is read out, and not the region itself.
  requestAnimationFrame(() => region.append(text));
  setTimeout(() => region.remove(), HEARD_MS);
}
