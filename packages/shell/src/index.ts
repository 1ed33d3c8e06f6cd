export { startChromiumShell } from './chromium/chromiumShell';
export * from './contract';
export { takeInstanceLock } from './instanceLock';
