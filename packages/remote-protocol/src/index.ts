export { requestTimeoutMs } from '@brenvik/shared-types';
export * from './clientLink';
export * from './controlLink';
