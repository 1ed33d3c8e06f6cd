/*
 * Loads the working context of one project and offers functions to add, edit and remove its
 * entries. It reads when the path changes, when a change is reported for that project and after
 * each change made here. Answers are stored under the path they were asked for.
 */
import type { ContextKind, WorkingContext } from '@brenvik/shared-types';
import { useEffect, useEffectEvent, useState } from 'react';
import { bridge } from '../../app/bridge';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import { contextResultOr, type Kept, readKept } from './keptAnswer';

/** The working context of a project, which the user and the assistant both write. */
export function useProjectContext(path: string) {
  /** By project, so that a late answer cannot appear at another one. */
  const [contexts, setContexts] = useState<Readonly<Record<string, Kept<WorkingContext>>>>({});
  const read = () =>
    readKept(bridge.assistant?.context?.(path), (change) =>
      setContexts((before) => ({ ...before, [path]: change(before[path]) })),
    );
  // `read` is a new function on each render. As an effect event it sees the current path without
  // being a dependency, so the effect below runs only when the path changes.
  const readShown = useEffectEvent(read);
  useEffect(() => {
    void path;
    void readShown();
  }, [path]);
  // An event that names no project counts as one for the project shown.
  useBridgeEvent(bridge.assistant?.onContextChanged, ({ projectPath = path }) => {
    if (projectPath === path) void read();
  });

  async function change(call: ReturnType<typeof bridge.assistant.contextAdd> | undefined) {
    const result = contextResultOr(await call?.catch(() => undefined));
    // Read after a failure too, and before returning, so the caller gets the result once the
    // reading has ended.
    await read();
    return result;
  }
  return {
    context: contexts[path],
    add: (kind: ContextKind, text: string) =>
      change(bridge.assistant?.contextAdd?.(path, kind, text.trim())),
    edit: (id: string, text: string) =>
      change(bridge.assistant?.contextEdit?.(path, id, text.trim())),
    remove: (id: string) => change(bridge.assistant?.contextRemove?.(path, id)),
  };
}
