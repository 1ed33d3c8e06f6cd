/*
 * Explains one control with a small box that appears after a delay on hover or on visible focus.
 * The control is cloned with handlers that start or stop a timer; when the timer ends, the control
 * is measured and its anchor stored, and while there is an anchor the box is drawn into the body.
 * Leaving, blur, a click, a key, scrolling or resizing clears the anchor.
 */
import {
  cloneElement,
  type FocusEvent,
  type HTMLAttributes,
  type MouseEvent,
  type PointerEvent,
  type ReactElement,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { Keys } from './Keys';

const DELAY_MS = 350;
const SIDE_MARGIN = 60;
/** Below this much room under the control, the tooltip stands above it. */
const ROOM = 44;
const GAP = 6;

interface TooltipProps {
  label: string;
  detail?: readonly string[];
  keys?: string;
  /** The one control that the tooltip explains. */
  children: ReactElement<HTMLAttributes<HTMLElement>>;
}

interface Anchor {
  x: number;
  y: number;
  above: boolean;
}

function anchorOf(control: Element): Anchor {
  const { left, width, top, bottom } = control.getBoundingClientRect();
  // The middle of the control, but at least 60 pixels from either side of the window: a control at
  // left 0 and 40 wide has its middle at 20 and gets 60.
  const x = Math.max(SIDE_MARGIN, Math.min(left + width / 2, window.innerWidth - SIDE_MARGIN));
  // In a window 800 high, a control that ends at 770 needs 814, so its tooltip goes above.
  const above = bottom + ROOM > window.innerHeight;
  return { x, y: above ? top - GAP : bottom + GAP, above };
}

/** A wide one stands beside the middle of its control rather than outside the window. */
function keepInWindow(tooltip: HTMLElement | null): void {
  // React calls a ref with null when the element goes.
  if (!tooltip) return;
  const { left, right } = tooltip.getBoundingClientRect();
  // Positive past the right edge, negative past the left. In a window 1000 wide, a right edge at
  // 1010 gives 16 and so a margin of -16px.
  const overhang = Math.max(0, right + GAP - window.innerWidth) || Math.min(0, left - GAP);
  tooltip.style.marginLeft = `${-overhang}px`;
}

export function Tooltip({ label, detail, keys, children }: TooltipProps) {
  const id = useId();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [anchor, setAnchor] = useState<Anchor>();

  function hide() {
    // Ends a tooltip that is still waiting as well as one that is shown.
    clearTimeout(timer.current);
    setAnchor(undefined);
  }
  function showSoon(control: Element) {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => {
      // A control that left the page meanwhile has no place to stand at.
      if (control.isConnected) setAnchor(anchorOf(control));
    }, DELAY_MS);
  }

  // A control that goes away during the delay must not leave its timer running.
  useEffect(() => () => clearTimeout(timer.current), []);
  useEffect(() => {
    if (!anchor) return;
    const listening = new AbortController();
    // Scroll events of an inner area do not bubble, so the window hears them only while capturing.
    // The one signal takes all three listeners off again.
    const options = { capture: true, signal: listening.signal };
    for (const event of ['scroll', 'resize', 'keydown'])
      window.addEventListener(event, () => setAnchor(undefined), options);
    return () => listening.abort();
  }, [anchor]);

  const own = children.props;
  // These props replace those of the child, so each handler also calls the child's own.
  const control = cloneElement(children, {
    // A name that the control already has is not read out twice.
    'aria-describedby':
      anchor && (detail || own['aria-label'] !== label) ? id : own['aria-describedby'],
    onPointerEnter: (event: PointerEvent<HTMLElement>) => {
      if (event.pointerType !== 'touch') showSoon(event.currentTarget);
      own.onPointerEnter?.(event);
    },
    onPointerLeave: (event: PointerEvent<HTMLElement>) => {
      hide();
      own.onPointerLeave?.(event);
    },
    onFocus: (event: FocusEvent<HTMLElement>) => {
      // Focus that the browser does not mark, as after a mouse click on a button, opens nothing.
      if (event.currentTarget.matches(':focus-visible')) showSoon(event.currentTarget);
      own.onFocus?.(event);
    },
    onBlur: (event: FocusEvent<HTMLElement>) => {
      hide();
      own.onBlur?.(event);
    },
    onClick: (event: MouseEvent<HTMLElement>) => {
      hide();
      own.onClick?.(event);
    },
  });

  return (
    <>
      {control}
      {anchor &&
        createPortal(
          <div
            ref={keepInWindow}
            id={id}
            role="tooltip"
            className="float tooltip"
            data-above={anchor.above || undefined}
            style={{ left: anchor.x, top: anchor.y }}
          >
            {label}
            {keys && <Keys>{keys}</Keys>}
            {detail?.map((line) => (
              <small key={line}>{line}</small>
            ))}
          </div>,
          document.body,
        )}
    </>
  );
}
