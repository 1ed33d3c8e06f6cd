/**
 * Makes the package's entry a module that exports nothing.
 */
export {};
