/*
 * Shows the zoom level for a short while after it changes. A change from outside arrives through
 * `watchZoom` and `follow`, one from the buttons through `choose`; both end in `show`, which
 * records the level and raises `shown`. That count is what makes the display visible and restarts
 * its timer.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { bridge } from './bridge';
import { Button } from './controls/Button';
import { IconButton } from './controls/IconButton';
import { setZoomLevel, watchZoom, ZOOM, zoomPercent } from './zoom';
import './ZoomHud.css';

const SHOWN_MS = 2200;

/** For a moment after each change of the zoom: how large, and the way back. */
export function ZoomHud() {
  const [level, setLevel] = useState(() => bridge.zoom?.getLevel?.() ?? 0);
  // Each change shows it anew, also one to the same level.
  const [shown, setShown] = useState(0);
  const [isHeld, setHeld] = useState(false);
  // The level last shown, kept in step by `show` at once and not at the next render. A watcher
  // that fires after a button press thus finds no difference and does not show the same change
  // twice.
  const known = useRef(level);

  function show(next: number) {
    known.current = next;
    setLevel(next);
    setShown((count) => count + 1);
  }

  const follow = useEffectEvent(() => {
    const next = bridge.zoom.getLevel();
    // Levels are fractions, so a difference of up to 0.001 counts as none.
    if (Math.abs(next - known.current) > 0.001) show(next);
  });
  useEffect(() => {
    if (!bridge.zoom?.getLevel) return;
    return watchZoom(() => follow());
  }, []);
  useEffect(() => {
    // Holding clears the running timer; letting go starts the full 2200 ms again, not the rest of
    // it.
    if (!shown || isHeld) return;
    const timer = setTimeout(() => setShown(0), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [shown, isHeld]);

  if (!shown) return null;
  const choose = (next: number) => show(setZoomLevel(next));
  return (
    <div
      className="float zoom-hud"
      role="status"
      aria-live="polite"
      onPointerEnter={() => setHeld(true)}
      onPointerLeave={() => setHeld(false)}
    >
      <IconButton
        small
        icon="minus"
        label="Zoom out"
        disabled={level <= ZOOM.least}
        onClick={() => choose(level - ZOOM.step)}
      />
      <span className="number">{zoomPercent(level)}%</span>
      <IconButton
        small
        icon="plus"
        label="Zoom in"
        disabled={level >= ZOOM.most}
        onClick={() => choose(level + ZOOM.step)}
      />
      <Button small kind="quiet" disabled={level === 0} onClick={() => choose(0)}>
        Reset
      </Button>
    </div>
  );
}
