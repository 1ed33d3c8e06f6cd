/*
 * Draws a window for each entry in the store and gives them all the same measured box of the
 * layer, from which they work out their places. The box is undefined on the first render and comes
 * from the effect that runs after it.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { useHqField } from '../store/useHq';
import { topWindow } from '../store/windows';
import { widgetContent } from './widgetContent';
import { type LayerBox, layerBounds } from './windowPlace';
import './HqWidget.css';

/** The floating windows above the company's floor or board. */
export function WidgetLayer() {
  const widgets = useHqField((hq) => hq.widgets);
  const layer = useRef<HTMLDivElement>(null);
  const box = useLayerBox(layer);
  const top = topWindow(widgets);
  return (
    <div ref={layer} className="hq-windows">
      {widgets.map((entry, index) => {
        const Window = widgetContent[entry.kind];
        return (
          <Window key={entry.key} entry={entry} index={index} layer={box} isOnTop={entry === top} />
        );
      })}
    </div>
  );
}

const LOOK_MS = 500;

function useLayerBox(layer: RefObject<HTMLElement | null>): LayerBox | undefined {
  const [box, setBox] = useState<LayerBox>();
  useEffect(() => {
    const element = layer.current;
    if (!element) return;
    const measure = () => {
      const next = layerBounds(element);
      // A layer without width keeps the last box, so its windows are not pushed into a corner. An
      // equal box returns the old object, so a look every 500 ms that finds nothing new leaves the
      // state as it was.
      if (next.width > 0) setBox((before) => (before && isSameBox(before, next) ? before : next));
    };
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    window.addEventListener('resize', measure);
    // No event tells that something beside the layer has moved it.
    const look = setInterval(measure, LOOK_MS);
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', measure);
      clearInterval(look);
    };
  }, [layer]);
  return box;
}

const isSameBox = (a: LayerBox, b: LayerBox) =>
  a.left === b.left && a.top === b.top && a.width === b.width && a.height === b.height;
