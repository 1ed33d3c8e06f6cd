import type { Stop } from '@brenvik/shared-types/stop';

let lastInput = 0;
let lastPress = 0;
const note = ({ type }: Event) => {
  lastInput = performance.now();
  if (type === 'pointerdown') lastPress = lastInput;
};
for (const kind of ['keydown', 'pointerdown']) window.addEventListener(kind, note, true);

/** When each of those that open terminals for the user began. */
const openers = new Set<{ readonly since: number }>();

/**
 * Somebody else than the user opens terminals until the answer is called. They do not take the focus, because what the
 * user is typing elsewhere would run as a command.
 */
export function openWithoutFocus(): Stop {
  const opener = { since: performance.now() };
  openers.add(opener);
  return () => openers.delete(opener);
}

/**
 * For a terminal that will be ready only later. The answer tells whether it may then take the focus: not when the user
 * has gone on to something else meanwhile.
 */
export function claimFocus(): () => boolean {
  if ([...openers].some(({ since }) => since > lastPress)) return () => false;
  const begun = performance.now();
  const before = document.activeElement;
  return () => {
    const { activeElement, body } = document;
    return activeElement === before || activeElement === body || lastInput < begun;
  };
}
