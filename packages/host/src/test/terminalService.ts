/*
 * Runs as a process of its own: it takes a state folder, a working folder and a command from its
 * arguments, and types that command into a new terminal.
 */
import { createHostBus } from '@brenvik/host-core';
import type { HostCore } from '../hostCore';
import { reopenTerminals } from '../terminal/hostTerminals';
import { startTerminals } from '../terminal/startTerminals';
import { noDesktop } from './noDesktop';

/** A service of its own with one terminal, until somebody kills it. */
const [stateDir = '', cwd = '', command = ''] = process.argv.slice(2);
const core: HostCore = { ...createHostBus(), desktop: noDesktop, stateDir };
startTerminals(core);
await reopenTerminals();
const page = { clientId: 'window:1', kind: 'window', userId: null } as const;
await core.router.invoke(page, 'terminal:create', ['t', cwd, 90, 30]);
await core.router.invoke(page, 'terminal:write', ['t', `${command}\r`]);
// The empty timer keeps the event loop busy, so the process does not end by itself.
setInterval(() => {}, 1000);
