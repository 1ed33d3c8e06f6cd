export * from '@brenvik/shared-types';
export * from './skills';
