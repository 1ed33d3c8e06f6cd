/** `LazyTerminalPane` loads this with the first terminal. */
export { readBlockOutput } from './commandBlocks';
export { escapeShellPath } from './escapeShellPath';
export { default } from './TerminalPane';
