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

/** The chat on screen in this window. */
let shownId: string | undefined;
/** The chats with a reply that the user has not seen. */
const finished = createStore<ReadonlySet<string>>(new Set(), async () => {
  const add = (ids: readonly string[]) => {
    const unseen = ids.filter((id) => id !== shownId && !finished.snapshot().has(id));
    if (unseen.length > 0) finished.set(new Set([...finished.snapshot(), ...unseen]));
  };
  bridge.providers?.onChatFinished?.((id) => add([id]));
  add((await bridge.providers?.pendingChats?.().catch(() => undefined)) ?? []);
});
export const useFinishedChats = () => useStore(finished);

/** Tells everybody which chat this window shows: the host raises no notice for what the user watches. */
export function useShownChat(id: string | undefined): void {
  useEffect(() => {
    shownId = id;
    bridge.providers?.reportVisibleChat?.(id ?? null);
    const seen = finished.snapshot();
    if (id !== undefined && seen.has(id))
      finished.set(new Set([...seen].filter((it) => it !== id)));
    return () => {
      shownId = undefined;
      bridge.providers?.reportVisibleChat?.(null);
    };
  }, [id]);
}
