import type { Stop } from '@brenvik/shared-types';
import { useCallback, useSyncExternalStore } from 'react';

/** The live browser of an agent. */
export interface RunView {
  /** A JPEG picture in Base64. */
  readonly frame?: string;
  /** The page that it shows. */
  readonly url?: string;
}

// Pictures come often, so they are no part of the company's state, and each redraws only the views of its agent.
const views = new Map<string, RunView>();
const listeners = new Map<string, Set<() => void>>();

/** Changes the given fields. Without any, the view has ended. */
export function setRunView(agentId: string, fields?: RunView): void {
  if (fields) views.set(agentId, { ...views.get(agentId), ...fields });
  else views.delete(agentId);
  for (const listener of listeners.get(agentId) ?? []) listener();
}

function subscribe(agentId: string, listener: () => void): Stop {
  const own = listeners.get(agentId) ?? new Set();
  listeners.set(agentId, own.add(listener));
  return () => {
    own.delete(listener);
    if (own.size === 0 && listeners.get(agentId) === own) listeners.delete(agentId);
  };
}

export const useRunView = (agentId: string): RunView | undefined =>
  useSyncExternalStore(
    useCallback((listener: () => void) => subscribe(agentId, listener), [agentId]),
    () => views.get(agentId),
  );
