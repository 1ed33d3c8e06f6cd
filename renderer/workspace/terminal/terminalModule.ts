/** Loaded when the first terminal is shown: `LazyTerminalPane` does it. */
export { readBlockOutput } from './commandBlocks';
export { escapeShellPath } from './escapeShellPath';
export { default } from './TerminalPane';
