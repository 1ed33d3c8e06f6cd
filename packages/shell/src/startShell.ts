import { startBrowserShell } from './browser/browserShell';
import { BrowserEnded, startChromiumShell } from './chromium/chromiumShell';
import type { Shell, ShellOptions } from './contract';

/** Opens real windows if possible, else offers the app in a tab of any browser. */
export async function startShell(options: ShellOptions): Promise<Shell> {
  const hasDisplay =
    process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
  try {
    if (hasDisplay || options.headless) return await startWindows(options);
    options.log?.(`There is no display, so ${options.name} has no windows of its own.`);
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    options.log?.(`${options.name} cannot open windows of its own: ${reason}`);
  }
  return startBrowserShell(options);
}

/** A browser can crash once and work the next time. */
async function startWindows(options: ShellOptions): Promise<Shell> {
  try {
    return await startChromiumShell(options);
  } catch (error) {
    if (!(error instanceof BrowserEnded)) throw error;
    options.log?.(`${error.message} ${options.name} starts it again.`);
    return await startChromiumShell(options);
  }
}
