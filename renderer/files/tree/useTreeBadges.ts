/*
 * Keeps the git badges of a folder's files up to date while the tree is active: activation, a
 * timer and file changes all lead to the same look at git's status.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { useFilesWatcher } from '../../app/useFilesWatcher';
import { useVisibleInterval } from '../../app/useVisibleInterval';
import { getGitStatusCached } from '../gitStatus';
import { NO_BADGES, treeBadges } from './treeBadges';

const LOOK_MS = 6000;

/** What git says of the files of a folder, while its tree is on screen. */
export function useTreeBadges(cwd: string, active: boolean) {
  const [badges, setBadges] = useState(NO_BADGES);
  async function look() {
    const answer = await getGitStatusCached(cwd);
    // Without a successful answer the badges stay as they are, so one failed look does not blank
    // the tree.
    if (answer?.success) setBadges(treeBadges(cwd, answer.status.files));
  }
  const lookNow = useEffectEvent(look);
  useEffect(() => {
    if (active) void lookNow();
  }, [active]);
  useVisibleInterval(look, LOOK_MS, active);
  useFilesWatcher(active ? cwd : undefined, look);
  return badges;
}
