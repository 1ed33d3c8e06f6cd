import { buildTemplate, type MenuEntry } from '@brenvik/shared-types/menu-template';
import { Menu as MenuIcon } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { bridge } from '../bridge';
import { IconButton } from '../controls/IconButton';
import { Menubar } from '../controls/Menubar';
import type { MenuEntries } from '../controls/MenuRows';
import { useMenuState } from '../menuState';
import { formatShortcut } from '../shortcuts';
import { canRunMenuAction, runMenuEntry } from './menuActions';
import { shortcutOf } from './menuKeys';
import './AppMenu.css';

/** The bar has the focus, or also an open menu: the first one, or the one whose name begins with the letter. */
type Entrance = 'bar' | { readonly letter?: string };

const isWithin = (target: EventTarget | null, selector: string) =>
  target instanceof Element && !!target.closest(selector);

const labelOf = (entry: MenuEntry) => ('label' in entry ? entry.label : undefined);
/** Tells recent projects of the same name apart. */
const folderOf = (id: string) => id.replace(/^openRecent::/, '').replace(/[/\\][^/\\]*$/, '');

/**
 * The application menu, where no system draws one. It takes room only while it is used: the button, Alt or F10 lay its
 * bar over the top bar, and whoever leaves it is back where they were.
 */
export function AppMenu() {
  const [entrance, setEntrance] = useState<Entrance>();
  const bar = useRef<HTMLDivElement>(null);
  const cameFrom = useRef<HTMLElement>(null);
  const platform = bridge.app?.getPlatform?.() ?? 'linux';
  const menus = buildTemplate(useMenuState(), platform);

  function enter(next: Entrance) {
    const focused = document.activeElement;
    if (!entrance && focused instanceof HTMLElement) cameFrom.current = focused;
    setEntrance(next);
  }
  /** What was chosen acts on the field that had the focus, so the focus goes back first. */
  function leave(act?: () => void) {
    setEntrance(undefined);
    setTimeout(() => {
      if (cameFrom.current?.isConnected) cameFrom.current.focus({ preventScroll: true });
      act?.();
    });
  }

  useEffect(() => {
    if (!entrance) return;
    // By then the bar knows its titles; focused earlier, it would not notice.
    const timer = setTimeout(() => {
      const letter = entrance === 'bar' ? undefined : entrance.letter;
      const titles = bar.current?.querySelectorAll<HTMLElement>('[role="menuitem"]') ?? [];
      const title = [...titles].find(({ textContent }) =>
        textContent?.toLowerCase().startsWith(letter ?? ''),
      );
      title?.focus();
      if (entrance !== 'bar') title?.click();
    });
    return () => clearTimeout(timer);
  }, [entrance]);

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey, shiftKey, altKey } = event;
    if (ctrlKey || metaKey || shiftKey) return;
    const letter = key.toLowerCase();
    const isLetter =
      key.length === 1 && menus.some(({ label }) => label.toLowerCase()[0] === letter);
    // Letters go to the bar from the moment it is asked for, not only once it has the focus.
    const isAtBar = entrance && !isWithin(event.target, '.menu[data-open]');
    if (isAtBar && key === 'Escape') leave();
    else if (isAtBar && isLetter) enter({ letter });
    // A shell and its programs use F10 and Alt with a letter themselves.
    else if (isWithin(event.target, '.xterm')) return;
    else if (key === 'F10' && !altKey) entrance ? leave() : enter('bar');
    else if (altKey && isLetter) enter({ letter });
    else return;
    event.preventDefault();
    event.stopPropagation();
  });
  const onAltAlone = useEffectEvent(() => (entrance ? leave() : enter('bar')));
  const onAway = useEffectEvent(() => entrance && leave());
  const onElsewhere = useEffectEvent((event: Event) => {
    if (!entrance || isWithin(event.target, '.app-menu, .layer-menu')) return;
    // The press or the focus that ended it stays where it went.
    cameFrom.current = null;
    setEntrance(undefined);
  });

  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    // Alt opens the menu when it was pressed and let go with nothing in between.
    let isAltAlone = false;
    const forget = () => {
      isAltAlone = false;
    };
    window.addEventListener(
      'keydown',
      (event) => {
        const { key, ctrlKey, metaKey, shiftKey, repeat } = event;
        isAltAlone = key === 'Alt' && !ctrlKey && !metaKey && !shiftKey && (isAltAlone || !repeat);
        onKeyDown(event);
      },
      options,
    );
    window.addEventListener(
      'keyup',
      (event) => {
        if (event.key === 'Alt' && isAltAlone) onAltAlone();
        isAltAlone = false;
      },
      options,
    );
    for (const kind of ['pointerdown', 'wheel', 'blur'])
      window.addEventListener(kind, forget, options);
    for (const kind of ['pointerdown', 'focusin'])
      window.addEventListener(kind, (event) => onElsewhere(event), options);
    window.addEventListener('blur', ({ target }) => target === window && onAway(), options);
    return () => listening.abort();
  }, []);

  const rows = (items: readonly MenuEntry[]): MenuEntries =>
    items.map((entry) => {
      if (entry.kind === 'separator') return 'line';
      if (entry.kind === 'submenu') return { label: entry.label, items: rows(entry.items) };
      const isTwin = items.some((other) => other !== entry && labelOf(other) === entry.label);
      return {
        label: entry.label,
        note: isTwin && entry.kind === 'command' ? folderOf(entry.id) : undefined,
        keys: entry.accelerator && formatShortcut(shortcutOf(entry.accelerator)),
        disabled: entry.kind === 'command' && !(entry.enabled && canRunMenuAction(entry.id)),
        onSelect: () => leave(() => runMenuEntry(entry)),
      };
    });

  return (
    <>
      <IconButton
        icon={MenuIcon}
        label="Application menu"
        keys="Alt"
        aria-haspopup="menu"
        aria-expanded={!!entrance}
        // The menu is for the field that has the focus.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => enter({})}
      />
      {entrance && (
        <div className="app-menu" ref={bar}>
          <Menubar
            label="Application menu"
            menus={menus.map(({ label, items }) => ({ label, items: rows(items) }))}
          />
        </div>
      )}
    </>
  );
}
