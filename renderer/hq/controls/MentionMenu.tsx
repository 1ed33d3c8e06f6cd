/*
 * Draws the list of suggestions as a popover beside a text field and keeps it in place. It holds
 * no choice of its own: the owner passes the suggestions and the active one, and hears of pointing
 * and pressing through callbacks. The first layout effect opens the popover, the second measures
 * and places it after every render, and window listeners repeat the placing between renders.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef } from 'react';
import { MENTION_GROUP_LABELS } from '../store/typing';
import type { Suggestion } from './mentionSuggestions';

const GAP = 6;

interface MentionMenuProps {
  id: string;
  suggestions: readonly Suggestion[];
  /**
   * Compared with `===`, so it must be an object out of `suggestions`; an equal copy would leave
   * no row selected.
   */
  active: Suggestion | undefined;
  field: HTMLElement | null;
  onPoint: (suggestion: Suggestion) => void;
  onChoose: (suggestion: Suggestion) => void;
}

/** Below the field, or above it where there is more room. */
function placeBeside(menu: HTMLElement, field: HTMLElement): void {
  const { left, top, bottom } = field.getBoundingClientRect();
  const { offsetHeight: height, offsetWidth: width } = menu;
  // With a window 800 high and a menu of 200, a field ending at 500 needs 706, so the menu goes
  // below. A field from 660 to 700 needs 906 and has more room above, so the menu starts at 454.
  const isBelow = bottom + GAP + height <= innerHeight || top < innerHeight - bottom;
  menu.style.left = `${Math.max(GAP, Math.min(left, innerWidth - width - GAP))}px`;
  menu.style.top = `${isBelow ? bottom + GAP : Math.max(GAP, top - GAP - height)}px`;
}

export function MentionMenu({
  id,
  suggestions,
  active,
  field,
  onPoint,
  onChoose,
}: MentionMenuProps) {
  const menu = useRef<HTMLDivElement>(null);
  // As a popover it is cut off by no scrolling list, and belongs to the dialog around the field.
  useLayoutEffect(() => menu.current?.showPopover(), []);
  // This has no dependency list because each render can change the menu's height. It must stay
  // after the effect that opens the popover: a closed one measures 0 by 0.
  useLayoutEffect(() => {
    if (menu.current && field) placeBeside(menu.current, field);
    menu.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  });
  useEffect(() => {
    const follow = () => menu.current && field && placeBeside(menu.current, field);
    const listening = new AbortController();
    // Scroll events of inner elements do not bubble, so only a capturing listener on the window
    // hears them.
    const options = { capture: true, signal: listening.signal };
    for (const event of ['scroll', 'resize']) window.addEventListener(event, follow, options);
    return () => listening.abort();
  }, [field]);

  // A set keeps the order of first appearance, so groups follow the order of the suggestions. Rows
  // of one kind are drawn together even if others stood between them.
  const kinds = [...new Set(suggestions.map(({ kind }) => kind))];
  return (
    <div
      ref={menu}
      id={id}
      popover="manual"
      className="float mention-menu"
      role="listbox"
      aria-label={kinds[0] === 'command' ? 'Commands' : 'People and projects'}
    >
      {kinds.map((kind) => (
        // biome-ignore lint/a11y/useSemanticElements: a list of options has no field sets
        <div key={kind} role="group" aria-label={MENTION_GROUP_LABELS[kind]}>
          <div className="group" aria-hidden="true">
            {MENTION_GROUP_LABELS[kind]}
          </div>
          {suggestions
            .filter((suggestion) => suggestion.kind === kind)
            .map((suggestion) => (
              <div
                key={suggestion.key}
                id={`${id}-${suggestion.key}`}
                className="row"
                role="option"
                tabIndex={-1}
                aria-selected={suggestion === active}
                // Not on entering: rows that scroll under a resting pointer would take the choice.
                onPointerMove={() => onPoint(suggestion)}
                // The focus stays in the field.
                onMouseDown={(event) => {
                  event.preventDefault();
                  onChoose(suggestion);
                }}
              >
                <Glyph suggestion={suggestion} />
                <span className="row-title">{suggestion.label}</span>
                <span className="row-note">{suggestion.detail}</span>
              </div>
            ))}
        </div>
      ))}
    </div>
  );
}

/**
 * Spreading the label splits it by code points, so an emoji at its start is not cut in half.
 */
const Glyph = ({ suggestion: { kind, label, hue } }: { suggestion: Suggestion }) => (
  <i
    className="mention-glyph"
    data-kind={kind}
    style={{ '--hue': hue } as CSSProperties}
    aria-hidden="true"
  >
    {kind === 'agent' ? [...label][0]?.toUpperCase() : kind === 'project' ? '▣' : '/'}
  </i>
);
