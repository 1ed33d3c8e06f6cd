import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Icon } from '../../app/controls/Icon';
import { isMac, keysHere } from '../../app/shortcuts';
import type { StudioTab } from './LookStudio';

interface StudioStepsProps {
  steps: readonly StudioTab[];
  /** The buttons of the last step, the primary one at the end. */
  finish: ReactNode;
  onCancel?: () => void;
}

/** In this order: what gets the focus when a step opens. */
const FIRST_STOPS = [
  '[aria-pressed="true"]',
  'input:not([type="color"])',
  'textarea',
  'button:enabled',
];

/** The way from step to step, by buttons and by keys. Buttons in an element with `data-moves-on` choose and go on. */
export function StudioSteps({ steps, finish, onCancel }: StudioStepsProps) {
  const [current, setCurrent] = useState(0);
  const [furthest, setFurthest] = useState(0);
  const content = useRef<HTMLDivElement>(null);
  const footer = useRef<HTMLDivElement>(null);
  const step = steps[current];
  const isLast = current === steps.length - 1;

  function go(next: number) {
    setCurrent(next);
    setFurthest(Math.max(furthest, next));
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: each step has other fields
  useEffect(() => {
    const area = content.current;
    if (!area) return;
    area.scrollTop = 0;
    // A field may have taken the focus by itself.
    if (area.contains(document.activeElement)) return;
    const stops = FIRST_STOPS.map((selector) => area.querySelector<HTMLElement>(selector));
    stops.find((stop) => stop)?.focus({ preventScroll: true });
  }, [current]);

  const pressPrimary = () =>
    footer.current
      ?.querySelector<HTMLElement>('.button-primary:enabled:not([aria-disabled])')
      ?.click();

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const { key, altKey, nativeEvent } = event;
    const target = event.target as Element;
    // Menus and pickers float elsewhere in the page, but React sends their keys here too.
    if (nativeEvent.isComposing || !event.currentTarget.contains(target)) return;

    if (altKey && (key === 'ArrowLeft' || key === 'ArrowRight')) {
      // On a Mac these keys move the caret by words.
      if (isMac() && target.closest('input, textarea')) return;
      event.preventDefault();
      if (key === 'ArrowLeft' && current > 0) go(current - 1);
      if (key === 'ArrowRight' && !isLast && !step?.blocker) go(current + 1);
      return;
    }
    if (key !== 'Enter') return;
    if (!event.metaKey && !event.ctrlKey) {
      // The key also presses the button, so the choice is made before the next step opens.
      if (target.closest('[data-moves-on] button') && !isLast) setTimeout(pressPrimary);
      if (target.closest('button, textarea, a')) return;
    }
    event.preventDefault();
    if (step?.blocker) return;
    if (isLast) pressPrimary();
    else go(current + 1);
  }

  // The last step has only buttons, which take Enter for themselves.
  const onward = isLast ? `${keysHere('⌘↵')} finish` : '↵ next';
  const keys = [onward, `${keysHere('⌥←')} back`, onCancel && 'Esc close']
    .filter(Boolean)
    .join(' · ');
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys belong to the fields inside
    <div className="studio-panel" onKeyDown={onKeyDown}>
      <ol className="studio-bar" aria-label="Steps">
        {steps.map(({ id, label }, index) => (
          <li key={id}>
            <button
              type="button"
              aria-current={index === current ? 'step' : undefined}
              disabled={index > furthest}
              onClick={() => go(index)}
            >
              <span className="studio-number">
                {index < current ? <Icon name="check" /> : index + 1}
              </span>
              {label}
            </button>
          </li>
        ))}
      </ol>
      <div className="studio-content" ref={content}>
        {step?.content}
      </div>
      <div className="studio-footer actions" ref={footer}>
        <p className={step?.blocker ? 'tone' : 'faint'} data-tone="warn" role="status">
          {step?.blocker ?? keys}
        </p>
        {current > 0 ? (
          <Button onClick={() => go(current - 1)}>Back</Button>
        ) : (
          onCancel && <Button onClick={onCancel}>Cancel</Button>
        )}
        {isLast ? (
          finish
        ) : (
          <Button kind="primary" unavailable={step?.blocker} onClick={() => go(current + 1)}>
            Next
          </Button>
        )}
      </div>
    </div>
  );
}
