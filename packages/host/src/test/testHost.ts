/*
 * Puts a host core together from a new bus, a desktop and a state folder, starts services on it,
 * and hands it back with helpers for tests. Events are recorded in `heard`, whose subscription
 * comes before the services start, so that events from their start are kept too.
 */
import { createHostBus } from '@brenvik/host-core';
import { EncodedAnswer, type Requests } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { onTestFinished } from 'vitest';
import type { DesktopServices } from '../desktopServices';
import type { HostCore, StartService } from '../hostCore';
import { startServices } from '../startHost';
import { noDesktop } from './noDesktop';

interface TestHostOptions {
  readonly stateDir?: string;
  readonly desktop?: Partial<DesktopServices>;
  /** Without it, every service runs. */
  readonly services?: readonly StartService[];
}

/** A host as a page meets it: its services behind the router, in a state folder of its own. */
export function startTestHost({ stateDir, desktop, services }: TestHostOptions = {}) {
  const core: HostCore = {
    ...createHostBus(),
    desktop: { ...noDesktop, ...desktop },
    stateDir: stateDir ?? temporaryFolder(),
  };
  const heard: { channel: string; args: readonly unknown[]; target?: string }[] = [];
  core.events.subscribe((event) => heard.push(event));
  const stops = services ? services.map((start) => start(core)) : [startServices(core)];
  // `splice(0)` empties the list, so when a test stops the host itself, the call at its end does
  // nothing more. Services end in the reverse order of their start.
  const stop = () => {
    for (const end of stops.splice(0).reverse()) end();
  };
  onTestFinished(stop);

  function as(clientId: string) {
    const context = { clientId, kind: 'window', userId: null } as const;
    return async <C extends keyof Requests>(channel: C, ...args: Parameters<Requests[C]>) => {
      const answer = await core.router.invoke(context, channel, args);
      // The parts are joined as bytes before they are decoded, since a character may be split
      // between two of them.
      const value =
        answer instanceof EncodedAnswer
          ? JSON.parse(Buffer.concat(answer.parts).toString())
          : answer;
      return value as Awaited<ReturnType<Requests[C]>>;
    };
  }
  return { ...core, heard, as, invoke: as('window:1'), stop };
}
