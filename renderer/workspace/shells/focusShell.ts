/** The keyboard goes on in the shell in front, after whatever had the focus is done with it. */
export const focusShell = () =>
  setTimeout(() =>
    document
      .querySelector<HTMLElement>('.split-pane[data-active]:not([hidden]) .xterm-helper-textarea')
      ?.focus(),
  );
