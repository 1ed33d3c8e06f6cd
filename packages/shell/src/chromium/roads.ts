import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import type { Session } from './protocol';

/** A way to get windows without a browser around them, the best one first. */
export type RoadName = 'isolated' | 'installed' | 'plain';
export const ROADS: readonly RoadName[] = ['isolated', 'installed', 'plain'];

export interface Road {
  /** Where the pages are at home: their storage and permissions belong to it. */
  readonly origin: string;
  /** The window has no title bar: its buttons lie over the page. */
  readonly drawsControls: boolean;
  launch(address: string): Promise<unknown>;
}

const LETTERS = 'abcdefghijklmnopqrstuvwxyz234567';

/** The name of an isolated app that is served live: any 32 bytes and a fixed ending, in base 32. */
export function isolatedOrigin(host: string): string {
  const bytes = [...createHash('sha256').update(host).digest(), 0, 0, 2];
  const bits = bytes.map((byte) => byte.toString(2).padStart(8, '0')).join('');
  const letters = bits.match(/.{5}/g)?.map((five) => LETTERS[Number.parseInt(five, 2)]) ?? [];
  return `isolated-app://${letters.join('')}`;
}

async function install(browser: Session, origin: string, installFrom: string): Promise<Road> {
  const manifestId = `${origin}/`;
  await browser
    .send('PWA.install', { manifestId, installUrlOrBundleUrl: installFrom })
    .catch((error: Error) => {
      // From the second start on it is there.
      if (!/already installed/.test(error.message)) throw error;
    });
  await browser.send('PWA.changeAppUserSettings', { manifestId, displayMode: 'standalone' });
  return {
    origin,
    drawsControls: true,
    launch: (url) => browser.send('PWA.launch', { manifestId, url }),
  };
}

export interface RoadOptions {
  /** The page server, by its secret name. */
  readonly address: string;
  readonly program: string;
  readonly args: readonly string[];
  readonly headless: boolean;
}

/** Not every browser has the first ways: they are young, and some makers leave them out. */
export function takeRoad(browser: Session, name: RoadName, options: RoadOptions): Promise<Road> {
  const { address, program, args, headless } = options;
  if (name === 'isolated') {
    return install(browser, isolatedOrigin(new URL(address).host), address);
  }
  if (name === 'installed') return install(browser, address, `${address}/~shell/host`);
  return Promise.resolve({
    origin: address,
    drawsControls: false,
    async launch(url: string) {
      if (headless) {
        await browser.send('Target.createTarget', { url, newWindow: true });
        return;
      }
      // A second start on the same profile hands its window to the browser that runs.
      const own = args.filter((flag) => !/remote-debugging|no-startup-window/.test(flag));
      spawn(program, [...own, `--app=${url}`], { stdio: 'ignore' }).on('error', () => {});
    },
  });
}
