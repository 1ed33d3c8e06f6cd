import type { FileNode } from '@brenvik/shared-types';
import { isWithinFolder } from '@brenvik/shared-types/paths';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { bridge } from '../../app/bridge';
import { useFilesWatcher } from '../../app/useFilesWatcher';
import type { Listings } from './treeNodes';

const isSame = (one: readonly FileNode[], other: readonly FileNode[]) =>
  one.length === other.length &&
  one.every(({ path, type }, index) => path === other[index]?.path && type === other[index].type);

/** A folder is read once at a time, however often its files change meanwhile. */
interface Running {
  readonly end: Promise<void>;
  next?: Promise<void>;
}

/** The folders of a project, each read when it is opened, and again when files change while the tree is on screen. */
export function useFolders(root: string, active: boolean) {
  const [listings, setListings] = useState<Listings>(new Map());
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const running = useRef(new Map<string, Running>());

  async function read(folder: string) {
    const found = await bridge.fs.readDirectory(folder, 0).catch(() => undefined);
    running.current.delete(folder);
    // What git keeps for itself is none of the project's files.
    const entries = found?.filter(({ name }) => name !== '.git') ?? found;
    setListings((now) => {
      const before = now.get(folder);
      // A folder that cannot be read shows as an empty one; a call that failed leaves what is shown.
      const next = entries ?? (entries === null || !before ? [] : before);
      return before && isSame(before, next) ? now : new Map(now).set(folder, next);
    });
  }
  /** Ends when a read has ended that began after the call. */
  function reload(folder: string): Promise<void> {
    const known = running.current.get(folder);
    if (known) {
      known.next ??= known.end.then(() => reload(folder));
      return known.next;
    }
    const end = read(folder);
    running.current.set(folder, { end });
    return end;
  }
  /** The folder, and every open one below it: they may have changed while nobody looked. */
  function reloadWithin(folder: string) {
    for (const open of new Set([folder, ...expanded]))
      if (isWithinFolder(open, folder)) void reload(open);
  }
  const look = useEffectEvent(() => reloadWithin(root));
  useEffect(() => {
    if (active) look();
  }, [active]);
  useFilesWatcher(active ? root : undefined, () => reloadWithin(root));

  return {
    listings,
    expanded,
    reload,
    open(folder: string) {
      setExpanded((now) => new Set(now).add(folder));
      reloadWithin(folder);
    },
    close: (folder: string) =>
      setExpanded((now) => new Set([...now].filter((open) => open !== folder))),
  };
}
