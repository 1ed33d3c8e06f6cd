import type { PageShell } from '@brenvik/shell/contract';
import { createBridge } from './createBridge';
import { connectPageRequests } from './pageRequests';

// Only this script may have it, because a page could send on any channel with it.
declare const shell: PageShell;
const transport = shell;
Reflect.deleteProperty(globalThis, 'shell');

Object.defineProperty(globalThis, 'bridge', { value: createBridge(transport), enumerable: true });
// The page then runs as the web client.
if (!transport.isDesktop) Object.defineProperty(globalThis, '__brenvikWeb', { value: true });
connectPageRequests(transport, globalThis as unknown as Parameters<typeof connectPageRequests>[1]);
