/*
 * Keeps the changed files of one repository, their diffs and the open rows in a store. read
 * fetches the list, takeFiles swaps it in when it differs, and loadDiffs then fills the rows. The
 * user's actions write to the same store: change reads the list again afterwards, while discard
 * edits it in place. isStale links them, since setting it makes the next good answer pass through
 * takeFiles even if nothing differs.
 */
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { createStore } from '../../app/store';
import { type ChangedFile, hasWorkingChange, isStaged, splitPath } from './changedFile';
import { emptyDiffState, type FileDiffState, loadFileDiff } from './fileDiff';
import { type LineCounts, readChanges } from './readChanges';
import {
  parseReviewRowKey,
  type ReviewSide,
  reviewRowKey,
  rowKeysOfFile,
  sideKey,
} from './reviewRows';
import { loadReviewUiState, type ReviewUiState, saveReviewUiState } from './reviewUiState';

const AUTO_OPEN_MAX_ROWS = 10;
const LOAD_ALL_ON_CHANGE_MAX = 25;
const LOAD_ALL_ON_POLL_MAX = 8;

export interface Review extends ReviewUiState {
  /** Before the first answer there are none. */
  readonly files: readonly ChangedFile[] | undefined;
  /** Stands in place of the list. */
  readonly error: string | undefined;
  readonly diffs: ReadonlyMap<string, FileDiffState>;
  /** The rows whose long diff is shown to its end. */
  readonly whole: ReadonlySet<string>;
  readonly stats: LineCounts;
  readonly isBusy: boolean;
  readonly actionError: string | undefined;
}

/**
 * Order counts too. Before the first answer the result is undefined, which read takes as a
 * difference.
 */
const same = (one: readonly ChangedFile[] | undefined, other: readonly ChangedFile[]) =>
  one?.length === other.length &&
  one.every((file, place) => {
    const next = other[place];
    return file.path === next?.path && file.index === next.index && file.working === next.working;
  });

