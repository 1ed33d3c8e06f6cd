export * from './bus';
export * from './callers';
export * from './clients';
export * from './endProcess';
export * from './events';
export * from './messages';
export * from './router';
