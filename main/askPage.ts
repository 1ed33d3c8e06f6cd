import type { PageRequest, PageRequests } from '@brenvik/shared-types';
import type { PageDialogs, ShellWindow } from '@brenvik/shell/contract';
import { listen } from './pageChannels';

/** Channels between the bridge and this process. */
const ASK = 'page:ask';
const ANSWERED = 'page:answered';

const open = new Map<number, (answer: unknown) => void>();
let last = 0;

/** Asks the user through a menu or dialog that the page draws. Null if the user chose nothing or the window closed. */
export function askPage<K extends PageRequest>(
  window: ShellWindow,
  kind: K,
  request: PageRequests[K]['request'],
): Promise<PageRequests[K]['answer'] | null> {
  last += 1;
  const id = last;
  return new Promise((resolve) => {
    const stopWatching = window.on('closed', () => settle(null));
    const settle = (answer: unknown) => {
      stopWatching();
      open.delete(id);
      resolve((answer ?? null) as PageRequests[K]['answer'] | null);
    };
    open.set(id, settle);
    window.send(ASK, id, kind, request);
  });
}

export function listenToAnswers(): void {
  listen(ANSWERED, (_window, [id, answer]) => open.get(Number(id))?.(answer));
}

export const pageDialogs: PageDialogs = {
  ask: async (window, question) =>
    (await askPage(window, 'brenvik:question', question)) ?? question.cancel,
  choose: (window, listing) => askPage(window, 'brenvik:files', listing),
};