/** The changed files of a repository with their diffs, as the side panel shows them. */
export function createReview(cwd: string) {
  const store = createStore<Review>({
    ...loadReviewUiState(cwd),
    files: undefined,
    error: undefined,
    diffs: new Map(),
    whole: new Set(),
    stats: {},
    isBusy: false,
    actionError: undefined,
  });
  const update = (change: Partial<Review>) => {
    store.set({ ...store.snapshot(), ...change });
    // An empty list is truthy, so closing the last row is saved too. seen has no test of its own:
    // takeFiles sends it along with open.
    if (change.open || change.collapsed) saveReviewUiState(cwd, store.snapshot());
  };
  /** The next answer counts as a change, also when it says the same. */
  let isStale = true;

  async function read({ fresh = false } = {}): Promise<void> {
    const { files, error } = await readChanges(cwd, fresh, (stats) => update({ stats }));
    if (error) {
      // Only takeFiles clears the error, so the next good answer must go there even with the same
      // files.
      isStale = true;
      return update({ files, error });
    }
    const keys = files.flatMap(rowKeysOfFile);
    const isChanged = isStale || !same(store.snapshot().files, files);
    isStale = false;
    if (isChanged) takeFiles(files, keys);

    // With 20 rows, a changed list loads all 20, but a poll that finds it unchanged loads just the
    // open ones.
    const most = isChanged ? LOAD_ALL_ON_CHANGE_MAX : fresh ? Infinity : LOAD_ALL_ON_POLL_MAX;
    const open = store.snapshot().open.filter((key) => keys.includes(key));
    await loadDiffs(keys.length <= most ? keys : open);
  }

  function takeFiles(files: readonly ChangedFile[], keys: readonly string[]) {
    const { diffs, open, seen } = store.snapshot();
    const isNew = (key: string) => !seen.includes(key) && !open.includes(key);
    // With 12 new rows none is opened, yet all of them go into seen, so they stay closed when the
    // list later shrinks to 10.
    const fresh = keys.length <= AUTO_OPEN_MAX_ROWS ? keys.filter(isNew) : [];
    // Few rows are open, but ten thousand may be listed: a set of them would take longer than these searches.
    const isPresent = (key: string) => keys.includes(key);
    update({
      files,
      error: undefined,
      diffs: new Map([...diffs].filter(([key]) => isPresent(key))),
      open: [...open.filter(isPresent), ...fresh],
      seen: keys,
    });
  }

  async function loadDiffs(keys: readonly string[]): Promise<void> {
    if (keys.length === 0) return;
    const { diffs } = store.snapshot();
    // The loading entry is more than a display: the filter further down drops an answer whose key
    // has no entry.
    const missing = keys.filter((key) => !diffs.has(key));
    if (missing.length > 0)
      update({
        diffs: new Map([...diffs, ...missing.map((key) => [key, emptyDiffState] as const)]),
      });

    const loaded = await Promise.all(
      keys.map(async (key) => {
        const { path, staged } = parseReviewRowKey(key);
        return [key, await loadFileDiff(cwd, path, staged)] as const;
      }),
    );
    // Read again after the wait, as the store may have changed; building on the earlier diffs
    // would bring back removed rows.
    const now = store.snapshot().diffs;
    // An unchanged diff keeps its rows: nothing of it is drawn again. One that went meanwhile stays away.
    const changed = loaded.filter(([key, { raw, state }]) => {
      const held = now.get(key);
      // The state is compared as well, so a row can leave loading even if its raw text is the
      // same.
      return held && (held.raw !== raw || held.state !== state);
    });
    if (changed.length > 0) update({ diffs: new Map([...now, ...changed]) });
  }

  function toggle(list: 'open' | 'collapsed', key: string) {
    const now = store.snapshot()[list];
    const isIn = now.includes(key);
    update({ [list]: isIn ? now.filter((other) => other !== key) : [...now, key] });
    // A diff that is already held is shown as it is; closing or collapsing loads nothing.
    if (list === 'open' && !isIn && !store.snapshot().diffs.has(key)) void loadDiffs([key]);
  }

  type Action = 'add' | 'unstage' | 'discardFiles';
  /** Staging, unstaging and discarding many: the list shows the outcome at once. */
  async function change(action: Action, paths: readonly string[]): Promise<boolean> {
    if (paths.length === 0) return false;
    update({ isBusy: true });
    const answer = await ask(bridge.git?.[action](cwd, paths), 'Git could not do that.');
    const problem = answer.success ? undefined : answer.error || 'Git could not do that.';
    isStale = true;
    // The list is read again after a refusal too, and isBusy stays set until its diffs are in.
    await read({ fresh: true });
    update({ isBusy: false, actionError: problem });
    return answer.success;
  }

  /** Answers why it could not be done. */
  async function discard(file: ChangedFile): Promise<string | undefined> {
    const { path } = file;
    const refused = 'Could not discard this file.';
    const answer = await ask(bridge.git?.discardFiles(cwd, [path]), refused);
    if (!answer.success) return answer.error || refused;
    const { files = [], diffs, open } = store.snapshot();
    isStale = true;
    // The list is edited without asking git again. With M on both sides the file stays, now as
    // staged only; with M in the working copy alone it leaves the list.
    update({
      files: files.flatMap((other) => {
        if (other.path !== path) return [other];
        return isStaged(other) ? [{ ...other, working: ' ' }] : [];
      }),
      diffs: new Map([...diffs].filter(([key]) => key !== path)),
      open: open.filter((key) => key !== path),
    });
    return undefined;
  }

  /** Opens the file's row, and all around it; answers the key of that row. */
  function reveal(path: string): string {
    const { files = [], open, collapsed, diffs } = store.snapshot();
    const file = files.find((listed) => listed.path === path);
    // M on both sides leads to the changes row, as does a path that is not listed.
    const side: ReviewSide =
      file && isStaged(file) && !hasWorkingChange(file) ? 'staged' : 'changes';
    const key = reviewRowKey(side, path);
    const around = [sideKey(side), reviewRowKey(side, splitPath(path).dir)];
    update({
      open: open.includes(key) ? open : [...open, key],
      collapsed: collapsed.filter((closed) => !around.includes(closed)),
    });
    // Not waited for: the key is returned while the diff still loads.
    if (!diffs.has(key)) void loadDiffs([key]);
    return key;
  }

  return {
    store,
    read,
    refresh() {
      isStale = true;
      return read({ fresh: true });
    },
    toggle,
    // Keys are only added here, and takeFiles leaves this set alone.
    showWhole: (key: string) => update({ whole: new Set([...store.snapshot().whole, key]) }),
    change,
    discard,
    reveal,
  };
}
export type ReviewActions = ReturnType<typeof createReview>;
