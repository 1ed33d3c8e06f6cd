import type { PageShell } from '@brenvik/shell/contract';
import { createBridge } from './createBridge';
import { connectPageRequests } from './pageRequests';

// Given to this script alone. The page must not find it: it could send on any channel.
declare const shell: PageShell;
const transport = shell;
Reflect.deleteProperty(globalThis, 'shell');

Object.defineProperty(globalThis, 'bridge', { value: createBridge(transport), enumerable: true });
// The page is then the web client: it uploads files, and fits the screen of a phone.
if (!transport.isDesktop) Object.defineProperty(globalThis, '__brenvikWeb', { value: true });
connectPageRequests(transport, globalThis as unknown as Parameters<typeof connectPageRequests>[1]);
