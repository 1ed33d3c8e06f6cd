import { keysHere } from '../shortcuts';

/** A key hint, "⇧⌘P" or "esc", with the names that the keys have on this system. */
export const Keys = ({ children }: { children: string }) => <kbd>{keysHere(children)}</kbd>;
