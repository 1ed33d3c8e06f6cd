export * from '@brenvik/shared-types/api-urls';
