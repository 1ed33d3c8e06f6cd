/** Prints the answer to one prompt and exits. */
export const CLI_FLAG_PRINT = '-p';
export const CLI_FLAG_VERBOSE = '--verbose';
/** The next argument is the format, `CLI_OUTPUT_FORMAT`. */
export const CLI_FLAG_OUTPUT_FORMAT = '--output-format';
export const CLI_OUTPUT_FORMAT = 'stream-json';
/** Used only when the user has chosen the permission mode for it. */
export const CLI_FLAG_SKIP_PERMISSIONS = '--dangerously-skip-permissions';

/** How much output of a finished command is kept, in bytes. */
export const MAX_BUFFER_STANDARD = 1024 * 1024;
export const MAX_BUFFER_LARGE = 10 * 1024 * 1024;
