export { requestTimeoutMs } from '@brenvik/shared-types';
export * from './clientLink';
export * from './controlChannels';
export * from './controlLink';
export * from './tunnel';
