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

/** Moves the window, and holds what concerns all of it. The screen below fills in `TopBarStart` and `TopBarEnd`. */
export function TopBar({ children, plain }: TopBarProps) {
  const isCompact = useCompactLayout();
  return (
    <header className={plain ? 'topbar topbar-plain' : 'topbar'} data-drag="">
      {!isMac() && !isCompact && <AppMenu />}
      <StartPlace />
      {children}
      <span className="topbar-gap" />
      <EndPlace />
    </header>
  );
}
