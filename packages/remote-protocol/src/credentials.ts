/** The credentials that the account service issues. Each kind has its own prefix, and a text without it is refused. */
export const HOST_CREDENTIAL_PREFIX = 'hst_';
export const HANDOFF_CODE_PREFIX = 'web_';

/** Registers a computer's tunnel without the session token of its user. */
export const HOST_CREDENTIAL = /^hst_[\w-]{16,}$/;
/** Signs the web client in. Each code works once. */
export const HANDOFF_CODE = /^web_[0-9a-f]{64}$/;

/** Names the account of a device for a short time, without the session token. */
export const PASS_PREFIX = 'pas_';
