/*
 * Shows one changed file on one side, staged or not, as a unified diff, a split diff or an editor,
 * with the buttons that stage, unstage or discard the file, a hunk or picked lines. The diffs come
 * from the caller's map and git calls go through the shared run action, whose outcome comes back
 * as props. Local state holds the picked lines, whether a long diff is shown in full and whether
 * the discard question is open. Picked lines are kept as a position in the current hunks, and the
 * rows and the patch are worked out from that position.
 */
import { useDeferredValue, useMemo, useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Confirm } from '../../app/controls/Confirm';
import { Counts } from '../../app/controls/Counts';
import { Empty } from '../../app/controls/Empty';
import { FileIcon } from '../../app/controls/FileIcon';
import { IconButton } from '../../app/controls/IconButton';
import { Loading } from '../../app/controls/Loading';
import { Segmented } from '../../app/controls/Segmented';
import { counted } from '../../app/format';
import { useWindowKeys } from '../../app/pageKeys';
import { formatShortcut } from '../../app/shortcuts';
import type { useOpenFile } from '../editor/useOpenFile';
import { pickedRows, REVIEW_FULL_ROW_CAP, type ReviewView } from '../fullScreenViews';
import { type ChangedFile, splitPath } from './changedFile';
import type { FullReviewActions } from './createFullReview';
import { type HunkAction, SplitDiffRows, UnifiedDiffRows } from './DiffRows';
import type { FileDiffState } from './fileDiff';
import { type LineRange, pickLine } from './linePicks';
import { ReviewEdit } from './ReviewEdit';
import type { LineCounts } from './readChanges';
import { isConflicted, isUntracked, type ReviewSide, reviewRowKey } from './reviewRows';
import { buildPartialPatch, type DiffHunk, type DiffRow } from './unifiedDiff';

/** As many as the first picture of a long diff needs; the rest follows at once. */
const FIRST_ROWS = 120;
/**
 * One shared array instead of a new one for each render, so a missing diff does not look like a
 * changed list of hunks.
 */
const NONE: readonly never[] = [];

interface ReviewFilePaneProps {
  cwd: string;
  file: ChangedFile;
  side: ReviewSide;
  hasBothSides: boolean;
  view: ReviewView;
  /**
   * Keyed by side and path together, because the same file can have one diff for what is staged
   * and another for what is not.
   */
  diffs: ReadonlyMap<string, FileDiffState>;
  stats: LineCounts;
  isBusy: boolean;
  /**
   * Appears above the content and also inside the discard question, which would otherwise cover
   * it.
   */
  actionError: string | undefined;
  actions: FullReviewActions;
  opened: ReturnType<typeof useOpenFile>;
  isCompact: boolean;
  onSide: (side: ReviewSide) => void;
  onView: (view: ReviewView) => void;
  /**
   * Resolves to whether the file was saved.
   */
  onSave: () => Promise<boolean>;
  onBack: () => void;
  onOpenFile: () => void;
  onResolve: () => void;
}

