/** All in milliseconds since the page began to load. */
const INTRO_ENDS = 1250;
const WAIT_BEGINS = INTRO_ENDS + 700;
/** How long the mark flies apart, and how long the empty splash then fades. */
const OUT_MS = 520;
const FADE_MS = 220;
/** Whatever happens, nobody looks at a splash for longer. */
const LONGEST_MS = 10_000;

/** The splash goes when the app has drawn something, but never in the middle of its first movement. */
export function dismissBootSplash(): void {
  const splash = document.getElementById('boot');
  const root = document.getElementById('root');
  if (!splash || !root) return;
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
  const until = (moment: number) => Math.max(0, moment - performance.now());
  const hasDrawn = () => root.childElementCount > 0;

  let isLeaving = false;
  function leave() {
    if (isLeaving || !splash) return;
    isLeaving = true;
    drawing.disconnect();
    clearTimeout(waitTimer);
    clearTimeout(longestTimer);
    if (isStill) {
      splash.remove();
      return;
    }
    splash.classList.remove('boot--wait');
    splash.classList.add('boot--out');
    setTimeout(() => {
      splash.classList.add('boot--gone');
      setTimeout(() => splash.remove(), FADE_MS);
    }, OUT_MS);
  }
  function check() {
    if (!hasDrawn()) return;
    const left = isStill ? 0 : until(INTRO_ENDS);
    if (left > 0) setTimeout(leave, left);
    else leave();
  }

  const waitTimer = setTimeout(() => {
    if (!isLeaving && !hasDrawn()) splash.classList.add('boot--wait');
  }, until(WAIT_BEGINS));
  const longestTimer = setTimeout(leave, LONGEST_MS);
  const drawing = new MutationObserver(check);
  drawing.observe(root, { childList: true });
  check();
}
