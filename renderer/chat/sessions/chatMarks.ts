import type { ActiveChat } from '@brenvik/shared-types';
import { useEffect } from 'react';
import { bridge } from '../../app/bridge';
import { createStore, useStore } from '../../app/store';

/** The chats that work on a reply, in any project, by the id of the session. */
const active = createStore<ReadonlyMap<string, ActiveChat>>(new Map(), async () => {
  const show = (chats: readonly ActiveChat[]) =>
    active.set(new Map(chats.map((chat) => [chat.sessionId, chat])));
  bridge.providers?.onActiveChatsChanged?.(show);
  const chats = await bridge.providers?.activeChats?.().catch(() => undefined);
  if (chats) show(chats);
});
export const useActiveChats = () => useStore(active);

/** The chats on screen in this window. */
let shownIds: readonly string[] = [];
/** The chats with a reply that the user has not seen. */
const finished = createStore<ReadonlySet<string>>(new Set(), async () => {
  const add = (ids: readonly string[]) => {
    const unseen = ids.filter((id) => !shownIds.includes(id) && !finished.snapshot().has(id));
    if (unseen.length > 0) finished.set(new Set([...finished.snapshot(), ...unseen]));
  };
  bridge.providers?.onChatFinished?.((id) => add([id]));
  add((await bridge.providers?.pendingChats?.().catch(() => undefined)) ?? []);
});
export const useFinishedChats = () => useStore(finished);

/** Tells everybody what this window shows: the host raises no notice for the chat that has the focus. */
export function useShownChats(focused: string | undefined, onScreen: readonly string[]): void {
  const all = JSON.stringify(onScreen);
  useEffect(() => {
    shownIds = JSON.parse(all);
    const seen = finished.snapshot();
    const unseen = [...seen].filter((id) => !shownIds.includes(id));
    if (unseen.length < seen.size) finished.set(new Set(unseen));
    return () => {
      shownIds = [];
    };
  }, [all]);
  useEffect(() => {
    bridge.providers?.reportVisibleChat?.(focused ?? null);
    return () => bridge.providers?.reportVisibleChat?.(null);
  }, [focused]);
}
