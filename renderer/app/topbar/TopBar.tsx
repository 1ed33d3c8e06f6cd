import type { ReactNode } from 'react';
import { useCompactLayout } from '../compactLayout';
import { AppMenu } from '../menu/AppMenu';
import { isMac } from '../shortcuts';
import { EndPlace, StartPlace } from './slots';
import './TopBar.css';

interface TopBarProps {
  /** The open projects, on the screens that have some. */
  children?: ReactNode;
  /** No line below it: the screen goes on behind. */
  plain?: boolean;
}

/** Whoever presses a button up here types on where they were, but for what opens something of its own. */
function keepFocus(event: MouseEvent): void {
  const opener = event.target instanceof Element && event.target.closest('[aria-haspopup]');
  if (!opener) event.preventDefault();
}
/** Not as a property: what screens put into the bar belongs to their own part of the page. */
function listenToPresses(bar: HTMLElement | null) {
  bar?.addEventListener('mousedown', keepFocus);
  return () => bar?.removeEventListener('mousedown', keepFocus);
}

/** Moves the window, and holds what concerns all of it. The screen below fills in `TopBarStart` and `TopBarEnd`. */
export function TopBar({ children, plain }: TopBarProps) {
  const isCompact = useCompactLayout();
  return (
    <header ref={listenToPresses} className={plain ? 'topbar topbar-plain' : 'topbar'} data-drag="">
      {!isMac() && !isCompact && <AppMenu />}
      <StartPlace />
      {children}
      <span className="topbar-gap" />
      <EndPlace />
    </header>
  );
}
