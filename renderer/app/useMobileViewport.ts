import { useEffect } from 'react';

/** What the keyboard of a phone covers at least; less is an address bar that comes and goes. */
const KEYBOARD_HEIGHT = 120;
const SCROLL_DISTANCE = 8;
const SCROLL_PAUSE_MS = 500;
/** By then the keyboard stands. */
const KEYBOARD_MS = 350;

/**
 * Fits the shell of the small screen to what the phone's keyboard leaves of the page: `--m-vh` and `--m-vtop` tell
 * where that is, the class `m-keyboard` that the keyboard is open.
 */
export function useMobileViewport(enabled: boolean): void {
  useEffect(() => {
    if (!enabled) return;
    const root = document.documentElement;
    const listening = new AbortController();
    const options = { passive: true, signal: listening.signal };
    let width = 0;
    let tallest = 0;
    let frame = 0;
    let timer = 0;
    let touchedAt = 0;
    let scrolledAt = 0;

    function measure() {
      const view = window.visualViewport;
      if (!view) return;
      // Another width is another way of holding the phone: its heights count anew.
      if (Math.round(view.width) !== width) {
        width = Math.round(view.width);
        tallest = 0;
      }
      tallest = Math.max(tallest, view.height);
      root.style.setProperty('--m-vh', `${Math.round(view.height)}px`);
      root.style.setProperty('--m-vtop', `${Math.round(view.offsetTop)}px`);
      root.classList.toggle('m-keyboard', tallest - view.height > KEYBOARD_HEIGHT);
    }
    function measureSoon() {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        measure();
      });
    }
    function settle() {
      measure();
      // The system scrolls the page to bring the field above the keyboard; this shell fits itself instead.
      const isScrolled = window.scrollX !== 0 || window.scrollY !== 0;
      if (isScrolled && performance.now() - scrolledAt > SCROLL_PAUSE_MS) window.scrollTo(0, 0);
    }

    root.classList.add('m-shell');
    // Fingers need larger rows and buttons.
    root.dataset.touch = '';
    window.visualViewport?.addEventListener('resize', measureSoon, options);
    window.visualViewport?.addEventListener('scroll', measureSoon, options);
    window.addEventListener('resize', measureSoon, options);
    window.addEventListener('focusout', measureSoon, options);
    window.addEventListener(
      'focusin',
      () => {
        measureSoon();
        clearTimeout(timer);
        timer = window.setTimeout(settle, KEYBOARD_MS);
      },
      options,
    );
    window.addEventListener(
      'touchstart',
      ({ touches }) => {
        touchedAt = touches[0]?.clientY ?? 0;
      },
      options,
    );
    window.addEventListener(
      'touchmove',
      ({ touches }) => {
        const moved = Math.abs((touches[0]?.clientY ?? touchedAt) - touchedAt);
        if (moved > SCROLL_DISTANCE) scrolledAt = performance.now();
      },
      options,
    );
    measure();

    return () => {
      listening.abort();
      cancelAnimationFrame(frame);
      clearTimeout(timer);
      root.classList.remove('m-shell', 'm-keyboard');
      delete root.dataset.touch;
      root.style.removeProperty('--m-vh');
      root.style.removeProperty('--m-vtop');
    };
  }, [enabled]);
}
