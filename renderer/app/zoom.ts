import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect } from 'react';
import { bridge } from './bridge';

/** 0 is 100 %, and each whole level draws the page a fifth larger. */
export const ZOOM = { least: -3, most: 4, step: 0.5 } as const;

export const zoomPercent = (level: number) => Math.round(1.2 ** level * 100);

/** Every change goes through here, so the saved level is always the one the user left. */
export function setZoomLevel(level: number): number {
  const allowed = Math.min(ZOOM.most, Math.max(ZOOM.least, level));
  bridge.zoom?.setLevel?.(allowed);
  return allowed;
}

/** Whoever zooms changes the density of the page's pixels; so does a move to another screen. */
export function watchZoom(changed: () => void): Stop {
  let media: MediaQueryList;
  const follow = () => {
    changed();
    watch();
  };
  function watch() {
    media = matchMedia(`(resolution: ${window.devicePixelRatio}dppx)`);
    media.addEventListener('change', follow, { once: true });
  }
  watch();
  return () => media.removeEventListener('change', follow);
}

/** The style sheets divide by `--zoom` what must keep its size, as the top bar beside the window's own buttons. */
export function useZoomVariable(): void {
  useEffect(() => {
    if (!bridge.zoom?.getFactor) return;
    const write = () =>
      document.documentElement.style.setProperty('--zoom', String(bridge.zoom.getFactor()));
    write();
    return watchZoom(write);
  }, []);
}
