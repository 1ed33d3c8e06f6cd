/**
 * Moves the focus to the selected shell, after the current event is handled. A shell that could not start has a button
 * instead.
 */
export const focusShell = () =>
  setTimeout(() => {
    const pane = document.querySelector('.split-pane[data-active]:not([hidden])');
    const screen = pane?.querySelector<HTMLElement>(':not([inert]) > .xterm textarea');
    (screen ?? pane?.querySelector<HTMLElement>('.terminal-pane .empty button'))?.focus();
  });
