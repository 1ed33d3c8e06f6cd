/*
 * Fills the workspace with the review of one project: the file list, the pane for the selected
 * file, the commit box and the question about unsaved edits. A store made for the project holds
 * files, diffs and errors, while this component holds the filter, the selection, the side and the
 * view, and hands both parts what they need. Being shown starts a refresh, which a timer and a
 * file watcher repeat, and a new selection or side makes the store look up that diff. Edits belong
 * to an opened file that outlives the selection, so closing asks about them first.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Dialog } from '../../app/controls/Dialog';
import { Empty } from '../../app/controls/Empty';
import { IconButton } from '../../app/controls/IconButton';
import { Splitter } from '../../app/controls/Splitter';
import { useIsCovered } from '../../app/coveredScreen';
import { readStorage, readStoredNumber, writeStorage } from '../../app/storage';
import { useStore } from '../../app/store';
import { useFilesWatcher } from '../../app/useFilesWatcher';
import { useFullScreenKeys } from '../../app/useFullScreenKeys';
import { useVisibleInterval } from '../../app/useVisibleInterval';
import { CommitBox } from '../commit/CommitBox';
import { discardEdits } from '../editor/openFiles';
import { useOpenFile } from '../editor/useOpenFile';
import {
  REVIEW_FULL_REFRESH_MS,
  REVIEW_LIST_DEFAULT_WIDTH,
  REVIEW_LIST_MAX_WIDTH,
  REVIEW_LIST_MIN_WIDTH,
  REVIEW_LIST_WIDTH_KEY,
  REVIEW_VIEW_KEY,
  type ReviewView,
} from '../fullScreenViews';
import type { ReviewFullscreenProps } from '../props';
import { useFocusInside } from '../useFocusInside';
import { ChangeTotals } from './ChangeTotals';
import { hasWorkingChange, isStaged, splitPath } from './changedFile';
import { createFullReview } from './createFullReview';
import { ReviewFileList } from './ReviewFileList';
import { ReviewFilePane } from './ReviewFilePane';
import { isConflicted, type ReviewSide } from './reviewRows';
import './ReviewFullscreen.css';

/**
 * Storage can be empty or hold anything, so a value other than the two named ones falls back to
 * 'unified'.
 */
const storedView = (): ReviewView => {
  const stored = readStorage(REVIEW_VIEW_KEY);
  return stored === 'split' || stored === 'edit' ? stored : 'unified';
};

