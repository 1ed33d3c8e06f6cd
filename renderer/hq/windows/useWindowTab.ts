import { useState } from 'react';
import type { TabRequest } from '../store/windows';
import { saveWindowLayout, windowLayout } from './windowPlace';

/** The tab of a window: the one that was asked for, else the last one that the user chose. */
export function useWindowTab(
  key: string,
  initial: string,
  request?: TabRequest,
): readonly [tab: string, choose: (tab: string) => void] {
  const [tab, setTab] = useState(() => request?.tab ?? windowLayout(key).tab ?? initial);
  const [served, setServed] = useState(request?.n);
  if (request && request.n !== served) {
    setServed(request.n);
    setTab(request.tab);
  }
  const choose = (next: string) => {
    setTab(next);
    saveWindowLayout(key, { tab: next });
  };
  return [tab, choose];
}
