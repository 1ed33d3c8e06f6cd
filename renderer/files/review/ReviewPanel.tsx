/*
 * Shows the project's changes in the side panel as one flat list of rows: conflicts, the staged
 * and unstaged sides, folders, files and the diffs opened beneath them. A store made per panel
 * reads git and remembers what is open or collapsed; arrangeFiles filters and sorts the files into
 * sides, reviewRows turns them into rows, and ReviewListRow draws each kind. Clicks go back to the
 * store's actions, whose results bring new rows. Reading happens while the panel is active: at
 * once, on a timer and when the watcher reports a change.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { Counts } from '../../app/controls/Counts';
import { Empty } from '../../app/controls/Empty';
import { FileIcon } from '../../app/controls/FileIcon';
import { Group } from '../../app/controls/Group';
import { IconButton } from '../../app/controls/IconButton';
import { Letter } from '../../app/controls/Letter';
import { List } from '../../app/controls/List';
import { Loading } from '../../app/controls/Loading';
import { Row } from '../../app/controls/Row';
import { SearchField } from '../../app/controls/SearchField';
import type { PanelPageProps } from '../../app/features/feature';
import { useStore } from '../../app/store';
import { useFilesWatcher } from '../../app/useFilesWatcher';
import { useStoredFlag } from '../../app/useStoredFlag';
import { useVisibleInterval } from '../../app/useVisibleInterval';
import { MergeBanner } from '../merge/MergeBanner';
import { conflictKindOf, conflictKindShort } from '../merge/mergeSides';
import { useMergeState } from '../merge/mergeState';
import { ChangeTotals } from './ChangeTotals';
import { BADGE_TONES, type ChangedFile, splitPath } from './changedFile';
import { createReview, type Review, type ReviewActions } from './createReview';
import { InlineDiff } from './InlineDiff';
import { InlineQuestion } from './InlineQuestion';
import {
  arrangeFiles,
  discardAllQuestion,
  isConflicted,
  isUntracked,
  type ReviewRow,
  type ReviewSide,
  reviewRows,
  sideBadge,
  sideKey,
} from './reviewRows';
import './ReviewPanel.css';

const POLL_MS = 15_000;
/**
 * With fewer files than this the filter button is not offered.
 */
const FILTER_MIN_FILES = 4;
/** The rows that were opened are on the page by then. */
const REVEAL_MS = 80;

