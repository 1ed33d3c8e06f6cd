export { IPC } from '@brenvik/shared-types';