/** One file of the review, on one side. */
export function ReviewFilePane(props: ReviewFilePaneProps) {
  const { cwd, file, side, view, isBusy, actions, opened, isCompact } = props;
  const { path } = file;
  const { name } = splitPath(path);
  const isInConflict = isConflicted(file);
  // The chosen view is shared by all files, so it can be 'edit' when a conflicted file comes up.
  // That file gets the way to the merge editor instead.
  const isEditing = view === 'edit' && !isInConflict;
  const diff = props.diffs.get(reviewRowKey(side, path));
  const hunks = diff?.hunks ?? NONE;
  // Holds the index of a hunk and the first and last picked place in it, not the rows themselves.
  // The caller keys this component by path, so another file starts with nothing picked.
  const [range, setRange] = useState<LineRange>();
  const [isWhole, setWhole] = useState(false);
  const [isAsking, setAsking] = useState(false);
  // The rest stays: saving a staged file shows its other side, and the editor must keep the focus.
  const [lastSide, setLastSide] = useState(side);
  // Setting state while rendering makes React render again before the children do, so the old
  // range is not applied to the hunks of the new side. The comparison with lastSide ends the loop,
  // as the next pass finds both equal.
  if (side !== lastSide) {
    setLastSide(side);
    setRange(undefined);
    setWhole(false);
  }

  // A re-read diff can have fewer hunks than the range points at; hunk is then undefined and
  // nothing counts as picked.
  const hunk = range && hunks[range.hunk];
  // Built from the rows of the current hunk, so a new diff brings a new set that matches its own
  // rows.
  const picked = useMemo(
    () => new Set<DiffRow>(range && hunk ? pickedRows(hunk, range.from, range.to) : NONE),
    [range, hunk],
  );
  // Escape first lets go of the picked lines.
  useWindowKeys(
    (event) => {
      // A key that something else has already handled is left alone. While the discard question is
      // open this handler is off, so Escape belongs to the question.
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      setRange(undefined);
    },
    { first: true, enabled: range !== undefined && !isAsking },
  );

  // The git call has already started when it arrives here; actions.run receives its promise, or
  // undefined without a git bridge. The picks go only after success, so a refused action can be
  // tried again with the same lines.
  const run = async (call: Parameters<FullReviewActions['run']>[0]) => {
    const isDone = await actions.run(call);
    if (isDone) setRange(undefined);
    return isDone;
  };
  // A null chosen means the whole hunk, as the hunk buttons pass it; a set limits the patch to the
  // picked lines.
  function applyHunk(changed: DiffHunk, action: HunkAction, chosen: ReadonlySet<DiffRow> | null) {
    // git has no copy of a new file: to discard its only hunk is to delete it.
    if (action === 'discard' && isUntracked(file)) return setAsking(true);
    // Staging starts from the index, which does not have the change yet, so the patch is built on
    // the old text. Unstaging and discarding take away a change that is already there, so theirs
    // is built on the new text.
    const patch = buildPartialPatch(changed, action === 'stage' ? 'old' : 'new', chosen);
    // The action name picks the call: 'stage' becomes stageHunk, 'discard' becomes discardHunk. A
    // new HunkAction therefore needs a git call named the same way.
    void run(bridge.git?.[`${action}Hunk`](cwd, path, patch));
  }
  const applyPicked = (action: HunkAction) => hunk && applyHunk(hunk, action, picked);

  function content() {
    // The checks run from the strongest to the weakest: a conflict rules out both editing and a
    // diff, and editing does not wait for a diff to load.
    if (isInConflict)
      return (
        <Empty
          action={
            <Button kind="primary" onClick={props.onResolve}>
              Resolve {name}
            </Button>
          }
        >
          This file is conflicted — it is resolved in the merge editor, not as a diff.
        </Empty>
      );
    if (isEditing)
      return (
        <ReviewEdit {...{ cwd, path, opened }} isNarrow={isCompact} onSave={() => props.onSave()} />
      );
    // No entry in the map means that this side has not been looked at yet, which is shown like a
    // diff on its way.
    if (!diff || diff.state === 'loading') return <Loading>Loading diff…</Loading>;
    if (diff.note) return <Empty>{diff.note}</Empty>;
    // How many rows lie beyond the cap, never below zero. A diff 50 rows over the cap gives 50 and
    // a button for the remaining 50 lines; pressing it makes left 0, and the rows are no longer
    // cut.
    const left = isWhole ? 0 : Math.max(diff.rows.length - REVIEW_FULL_ROW_CAP, 0);
    // The key on ShownRows makes a change of side mount it anew. The short first picture is used
    // on mounting alone, so without the key the other side would not get one.
    return (
      <div className="diff review-diff">
        <ShownRows key={side} rows={left > 0 ? diff.rows.slice(0, REVIEW_FULL_ROW_CAP) : diff.rows}>
          {(rows) =>
            view === 'split' ? (
              <SplitDiffRows rows={rows} />
            ) : (
              <UnifiedDiffRows
                {...{ rows, hunks, side, isBusy, range, picked }}
                onPick={(at, row, isShift) => setRange((now) => pickLine(now, at, row, isShift))}
                onHunk={(changed, action) => applyHunk(changed, action, null)}
              />
            )
          }
        </ShownRows>
        {left > 0 && (
          <Button kind="quiet" onClick={() => setWhole(true)}>
            Show remaining {left} lines
          </Button>
        )}
      </div>
    );
  }

  const counts = props.stats[path];
  return (
    <section className="review-file" aria-label={path}>
      <header className="review-view-bar">
        {isCompact && (
          <IconButton icon="left" label="Back to the changed files" onClick={props.onBack} />
        )}
        <FileIcon name={name} />
        <b className="cut" title={path}>
          {path}
        </b>
        {counts && <Counts {...counts} />}
        <span className="review-view-gap" />
        {props.hasBothSides && !isInConflict && (
          <Segmented
            tabs
            label="Which change to show"
            options={[
              { value: 'changes', label: 'Unstaged' },
              { value: 'staged', label: 'Staged' },
            ]}
            value={side}
            onChange={props.onSide}
          />
        )}
        {!isInConflict && (
          <Segmented
            tabs
            label="How to show the change"
            options={[
              { value: 'unified', label: 'Unified' },
              { value: 'split', label: 'Split' },
              { value: 'edit', label: 'Edit' },
            ]}
            value={view}
            onChange={props.onView}
          />
        )}
        {isEditing ? (
          <Button
            small
            kind="primary"
            busy={opened?.state.isSaving && 'Saving…'}
            unavailable={!opened?.state.isUnsaved && 'There is nothing to save'}
            onClick={() => props.onSave()}
          >
            Save {formatShortcut('Mod+S')}
          </Button>
        ) : (
          <>
            {side === 'staged' ? (
              <Button small disabled={isBusy} onClick={() => run(bridge.git?.unstage(cwd, [path]))}>
                Unstage file
              </Button>
            ) : (
              <Button
                small
                disabled={isBusy || isInConflict}
                onClick={() => run(bridge.git?.add(cwd, [path]))}
              >
                Stage file
              </Button>
            )}
            <Button small kind="danger" disabled={isBusy} onClick={() => setAsking(true)}>
              Discard file
            </Button>
          </>
        )}
        <Button small kind="quiet" onClick={props.onOpenFile}>
          Open in editor
        </Button>
      </header>
      {props.actionError && (
        <p className="review-fault tone" role="alert" data-tone="danger">
          {props.actionError}
        </p>
      )}
      {content()}
      {picked.size > 0 && !isEditing && (
        <div className="float review-picked" role="status">
          <span>{counted(picked.size, 'line')} selected</span>
          {side === 'staged' ? (
            <Button small kind="primary" disabled={isBusy} onClick={() => applyPicked('unstage')}>
              Unstage lines
            </Button>
          ) : (
            <>
              <Button small kind="primary" disabled={isBusy} onClick={() => applyPicked('stage')}>
                Stage lines
              </Button>
              <Button small kind="danger" disabled={isBusy} onClick={() => applyPicked('discard')}>
                Discard lines
              </Button>
            </>
          )}
          <Button small kind="quiet" onClick={() => setRange(undefined)}>
            Clear
          </Button>
        </div>
      )}
      <Confirm
        open={isAsking}
        danger
        title={isUntracked(file) ? `Delete ${name}?` : `Discard every change to ${name}?`}
        action="Discard"
        busy={isBusy && 'Discarding…'}
        error={props.actionError}
        onConfirm={async () => {
          // Discards the whole file by its path, also when the question came from a hunk of an
          // untracked file. The question stays open with the error if git refuses.
          if (await run(bridge.git?.discardFiles(cwd, [path]))) setAsking(false);
        }}
        onCancel={() => setAsking(false)}
      >
        {isUntracked(file) && 'It is untracked — git has no copy.'}
      </Confirm>
    </section>
  );
}

/**
 * The child is a function because the rows to draw are decided here, and they can be fewer than
 * those handed in.
 */
interface ShownRowsProps {
  rows: readonly DiffRow[];
  children: (rows: readonly DiffRow[]) => React.ReactNode;
}
/** The first rows of a long diff are on the screen before the rest is made. */
function ShownRows({ rows, children }: ShownRowsProps) {
  // Memoised on rows, so the short list keeps its identity until the diff itself changes.
  const first = useMemo(() => rows.slice(0, FIRST_ROWS), [rows]);
  // On mounting, React draws the first value and then renders again with all rows in the
  // background: a diff of 500 rows shows 120, then 500. When rows change later, the previous ones
  // stay until the new ones are ready.
  return children(useDeferredValue(rows, first));
}