/** The changed files of the project: what is staged, what is not, and what changed in each. */
export function ReviewPanel(props: PanelPageProps) {
  const { cwd, active, focus, focusRequest, onOpenFile, onOpenMerge, onExpand } = props;
  // Made once per mount, so the store keeps the cwd of the first render.
  const [actions] = useState(() => createReview(cwd));
  const review = useStore(actions.store);
  const { files, error, stats } = review;
  const [isGrouped, setGrouped] = useStoredFlag('brenvik-review-grouped', true);
  // Undefined means that the search field is closed, while an empty string means that it is open
  // with nothing typed. Both let all files through.
  const [filter, setFilter] = useState<string>();
  // Covers just the refresh button; the timed reads do not make it spin.
  const [isReading, setReading] = useState(false);
  const [revealed, setRevealed] = useState<string>();

  useEffect(() => {
    if (active) void actions.read();
  }, [active, actions]);
  useVisibleInterval(() => void actions.read(), POLL_MS, active);
  useFilesWatcher(active ? cwd : undefined, () => void actions.read());

  // An effect event sees the current actions without being a dependency, so the effect below runs
  // for a new focus and not for other renders. The store opens the file first and returns its key;
  // the row is selected after the delay, under the id that reviewRows gives it, so the two ways of
  // writing that id must agree.
  const reveal = useEffectEvent((path: string) => {
    const key = actions.reveal(path);
    return setTimeout(() => setRevealed(`§file:${key}`), REVEAL_MS);
  });
  useEffect(() => {
    if (!focus) return;
    const timer = reveal(focus.path);
    // A newer focus or an unmount cancels the pending selection, so an older file cannot be
    // selected late.
    return () => clearTimeout(timer);
  }, [focus]);

  const view = useRef<HTMLDivElement>(null);
  // Remembers the request by identity, so that each one moves the focus once even though the
  // effect runs again when files arrive or the page changes.
  const answered = useRef<object>(undefined);
  const isRead = files !== undefined;
  useEffect(() => {
    // An active panel waits for its files, since there is no row to focus before that; isRead is a
    // dependency so that the effect comes back then.
    if (!focusRequest || answered.current === focusRequest || (active && !isRead)) return;
    // Noted before the check for active, so a request that came while another page was in front
    // does not steal the focus when this one is opened later.
    answered.current = focusRequest;
    if (!active) return; // another page was meant
    // A list that has just come measures itself before it shows its rows.
    requestAnimationFrame(() => {
      // The row that the Tab key would reach is the one to focus. With no such row, as in an empty
      // list, the panel itself takes the focus, which its tabIndex of -1 allows.
      const row = view.current?.querySelector<HTMLElement>('.list [tabindex="0"]');
      (row ?? view.current)?.focus();
    });
  }, [focusRequest, isRead, active]);

  const merge = useMergeState(cwd, active);
  // The plain status letters do not tell whether a file is binary, so this comes from the merge
  // state.
  const binaryConflicts = merge.conflictedFiles
    .filter(({ isBinary }) => isBinary)
    .map(({ path }) => path);

  const arranged = useMemo(() => arrangeFiles(files ?? [], filter ?? ''), [files, filter]);
  const { open, collapsed, actionError } = review;
  // The store's open and collapsed keys become sets for quick lookup. They are built inside the
  // memo, as new sets on each render would defeat it. Only the presence of a fault matters for the
  // rows; its text is read when the row is drawn.
  const rows = useMemo(
    () =>
      reviewRows(arranged, {
        isGrouped,
        open: new Set(open),
        collapsed: new Set(collapsed),
        hasFault: actionError !== undefined,
      }),
    [arranged, isGrouped, open, collapsed, actionError],
  );
  // A count used as a yes or no; zero means that the filter let nothing through.
  const hasMatches = arranged.conflicted.length + arranged.staged.length + arranged.changes.length;

  function content() {
    // An error comes first, even over files from an earlier read. The check for no files at all
    // stands before the one for no matches, so an empty working tree is not blamed on the filter.
    if (error) return <Empty>{error}</Empty>;
    if (!files) return <Loading>Loading changes…</Loading>;
    if (files.length === 0) return <Empty>No changes in the working tree.</Empty>;
    if (!hasMatches) return <Empty>No file matches “{filter?.trim()}”.</Empty>;
    // Conflict titles, faults and diffs are marked as headings because they are not entries to
    // select; sides, folders and files are. The selected key is the id of the row revealed last.
    return (
      <List
        label="Changed files"
        items={rows}
        keyOf={({ id }) => id}
        selected={revealed}
        isHeading={({ kind }) => kind === 'conflicts' || kind === 'fault' || kind === 'diff'}
        row={(row) => (
          <ReviewListRow
            {...{ row, review, actions, isGrouped, onOpenMerge }}
            isFiltered={Boolean(filter?.trim())}
            binaryConflicts={binaryConflicts}
            onOpenFile={(path) => onOpenFile(`${cwd}/${path}`)}
          />
        )}
      />
    );
  }

  // Taken from all files and not from the filtered ones, so the merge banner keeps counting a
  // conflict that the filter hides.
  const conflicted = files?.filter(isConflicted) ?? [];
  return (
    <div ref={view} className="review-panel" tabIndex={-1}>
      <div className="review-panel-bar">
        {filter === undefined ? (
          <>
            <b className="title">Changes</b>
            <ChangeTotals files={files?.length} stats={stats} />
            <span className="review-panel-gap" />
            {files && files.length >= FILTER_MIN_FILES && (
              <IconButton icon="filter" label="Filter files" small onClick={() => setFilter('')} />
            )}
          </>
        ) : (
          <>
            <SearchField
              autoFocus
              label="Filter changed files"
              placeholder="Filter files…"
              value={filter}
              onChange={setFilter}
              onKeyDown={(event) => event.key === 'Escape' && setFilter(undefined)}
            />
            <IconButton
              icon="close"
              label="Clear filter"
              small
              onClick={() => setFilter(undefined)}
            />
          </>
        )}
        <IconButton
          icon="tree"
          label={isGrouped ? 'Show as a flat list' : 'Group by folder'}
          small
          pressed={isGrouped}
          onClick={() => setGrouped(!isGrouped)}
        />
        {onExpand && (
          <IconButton icon="expand" label="Review full screen" small onClick={onExpand} />
        )}
        <IconButton
          icon="refresh"
          label="Refresh changes"
          tip="Re-read the working tree"
          small
          busy={isReading}
          onClick={async () => {
            // The flag spans the whole refresh, so the button shows as busy until the read is
            // done.
            setReading(true);
            await actions.refresh();
            setReading(false);
          }}
        />
      </div>
      {merge.isReady && (merge.state !== 'none' || conflicted.length > 0) && (
        <MergeBanner
          {...{ cwd, merge }}
          conflicts={conflicted.length}
          onResolveNext={() => conflicted[0] && onOpenMerge(conflicted[0].path)}
        />
      )}
      {content()}
    </div>
  );
}

/**
 * One set of props for all kinds of row; ReviewListRow passes it on together with the row narrowed
 * to its kind.
 */
