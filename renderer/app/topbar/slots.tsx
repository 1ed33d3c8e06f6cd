import { createContext, type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';
import { createStore, useStore } from '../store';

const start = createStore<HTMLElement | null>(null);
const end = createStore<HTMLElement | null>(null);

/** Where the top bar takes in what the screen below it has to offer. */
export const StartPlace = () => <div className="topbar-slot" ref={start.set} />;
export const EndPlace = () => <div className="topbar-slot" ref={end.set} />;

/** A screen that another one covers stays alive; what it has put into the top bar goes meanwhile. */
export const CoveredScreen = createContext(false);

function usePlace(store: typeof start) {
  const place = useStore(store);
  return useContext(CoveredScreen) ? null : place;
}

/** Puts its children into the top bar, before the projects. */
export function TopBarStart({ children }: { children: ReactNode }) {
  const place = usePlace(start);
  return place && createPortal(children, place);
}

/** Puts its children into the top bar, at its end. */
export function TopBarEnd({ children }: { children: ReactNode }) {
  const place = usePlace(end);
  return place && createPortal(children, place);
}
