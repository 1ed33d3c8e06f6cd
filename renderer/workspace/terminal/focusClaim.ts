let lastInput = 0;
const note = () => {
  lastInput = performance.now();
};
for (const kind of ['keydown', 'pointerdown']) window.addEventListener(kind, note, true);

/**
 * For a terminal that will be ready only later. The answer tells whether it may then take the focus: not when the user
 * has gone on to something else meanwhile.
 */
export function claimFocus(): () => boolean {
  const begun = performance.now();
  const before = document.activeElement;
  return () => {
    const { activeElement, body } = document;
    return activeElement === before || activeElement === body || lastInput < begun;
  };
}
