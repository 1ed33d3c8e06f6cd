/** One prompt, one printed result, nothing interactive. */
export const CLI_FLAG_PRINT = '-p';
export const CLI_FLAG_VERBOSE = '--verbose';
/** Its value, `CLI_OUTPUT_FORMAT`, is the next argument. */
export const CLI_FLAG_OUTPUT_FORMAT = '--output-format';
export const CLI_OUTPUT_FORMAT = 'stream-json';
/** Only when the user's own permission mode says so. */
export const CLI_FLAG_SKIP_PERMISSIONS = '--dangerously-skip-permissions';

/** Caps on the output kept from a command that runs to its end, in bytes. */
export const MAX_BUFFER_STANDARD = 1024 * 1024;
export const MAX_BUFFER_LARGE = 10 * 1024 * 1024;
