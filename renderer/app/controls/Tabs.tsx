import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react';
import { arrowTarget } from './arrows';
import { Icon } from './Icon';
import { IconButton } from './IconButton';
import { Menu } from './Menu';

export interface Tab {
  id: string;
  title: string;
  /** A file picture or an icon before the title. */
  lead?: ReactNode;
  /** A badge after it. */
  end?: ReactNode;
  /** The whole path, when the title is only its end. */
  tip?: string;
  /** The tooltip of the cross. */
  closeTip?: string;
  unsaved?: boolean;
  /** What the box around the tab needs besides: a drag, a context menu. */
  box?: ComponentProps<'div'>;
}

interface TabsProps {
  label: string;
  tabs: readonly Tab[];
  selected: string | undefined;
  onSelect: (id: string) => void;
  /** Gives every tab its cross, and lets the middle button close it. */
  onClose?: (id: string) => void;
}

export function Tabs({ label, tabs, selected, onSelect, onClose }: TabsProps) {
  const id = useId();
  const strip = useRef<HTMLDivElement>(null);
  const isOverflowing = useOverflow(strip, tabs);
  const chosen = Math.max(
    tabs.findIndex((tab) => tab.id === selected),
    0,
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the menu of all tabs takes some of the strip's room
  useEffect(() => {
    const frame = strip.current;
    const tab = frame?.children[chosen];
    if (!frame || !(tab instanceof HTMLElement)) return;
    // Not scrollIntoView: it would scroll the page as well.
    const start = tab.offsetLeft - frame.offsetLeft;
    const end = start + tab.offsetWidth - frame.clientWidth;
    frame.scrollLeft = Math.min(Math.max(frame.scrollLeft, end), start);
  }, [chosen, isOverflowing]);

  // A list of tabs may own nothing but tabs, and the crosses stand between them. So where there are
  // crosses the list is an element of its own that owns the tabs by their ids.
  const list = { role: 'tablist', 'aria-label': label };

  function onKeyDown(event: KeyboardEvent) {
    const target = arrowTarget(event.key, chosen, tabs.length);
    const tab = target === undefined ? undefined : tabs[target];
    if (!tab) return;
    event.preventDefault();
    document.getElementById(`${id}-${tab.id}`)?.focus();
    onSelect(tab.id);
  }

  return (
    <div className="tabs-frame">
      {onClose && (
        <span
          {...list}
          aria-owns={tabs.map((tab) => `${id}-${tab.id}`).join(' ')}
          className="spoken"
        />
      )}
      <div ref={strip} className="tabs" {...(onClose ? {} : list)}>
        {tabs.map((tab, place) => (
          <div
            key={tab.id}
            className="tab"
            data-unsaved={tab.unsaved || undefined}
            title={tab.tip}
            onAuxClick={(event) => event.button === 1 && onClose?.(tab.id)}
            {...tab.box}
          >
            <button
              type="button"
              role="tab"
              id={`${id}-${tab.id}`}
              aria-selected={tab.id === selected}
              tabIndex={place === chosen ? 0 : -1}
              onClick={() => onSelect(tab.id)}
              onKeyDown={onKeyDown}
            >
              {tab.lead}
              <span className="cut">{tab.title}</span>
              {tab.unsaved && <span className="spoken">Unsaved changes</span>}
              {tab.end}
            </button>
            {onClose && (
              <button
                type="button"
                className="tab-close"
                aria-label={`Close ${tab.title}`}
                title={tab.closeTip}
                tabIndex={-1}
                onClick={() => onClose(tab.id)}
              >
                <Icon name="close" />
              </button>
            )}
          </div>
        ))}
      </div>
      {isOverflowing && (
        <Menu
          trigger={<IconButton icon="down" label={`All tabs: ${label}`} small />}
          align="end"
          items={tabs.map((tab) => ({
            label: tab.title,
            note: tab.tip,
            checked: tab.id === selected,
            onSelect: () => onSelect(tab.id),
          }))}
        />
      )}
    </div>
  );
}

/** Whether some of the tabs stand outside the strip. */
function useOverflow(strip: { current: HTMLDivElement | null }, tabs: readonly Tab[]) {
  const [isOverflowing, setOverflowing] = useState(false);
  const ids = tabs.map(({ id }) => id).join('\n');
  // biome-ignore lint/correctness/useExhaustiveDependencies: other tabs are other elements
  useEffect(() => {
    const element = strip.current;
    if (!element) return;
    // It measures only after the browser has laid out the page. To ask at once would lay it out an extra time.
    const observer = new ResizeObserver(() =>
      setOverflowing(element.scrollWidth > element.clientWidth + 1),
    );
    for (const box of [element, ...element.children]) observer.observe(box);
    return () => observer.disconnect();
  }, [strip, ids]);
  return isOverflowing;
}
