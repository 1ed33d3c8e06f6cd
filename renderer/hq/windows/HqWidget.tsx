import {
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { followPointer } from '../../app/controls/followPointer';
import { IconButton } from '../../app/controls/IconButton';
import { isFocusLost } from '../../app/isFocusLost';
import { hqActions } from '../store/hqActions';
import type { HqWindowEntry } from '../store/windows';
import {
  clampWindow,
  type LayerBox,
  type Place,
  placeWindow,
  type Size,
  saveWindowLayout,
  windowLayout,
} from './windowPlace';
import './HqWidget.css';

/** What the layer tells each of its windows. */
export interface HqWindowProps {
  entry: HqWindowEntry;
  /** Its place among the open windows. */
  index: number;
  /** Missing until the layer was measured. */
  layer?: LayerBox;
  isOnTop: boolean;
}

interface HqWidgetProps extends HqWindowProps {
  title: string;
  subtitle?: string;
  subtitleTip?: string;
  /** A picture before the title. */
  lead?: ReactNode;
  /** Controls after the title. */
  badge?: ReactNode;
  children: ReactNode;
}

/** The frame of a floating window. The user drags it by its header and resizes it at its corner. */
export function HqWidget({
  entry,
  index,
  layer,
  title,
  subtitle,
  subtitleTip = subtitle,
  lead,
  badge,
  children,
}: HqWidgetProps) {
  const { key, kind, at, z } = entry;
  const frame = useRef<HTMLElement>(null);
  const size = useWindowSize(frame, key);
  /** Where the user wants it. In a smaller viewport it stands elsewhere, and comes back afterwards. */
  const [wanted, setWanted] = useState<Place>();
  if (!wanted && layer && size) setWanted(placeWindow(entry, index, layer, size));
  const place = wanted && layer && size && clampWindow(wanted, size, layer);
  useKeyboardVisit(frame, place !== undefined);

  function drag(event: PointerEvent<HTMLElement>) {
    const isButton = event.target instanceof Element && event.target.closest('button');
    if (isButton || event.button !== 0 || !place || !layer || !size) return;
    const grip = { x: event.clientX - place.x, y: event.clientY - place.y };
    let last = place;
    followPointer(
      event,
      ({ clientX, clientY }) => {
        last = clampWindow({ x: clientX - grip.x, y: clientY - grip.y }, size, layer);
        setWanted(last);
      },
      () => saveWindowLayout(key, { x: Math.round(last.x), y: Math.round(last.y) }),
    );
  }

  const origin =
    at && place && layer && `${at.x - layer.left - place.x}px ${at.y - layer.top - place.y}px`;
  const raise = () => hqActions.raiseWidget(key);
  return (
    <section
      ref={frame}
      role="dialog"
      aria-label={title}
      tabIndex={-1}
      className="float hq-widget"
      data-kind={kind}
      data-placed={place !== undefined || undefined}
      style={{ left: place?.x, top: place?.y, zIndex: z, transformOrigin: origin }}
      onPointerDownCapture={raise}
      onFocusCapture={raise}
    >
      <div role="presentation" className="hq-widget-head" onPointerDown={drag}>
        {lead}
        <div className="hq-widget-names">
          <strong className="cut">{title}</strong>
          {subtitle && (
            <small className="cut soft" title={subtitleTip}>
              {subtitle}
            </small>
          )}
        </div>
        {badge}
        <IconButton
          icon="close"
          label={`Close ${title}`}
          tip="Close"
          small
          onClick={() => hqActions.closeWidget(key)}
        />
      </div>
      <div className="hq-widget-body">{children}</div>
    </section>
  );
}

/** Whoever opens a window with a key goes on inside it, and afterwards where they were. */
function useKeyboardVisit(frame: RefObject<HTMLElement | null>, isVisible: boolean): void {
  // Read before the content takes the focus.
  const [opener] = useState(() => document.activeElement);
  useEffect(() => {
    if (!isVisible || !(opener instanceof HTMLElement)) return;
    if (!opener.matches('button:focus-visible')) return;
    if (document.activeElement === opener) frame.current?.focus({ preventScroll: true });
    return () => {
      if (isFocusLost()) opener.focus({ preventScroll: true });
    };
  }, [frame, opener, isVisible]);
}

/** Measures the window, and keeps the size that the user has given it. */
function useWindowSize(frame: RefObject<HTMLElement | null>, key: string): Size | undefined {
  const [size, setSize] = useState<Size>();
  useLayoutEffect(() => {
    const element = frame.current;
    if (!element) return;
    const { style } = element;
    const { w = '', h = '' } = windowLayout(key);
    style.width = w;
    style.height = h;
    const measure = () => {
      setSize({ width: element.offsetWidth, height: element.offsetHeight });
      // The browser writes a size here when the user pulls at the corner. Straight down, it is only the height.
      const saved = windowLayout(key);
      if (style.width !== (saved.w ?? '') || style.height !== (saved.h ?? '')) {
        saveWindowLayout(key, { w: style.width, h: style.height });
      }
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [frame, key]);
  return size;
}
