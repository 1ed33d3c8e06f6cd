export { startBrowserShell } from './browser/browserShell';
export { startChromiumShell } from './chromium/chromiumShell';
export * from './contract';
export { takeInstanceLock } from './instanceLock';
export { startShell } from './startShell';
