import { useEffect, useEffectEvent, useRef } from 'react';
import { createOrbPainter, type OrbInput } from './orbPainter';

interface VoiceOrbProps {
  /** In points. The canvas is square. */
  size: number;
  /** Called for each picture, so that levels can change without drawing the page anew. */
  read: () => OrbInput;
}

/** The animated sphere. It is drawn once for each picture of the display. */
export function VoiceOrb({ size, read }: VoiceOrbProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const input = useEffectEvent(read);
  const side = useEffectEvent(() => size);

  useEffect(() => {
    const element = canvas.current;
    const context = element?.getContext('2d');
    if (!element || !context) return;
    const { paint } = createOrbPainter(context, () => input());
    let last = performance.now();
    let outline = 0;
    let frame = requestAnimationFrame(function next(now) {
      frame = requestAnimationFrame(next);
      const points = side();
      const ratio = window.devicePixelRatio || 1;
      const pixels = Math.round(points * ratio);
      // Setting the size clears a canvas, and takes its memory anew.
      if (element.width !== pixels) element.width = element.height = pixels;
      context.setTransform(ratio, 0, 0, ratio, 0, 0);
      const radius = Math.round(paint(points, (now - last) / 1000) * 2) / 2;
      last = now;
      // Where windows cannot be transparent, the shell cuts the orb to this circle.
      if (radius !== outline) element.dataset.outline = String(radius);
      outline = radius;
    });
    return () => cancelAnimationFrame(frame);
  }, []);
  return <canvas ref={canvas} aria-hidden style={{ width: size, height: size }} />;
}
