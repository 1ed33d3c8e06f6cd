import { startBrowserShell } from './browser/browserShell';
import { startChromiumShell } from './chromium/chromiumShell';
import type { Shell, ShellOptions } from './contract';

/** Real windows where they are possible, else the app in a tab of whatever browser the user opens. */
export async function startShell(options: ShellOptions): Promise<Shell> {
  const hasDisplay =
    process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
  try {
    if (hasDisplay || options.headless) return await startChromiumShell(options);
    options.log?.(`There is no display, so ${options.name} has no windows of its own.`);
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    options.log?.(`${options.name} cannot open windows of its own: ${reason}`);
  }
  return startBrowserShell(options);
}
