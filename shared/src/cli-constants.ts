export * from '@brenvik/shared-types/cli-constants';
