import { readFileSync } from 'node:fs';
import { imageOf } from './system/clipboard';

export interface Icon {
  readonly type: string;
  readonly content: string | Buffer;
}

/** The browser installs an app only if its icon has at least 144 by 144 points. */
export function readIcon(file: string): Icon {
  try {
    const content = readFileSync(file);
    if ((imageOf(content)?.width ?? 0) >= 144) return { type: 'image/png', content };
  } catch {
    // Without a picture the icon is a ring.
  }
  const content =
    '<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="0 0 64 64"><rect width="64" height="64" rx="14" fill="#292929"/><circle cx="32" cy="32" r="17" fill="none" stroke="#e8e8ea" stroke-width="5"/><circle cx="32" cy="32" r="6" fill="#e8e8ea"/></svg>';
  return { type: 'image/svg+xml', content };
}
