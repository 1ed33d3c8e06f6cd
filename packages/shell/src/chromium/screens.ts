/*
 * Asks the browser for its screens on each call and can reduce them to the areas in their `avail`
 * fields, in the order of the answer.
 */
import type { Bounds } from '../contract';
import type { Session } from './protocol';

interface ScreenInfo {
  readonly availLeft: number;
  readonly availTop: number;
  readonly availWidth: number;
  readonly availHeight: number;
  readonly devicePixelRatio: number;
}

export async function readScreens(browser: Session): Promise<readonly ScreenInfo[]> {
  const method = 'Emulation.getScreenInfos';
  return (await browser.send<{ screenInfos: readonly ScreenInfo[] }>(method)).screenInfos;
}

/**
 * This drops `devicePixelRatio`; a caller that needs it takes `readScreens`.
 */
export async function readWorkAreas(browser: Session): Promise<readonly Bounds[]> {
  const screens = await readScreens(browser);
  return screens.map(({ availLeft, availTop, availWidth, availHeight }) => ({
    x: availLeft,
    y: availTop,
    width: availWidth,
    height: availHeight,
  }));
}
