export * from '@brenvik/shared-types';
