import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import type { Session } from './protocol';

/** The ways to open windows that do not look like a browser, the best one first. */
export type LaunchWay = 'isolated' | 'installed' | 'plain';
export const LAUNCH_WAYS: readonly LaunchWay[] = ['isolated', 'installed', 'plain'];

export interface Launcher {
  /** The origin of the pages. Their storage and permissions belong to it. */
  readonly origin: string;
  /** The window has no title bar: its buttons lie over the page. */
  readonly drawsControls: boolean;
  launch(address: string): Promise<unknown>;
}

const LETTERS = 'abcdefghijklmnopqrstuvwxyz234567';

/** The origin of an isolated app that a server provides: 32 free bytes and a fixed ending, in base 32. */
export function isolatedOrigin(host: string): string {
  const bytes = [...createHash('sha256').update(host).digest(), 0, 0, 2];
  const bits = bytes.map((byte) => byte.toString(2).padStart(8, '0')).join('');
  const letters = bits.match(/.{5}/g)?.map((five) => LETTERS[Number.parseInt(five, 2)]) ?? [];
  return `isolated-app://${letters.join('')}`;
}

async function install(browser: Session, origin: string, installFrom: string): Promise<Launcher> {
  const manifestId = `${origin}/`;
  await browser
    .send('PWA.install', { manifestId, installUrlOrBundleUrl: installFrom })
    .catch((error: Error) => {
      // That is the case from the second start on.
      if (!/already installed/.test(error.message)) throw error;
    });
  await browser.send('PWA.changeAppUserSettings', { manifestId, displayMode: 'standalone' });
  return {
    origin,
    drawsControls: true,
    launch: (url) => browser.send('PWA.launch', { manifestId, url }),
  };
}

export interface LauncherOptions {
  /** The page server, by its secret name. */
  readonly address: string;
  readonly program: string;
  readonly args: readonly string[];
  readonly headless: boolean;
}

/** Fails if the browser does not support this way. */
export function prepareLauncher(
  browser: Session,
  name: LaunchWay,
  options: LauncherOptions,
): Promise<Launcher> {
  const { address, program, args, headless } = options;
  if (name === 'isolated') {
    return install(browser, isolatedOrigin(new URL(address).host), address);
  }
  if (name === 'installed') return install(browser, address, `${address}/~shell/frame`);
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