interface RowProps {
  row: ReviewRow;
  review: Review;
  actions: ReviewActions;
  isGrouped: boolean;
  isFiltered: boolean;
  /**
   * Paths within the project, compared as they are with the path of a conflicted file.
   */
  binaryConflicts: readonly string[];
  onOpenFile: (path: string) => void;
  onOpenMerge: (path: string) => void;
}

function ReviewListRow(props: RowProps) {
  const { row, review, actions } = props;
  // Each case narrows row to the fields of its kind. A new kind in reviewRows needs a case here
  // and, if it cannot be selected, a place in isHeading.
  switch (row.kind) {
    case 'conflicts':
      return <Group title={`Conflicts ${row.count}`} />;
    case 'conflict':
      return (
        <ConflictRow
          file={row.file}
          isBinary={props.binaryConflicts.includes(row.file.path)}
          onOpenMerge={props.onOpenMerge}
        />
      );
    case 'fault':
      return (
        <p className="review-panel-fault tone" role="alert" data-tone="danger">
          {review.actionError}
        </p>
      );
    case 'side':
      return <SideHead {...props} row={row} />;
    case 'folder':
      // The root has an empty folder name, which is shown as a slash. Folders and sides are kept
      // in the 'collapsed' list, so one that the store has not heard of counts as open.
      return (
        <Group
          title={
            <span className="cut" title={row.folder || 'Repository root'}>
              {row.folder || '/'} {row.count}
            </span>
          }
          expanded={row.isOpen}
          onToggle={() => actions.toggle('collapsed', row.key)}
        />
      );
    case 'file':
      return <FileRow {...props} row={row} />;
    case 'diff':
      // Uses the same key as the file row above it, which leads to the diff of that side. A
      // missing diff is passed on as undefined.
      return (
        <InlineDiff
          diff={review.diffs.get(row.key)}
          isWhole={review.whole.has(row.key)}
          onShowAll={() => actions.showWhole(row.key)}
        />
      );
  }
}

interface ConflictRowProps extends Pick<RowProps, 'onOpenMerge'> {
  file: ChangedFile;
  isBinary: boolean;
}

function ConflictRow({ file, isBinary, onOpenMerge }: ConflictRowProps) {
  // Undefined if the pair of letters is no known kind of conflict; the row then just says
  // 'conflicted'. Being binary goes before the kind, as it matters more for how the file can be
  // resolved.
  const kind = conflictKindOf(file.index, file.working);
  const { name, dir } = splitPath(file.path);
  return (
    <Row
      lead={<FileIcon name={name} />}
      title={name}
      note={dir}
      tip={`Resolve ${file.path}`}
      end={
        <>
          {isBinary ? 'binary' : kind ? conflictKindShort(kind) : 'conflicted'}
          <Letter label="conflicted" tone="warn">
            !
          </Letter>
        </>
      }
      onClick={() => onOpenMerge(file.path)}
    />
  );
}

const SIDES: Readonly<Record<ReviewSide, string>> = { staged: 'Staged', changes: 'Changes' };

/**
 * The heading of one side, with the actions for all files in it. They act on the files that the
 * row carries, so the heading's number, the question and the git call agree. While the question is
 * open it takes the place of the heading, and cancelling brings the heading back.
 */
function SideHead(props: RowProps & { row: Extract<ReviewRow, { kind: 'side' }> }) {
  const { row, review, actions, isFiltered } = props;
  const { side, files } = row;
  const { isBusy } = review;
  const [isAsking, setAsking] = useState(false);
  const paths = files.map(({ path }) => path);
  // With two files left by the filter, tip('Stage', 'Stage all changes') gives 'Stage the 2
  // filtered files'; without a filter it gives the second text.
  const tip = (verb: string, all: string) =>
    isFiltered ? `${verb} the ${files.length} filtered files` : all;

  const { question, loss } = discardAllQuestion(files, isFiltered);
  if (isAsking)
    return (
      <InlineQuestion
        label="Discard every change"
        action={`Discard ${files.length}`}
        busy={isBusy && 'Discarding…'}
        onConfirm={async () => {
          // The question goes away on success alone. Paths are those of the latest render, so a
          // refresh in the meantime changes the number on the button along with them.
          if (await actions.change('discardFiles', paths)) setAsking(false);
        }}
        onCancel={() => setAsking(false)}
      >
        {question} {loss}
      </InlineQuestion>
    );
  return (
    <Group
      title={`${SIDES[side]} ${files.length}`}
      expanded={row.isOpen}
      onToggle={() => actions.toggle('collapsed', sideKey(side))}
      end={
        side === 'staged' ? (
          <IconButton
            icon="minus"
            label="Unstage all"
            tip={tip('Unstage', 'Unstage all')}
            small
            disabled={isBusy}
            onClick={() => actions.change('unstage', paths)}
          />
        ) : (
          <>
            <IconButton
              icon="undo"
              label="Discard all changes"
              tip={tip('Discard', 'Discard all changes')}
              small
              disabled={isBusy}
              onClick={() => setAsking(true)}
            />
            <IconButton
              icon="plus"
              label="Stage all changes"
              tip={tip('Stage', 'Stage all changes')}
              small
              disabled={isBusy}
              onClick={() => actions.change('add', paths)}
            />
          </>
        )
      }
    />
  );
}

