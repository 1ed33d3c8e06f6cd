import { ask } from '../../app/ask';
import { createStore } from '../../app/store';
import { latestGitStatus } from '../gitStatus';
import { type ChangedFile, changedFileOf } from './changedFile';
import { emptyDiffState, type FileDiffState, loadFileDiff } from './fileDiff';
import { type LineCounts, readChanges } from './readChanges';
import { type ReviewSide, reviewRowKey } from './reviewRows';

interface FullReview {
  /** Before the first answer there are none. */
  readonly files: readonly ChangedFile[] | undefined;
  readonly error: string | undefined;
  readonly stats: LineCounts;
  /** By side and file, as last read: a file that was looked at before is there at once. */
  readonly diffs: ReadonlyMap<string, FileDiffState>;
  readonly isBusy: boolean;
  readonly actionError: string | undefined;
}

/** The changed files of a repository, and the one that is being looked at. */
export function createFullReview(cwd: string) {
  const known = latestGitStatus(cwd);
  const store = createStore<FullReview>({
    files: known?.success ? known.status.files.map(changedFileOf) : undefined,
    error: undefined,
    stats: {},
    diffs: new Map(),
    isBusy: false,
    actionError: undefined,
  });
  const update = (change: Partial<FullReview>) => store.set({ ...store.snapshot(), ...change });
  let shown: { readonly path: string; readonly side: ReviewSide } | undefined;

  async function refresh({ fresh = false } = {}): Promise<void> {
    const { files, error } = await readChanges(cwd, fresh, (stats) => update({ stats }));
    // The file that is being edited stays open: git may answer again next time.
    if (error) return update({ error });
    const listed = new Set(files.map(({ path }) => path));
    const { diffs } = store.snapshot();
    const isListed = (key: string) => listed.has(key.replace(/^staged:/, '')) || listed.has(key);
    update({ files, error, diffs: new Map([...diffs].filter(([key]) => isListed(key))) });
    if (shown && listed.has(shown.path)) await loadDiff(shown.path, shown.side);
  }

  async function loadDiff(path: string, side: ReviewSide): Promise<void> {
    const key = reviewRowKey(side, path);
    const put = (diff: FileDiffState) =>
      update({ diffs: new Map(store.snapshot().diffs).set(key, diff) });
    if (!store.snapshot().diffs.has(key)) put(emptyDiffState);
    const diff = await loadFileDiff(cwd, path, side === 'staged');
    const held = store.snapshot().diffs.get(key);
    // An unchanged diff keeps its rows, and with them the picked lines.
    if (held?.raw !== diff.raw || held.state !== diff.state) put(diff);
  }

  return {
    store,
    refresh,
    look(path: string, side: ReviewSide): Promise<void> {
      shown = { path, side };
      update({ actionError: undefined });
      return loadDiff(path, side);
    },
    fail: (actionError: string | undefined) => update({ actionError }),
    /** A change of the repository; the list and the diff follow at once. */
    async run(call: Parameters<typeof ask>[0]): Promise<boolean> {
      const refused = 'git refused that change.';
      update({ isBusy: true, actionError: undefined });
      const answer = await ask(call, refused);
      update({ isBusy: false });
      if (answer.success) await refresh({ fresh: true });
      else update({ actionError: answer.error || refused });
      return answer.success;
    },
  };
}
export type FullReviewActions = ReturnType<typeof createFullReview>;
