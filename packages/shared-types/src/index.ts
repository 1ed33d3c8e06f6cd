export * from './result';
export * from './stop';
