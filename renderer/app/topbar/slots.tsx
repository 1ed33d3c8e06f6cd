import type { ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { useIsCovered } from '../coveredScreen';
import { createStore, useStore } from '../store';

const start = createStore<HTMLElement | null>(null);
const end = createStore<HTMLElement | null>(null);

/** Where the top bar takes in what the screen below it has to offer. */
export const StartPlace = () => <div className="topbar-slot" ref={start.set} />;
export const EndPlace = () => <div className="topbar-slot" ref={end.set} />;

/** What a covered screen has put into the top bar goes meanwhile. */
function usePlace(store: typeof start) {
  const place = useStore(store);
  return useIsCovered() ? null : place;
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
