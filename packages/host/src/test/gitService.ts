import { createHostBus } from '@brenvik/host-core';
import { startGit } from '../git/startGit';
import type { HostCore } from '../hostCore';
import { noDesktop } from './noDesktop';

/** A service of its own that is asked one thing about git, until somebody kills it. */
const [stateDir = '', channel = '', ...args] = process.argv.slice(2);
const core: HostCore = { ...createHostBus(), desktop: noDesktop, stateDir };
startGit(core);
const page = { clientId: 'window:1', kind: 'window', userId: null } as const;
await core.router.invoke(page, channel, args);
