export * from './bus';
export * from './clients';
export * from './endProcess';
export * from './events';
export * from './messages';
export * from './router';
