/** What the account service hands out, told apart by the first letters. Anything else is not taken as one. */
export const HOST_CREDENTIAL_PREFIX = 'hst_';
export const HANDOFF_CODE_PREFIX = 'web_';

/** Lets a computer keep its tunnel without its owner's own sign-in. */
export const HOST_CREDENTIAL = /^hst_[\w-]{16,}$/;
/** Signs the web client in, once. */
export const HANDOFF_CODE = /^web_[0-9a-f]{64}$/;