/**
 * A file with changes on both sides has two of these rows, each with its own key, diff and letter.
 * Discarding is offered on the unstaged side alone, as it concerns the working tree.
 */
function FileRow(props: RowProps & { row: Extract<ReviewRow, { kind: 'file' }> }) {
  const { row, review, actions, isGrouped, onOpenFile } = props;
  const { file, side, key } = row;
  const { name, dir } = splitPath(file.path);
  const [isAsking, setAsking] = useState(false);
  // Separate from the store's isBusy, so another action under way does not make this question say
  // that it is discarding.
  const [isDiscarding, setDiscarding] = useState(false);
  const [problem, setProblem] = useState<string>();
  const badge = sideBadge(file, side);

  if (isAsking) {
    const isNew = isUntracked(file);
    // For an untracked file, discarding means deleting, so the question, the label and the button
    // say so.
    const question = isNew
      ? `Delete ${name}? It is untracked — git has no copy.`
      : `Discard all changes to ${name}?`;
    return (
      <InlineQuestion
        label={isNew ? `Delete ${name}` : `Discard changes to ${name}`}
        action={isNew ? 'Delete' : 'Discard'}
        busy={isDiscarding && 'Discarding…'}
        onConfirm={async () => {
          // discard resolves to the reason for a refusal, or to undefined when it worked. A
          // refusal keeps the question open with the reason in place of the question text, and a
          // success closes it.
          setDiscarding(true);
          const refused = await actions.discard(file);
          setDiscarding(false);
          setProblem(refused);
          setAsking(refused !== undefined);
        }}
        onCancel={() => setAsking(false)}
      >
        {problem ?? question}
      </InlineQuestion>
    );
  }
  // The stage button is marked with aria-disabled, which does not stop clicks as disabled does.
  // Its handler therefore checks isBusy itself, and the button can keep the focus while git is at
  // work.
  const stage = side === 'staged' ? 'Unstage' : 'Stage';
  return (
    <Row
      lead={<FileIcon name={name} />}
      title={name}
      tip={file.path}
      note={!isGrouped && dir}
      expanded={row.isOpen}
      onClick={() => actions.toggle('open', key)}
      tools={
        <>
          <IconButton
            icon="external"
            label={`Open ${name} in an editor`}
            tip="Open in editor"
            small
            onClick={() => onOpenFile(file.path)}
          />
          {side === 'changes' && (
            <IconButton
              icon="undo"
              label={isUntracked(file) ? `Delete ${name}` : `Discard changes to ${name}`}
              tip={
                isUntracked(file)
                  ? 'Delete untracked file — git has no copy'
                  : 'Discard changes to this file'
              }
              small
              onClick={() => setAsking(true)}
            />
          )}
          <IconButton
            icon={side === 'staged' ? 'minus' : 'plus'}
            label={`${stage} ${name}`}
            tip={stage}
            small
            aria-disabled={review.isBusy}
            onClick={() =>
              !review.isBusy && actions.change(side === 'staged' ? 'unstage' : 'add', [file.path])
            }
          />
        </>
      }
      end={
        <>
          <FileCounts {...{ row, review }} />
          <Letter label={badge.label} tone={BADGE_TONES[badge.tone]}>
            {badge.letter}
          </Letter>
        </>
      }
    />
  );
}

/**
 * Shows the added and removed lines of one side of a file, or nothing when they are not known for
 * that side alone.
 */
function FileCounts({
  row,
  review,
}: {
  row: Extract<ReviewRow, { kind: 'file' }>;
  review: Review;
}) {
  const { file, key } = row;
  const diff = review.diffs.get(key);
  // A diff with a note has a message instead of lines, so its own counts are not used.
  const isLoaded = diff?.state === 'ready' && !diff.note;
  // The counts of git are those of both sides together.
  const isOnBothSides =
    file.index.trim() !== '' && file.working.trim() !== '' && file.index !== '?';
  // The loaded diff is exact for its side and goes first. Otherwise 'MM' shows nothing until its
  // diff is there, while 'M ' and ' M' have one side and can take git's counts. An untracked '??'
  // fills both letters but is a single change, so the '?' check lets it use them too.
  const counts = isLoaded ? diff : isOnBothSides ? undefined : review.stats[file.path];
  return counts && <Counts added={counts.added} removed={counts.removed} />;
}
