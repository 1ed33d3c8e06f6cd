import type { BranchList } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';

const START_BRANCH_CANDIDATES = ['main', 'master', 'trunk', 'develop'];

/** Undefined until the answer is there, and for a folder without branches. */
function useBranches(path: string | undefined): BranchList | undefined {
  const [loaded, setLoaded] = useState<{ path: string; branches: BranchList }>();
  useEffect(() => {
    if (!path) return;
    const visit = new AbortController();
    bridge.git?.branches?.(path).then(
      (answer) => {
        if (!visit.signal.aborted && answer?.success) {
          setLoaded({ path, branches: answer.branches });
        }
      },
      () => {
        // The user can type a branch.
      },
    );
    return () => visit.abort();
  }, [path]);
  return loaded?.path === path ? loaded?.branches : undefined;
}

export function useBranchNames(path: string | undefined): readonly string[] {
  return useBranches(path)?.branches.map(({ name }) => name) ?? [];
}

/** The branch from which the work on a repository starts when nobody has chosen one. */
export function useDefaultBranch(path: string | undefined): string | undefined {
  const list = useBranches(path);
  const names = list?.branches.map(({ name }) => name);
  return (
    START_BRANCH_CANDIDATES.find((name) => names?.includes(name)) ?? (list?.current || undefined)
  );
}
