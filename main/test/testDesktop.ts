/*
 * Starts the account part of the desktop process inside a test, without a real shell or window.
 * startDesktop sets the environment, loads the modules afresh, gives them a minimal shell and one
 * window, and returns ask to call channels and told to see what was sent. Clean-up hangs on
 * onTestFinished, so both helpers must be called while a test runs.
 */
import {
  type AccountServiceOptions,
  startAccountService,
} from '@brenvik/local-services/account/accountService';
import type { Requests } from '@brenvik/shared-types';
import type { Shell, ShellWindow } from '@brenvik/shell/contract';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { onTestFinished, vi } from 'vitest';

/** A real account service somewhere else, as far as the desktop can tell. */
export async function remoteService(intercept?: AccountServiceOptions['intercept']) {
  const service = await startAccountService({ folder: temporaryFolder(), intercept });
  onTestFinished(() => service.stop());
  return service.address;
}

interface DesktopOptions {
  readonly stateDir?: string;
  readonly apiUrl?: string;
  /** Stands for the user's browser, which gets the address of a provider's page. */
  readonly browser?: (address: string) => void;
  readonly env?: Readonly<Record<string, string>>;
}

/** The desktop process as it starts, with one window that remembers what it was told. */
export async function startDesktop({
  stateDir = temporaryFolder(),
  apiUrl = '',
  browser = () => {},
  env = {},
}: DesktopOptions = {}) {
  // env comes last and can therefore replace the two variables before it.
  const variables = { BRENVIK_STATE_DIR: stateDir, BRENVIK_API_URL: apiUrl, ...env };
  for (const [name, value] of Object.entries(variables)) vi.stubEnv(name, value);
  onTestFinished(() => void vi.unstubAllEnvs());
  // Modules such as stateDir read the environment when they load. The reset must follow the stubs
  // and precede the imports below, or an earlier test's values would stay in use.
  vi.resetModules();

  const { setCurrentShell } = await import('../currentShell');
  const { hostRouter, windowContext } = await import('../host');
  const { trackWindow } = await import('../windowManager');
  const { registerAccountChannels } = await import('../account/registerAccountChannels');
  const telemetry = await import('../account/telemetry');
  const authToken = await import('../account/authToken');

  const openExternal = async (address: string) => browser(address);
  // The shell has this one function; code that reaches for another part of it fails in the test.
  setCurrentShell({ system: { openExternal } } as unknown as Shell);
  const told: (readonly [channel: string, ...args: unknown[]])[] = [];
  const window = {
    id: 1,
    isOpen: true,
    on: () => () => {},
    send: (...message: [string, ...unknown[]]) => told.push(message),
  } as unknown as ShellWindow;
  registerAccountChannels();
  trackWindow(window);

  const ask = <C extends keyof Requests>(channel: C, ...args: Parameters<Requests[C]>) =>
    hostRouter.invoke(windowContext(window), channel, args) as Promise<
      Awaited<ReturnType<Requests[C]>>
    >;
  // These functions belong to the freshly loaded modules; a static import in a test could reach
  // another instance with its own state.
  return { stateDir, told, ask, ...telemetry, ...authToken };
}