/** The changes of a project over the whole workspace: files on the left, and what changed in one of them. */
export function ReviewFullscreen(props: ReviewFullscreenProps) {
  const { cwd, compact, onClose, onOpenFile, onOpenMerge } = props;
  // The initialiser runs once, so the store lasts as long as the component and belongs to the cwd
  // of its first render.
  const [actions] = useState(() => createFullReview(cwd));
  const { files, error, stats, diffs, isBusy, actionError } = useStore(actions.store);
  const isShown = !useIsCovered();

  const [filter, setFilter] = useState('');
  const [chosenPath, setChosenPath] = useState<string>();
  // The last choice made by hand. It counts only for a file with both kinds of change.
  const [chosenSide, setChosenSide] = useState<ReviewSide>('changes');
  const [view, setView] = useState(storedView);
  /** The small screen shows the list or a file. */
  const [isBrowsing, setBrowsing] = useState(true);
  const [listWidth, setListWidth] = useState(() =>
    readStoredNumber(REVIEW_LIST_WIDTH_KEY, REVIEW_LIST_DEFAULT_WIDTH),
  );
  const [isAsking, setAsking] = useState(false);

  // An empty filter matches every path, as each string includes the empty one. Case and outer
  // blanks do not matter: ' SRC ' finds src/a.ts. Before the first read the result is an empty
  // array, not undefined.
  const visible = useMemo(() => {
    const wanted = filter.trim().toLowerCase();
    return files?.filter(({ path }) => path.toLowerCase().includes(wanted)) ?? [];
  }, [files, filter]);
  // The chosen file stays selected even when the filter hides it. If it has left the changes, the
  // first match takes over, or the first file of all when nothing matches.
  const selected = files?.find(({ path }) => path === chosenPath) ?? visible[0] ?? files?.[0];
  // Makes the fallback the real choice, so that it does not jump to another file when the filter
  // or the order changes. The next render finds both equal and stops. Until files are read the
  // choice is left as it is.
  if (files && selected?.path !== chosenPath) setChosenPath(selected?.path);

  /** A file with one kind of change shows that, whatever was looked at before. */
  const hasBoth = selected && isStaged(selected) && hasWorkingChange(selected);
  // A file that is only staged shows 'staged' even if 'changes' was chosen. The choice itself is
  // not overwritten, so it applies again at the next file with both kinds.
  const side = !selected || hasBoth ? chosenSide : isStaged(selected) ? 'staged' : 'changes';
  const isEditable = selected && !isConflicted(selected);
  const path = selected?.path;

  const refresh = () => void actions.refresh();
  // Runs on mounting and again each time the view comes out from under another screen, since the
  // timer and the watcher rest while it is covered.
  useEffect(() => {
    if (isShown) void actions.refresh();
  }, [actions, isShown]);
  useVisibleInterval(refresh, REVIEW_FULL_REFRESH_MS, isShown);
  useFilesWatcher(isShown ? cwd : undefined, refresh);
  // A conflicted file has no diff to show here, so none is asked for.
  useEffect(() => {
    if (path && isEditable) void actions.look(path, side);
  }, [actions, path, side, isEditable]);

  // A file that was edited stays open while another one is looked at, until it is saved or the view goes.
  const [editedPath, setEditedPath] = useState<string>();
  // Undefined in the other views and for a conflict, which leaves editedPath as it was; leaving
  // the editor therefore does not close the file.
  const wantsEdit = view === 'edit' && isEditable ? path : undefined;
  if (wantsEdit && wantsEdit !== editedPath) setEditedPath(wantsEdit);
  const opened = useOpenFile(editedPath && `${cwd}/${editedPath}`, cwd, isShown);
  const isUnsaved = opened?.state.isUnsaved ?? false;

  // Resolves to false when no file is open or the save fails. The reason goes into the store and
  // reaches the pane as actionError; a success passes undefined, which takes the place of an
  // earlier reason. The refresh after it picks up the change just written.
  async function save(): Promise<boolean> {
    if (!opened) return false;
    const isSaved = await opened.file.save();
    actions.fail(isSaved ? undefined : opened.file.state.saveError);
    if (isSaved) void actions.refresh({ fresh: true });
    return isSaved;
  }
  const requestClose = () => (isUnsaved ? setAsking(true) : onClose());
  // On the small screen this also leaves the list for the file. The arrow keys set the path
  // directly and so do not.
  function select(next: string) {
    setChosenPath(next);
    setBrowsing(false);
  }
  function changeView(next: ReviewView) {
    setView(next);
    writeStorage(REVIEW_VIEW_KEY, next);
  }

  const screen = useRef<HTMLDivElement>(null);
  useFocusInside(screen, isShown && !compact);
  useFullScreenKeys(screen, {
    isShown,
    onEscape: requestClose,
    onOther(event) {
      const { key, target } = event;
      // Undefined for any key but the two arrows, and the check below then leaves the event alone.
      const step = { ArrowDown: 1, ArrowUp: -1 }[key];
      // Text fields, the list and the splitter have their own use for the arrow keys, so a press
      // that starts in one of them is not taken here.
      const isElsewhere =
        target instanceof Element &&
        target.closest('input, textarea, [contenteditable], .list, [role="separator"]');
      if (!step || isElsewhere || view === 'edit' || visible.length === 0) return;
      event.preventDefault();
      // A selected file that the filter hides gives -1, which is raised to 0.
      const place = Math.max(
        visible.findIndex((file) => file.path === path),
        0,
      );
      // There is no wrapping: a step up from place 0 reads visible[-1], which is undefined, and
      // the selection stays. The same holds for a step past the last file.
      const next = visible[place + step];
      if (next) setChosenPath(next.path);
    },
  });

  // The small screen shows exactly one of the two parts, and main is hidden by the opposite
  // condition. Without a selected file the list stays, or there would be nothing to go back from.
  const isListHidden = compact && !isBrowsing && selected !== undefined;
  return (
    <div
      ref={screen}
      className="review-view"
      role="dialog"
      aria-label="Review changes"
      aria-modal={!compact || undefined}
      tabIndex={-1}
      data-compact={compact || undefined}
    >
      <header className="review-view-bar">
        <h2 className="title">Changes</h2>
        <ChangeTotals files={files?.length} stats={stats} />
        <span className="review-view-gap" />
        <CommitBox
          cwd={cwd}
          active={isShown}
          onCommitted={() => void actions.refresh({ fresh: true })}
        />
        {!compact && (
          <IconButton
            icon="close"
            label="Close full screen review"
            tip="Close"
            keys="esc"
            onClick={requestClose}
          />
        )}
      </header>
      <div className="review-view-body">
        <nav
          aria-label="Changed files"
          hidden={isListHidden}
          style={compact ? undefined : { width: listWidth }}
        >
          <ReviewFileList
            {...{ files, visible, error, stats, filter, isBusy }}
            selected={path}
            onFilter={setFilter}
            onSelect={select}
            onAll={(action, paths) => actions.run(bridge.git?.[action](cwd, paths))}
          />
        </nav>
        {!compact && (
          <Splitter
            label="Resize file list"
            value={listWidth}
            min={REVIEW_LIST_MIN_WIDTH}
            max={REVIEW_LIST_MAX_WIDTH}
            initial={REVIEW_LIST_DEFAULT_WIDTH}
            onChange={(width) => {
              // Storage holds text, and readStoredNumber turns it back into a number at the next
              // mount.
              setListWidth(width);
              writeStorage(REVIEW_LIST_WIDTH_KEY, String(width));
            }}
          />
        )}
        <main hidden={compact && !isListHidden}>
          {selected ? (
            <ReviewFilePane
              key={selected.path}
              {...{ cwd, actions, side, view, opened, stats, diffs, isBusy, actionError }}
              file={selected}
              hasBothSides={Boolean(hasBoth)}
              isCompact={compact}
              onSide={setChosenSide}
              onView={changeView}
              onSave={save}
              onBack={() => setBrowsing(true)}
              onOpenFile={() => onOpenFile(`${cwd}/${selected.path}`)}
              onResolve={() => {
                // Takes the path within the project, whereas onOpenFile gets it joined to cwd.
                onOpenMerge(selected.path);
                onClose();
              }}
            />
          ) : (
            files && <Empty>Nothing to review.</Empty>
          )}
        </main>
      </div>
      <Dialog
        open={isAsking}
        onClose={() => setAsking(false)}
        title="Unsaved edits"
        actions={
          <>
            <Button autoFocus onClick={() => setAsking(false)}>
              Keep editing
            </Button>
            <Button
              kind="danger"
              onClick={() => {
                // Must be the same joined path that useOpenFile was given, since that is what
                // names the open file. The edits go before the view does.
                if (editedPath) discardEdits(`${cwd}/${editedPath}`);
                onClose();
              }}
            >
              Close without saving
            </Button>
            <Button
              kind="primary"
              busy={opened?.state.isSaving && 'Saving…'}
              onClick={async () => {
                // The dialog closes either way, but the view stays after a failed save, where the
                // pane shows the reason and the edits are still there.
                const isSaved = await save();
                setAsking(false);
                if (isSaved) onClose();
              }}
            >
              Save and close
            </Button>
          </>
        }
      >
        Unsaved edits in <b>{splitPath(editedPath ?? '').name}</b>.
      </Dialog>
    </div>
  );
}
