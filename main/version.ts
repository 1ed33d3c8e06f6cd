import packageRecord from '../package.json' with { type: 'json' };

export const appVersion = () => packageRecord.version;

/** The pages come from a page server that reloads them as they are written. */
export const isDev = () => process.env.NODE_ENV === 'development';

/** Started from its own executable, not from a checkout by Node. */
export const isPackaged = () => false;
