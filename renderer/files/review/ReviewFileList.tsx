/*
 * Shows the changed files under folder headings, with a filter field above them and buttons that
 * stage, unstage or discard the listed files in one go. The caller owns the files, the filter and
 * the selection and hears of clicks and typing through callbacks; the one state kept here is
 * whether the discard question is open. The filtered files feed both the rows and the bulk
 * buttons, so a file that the filter hides is left out of a bulk action too.
 */
import { useMemo, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Confirm } from '../../app/controls/Confirm';
import { Dot } from '../../app/controls/Dot';
import { Empty } from '../../app/controls/Empty';
import { FileIcon } from '../../app/controls/FileIcon';
import { Group } from '../../app/controls/Group';
import { Letter } from '../../app/controls/Letter';
import { List } from '../../app/controls/List';
import { Loading } from '../../app/controls/Loading';
import { Row } from '../../app/controls/Row';
import { SearchField } from '../../app/controls/SearchField';
import {
  BADGE_TONES,
  type ChangedFile,
  formatLineCount,
  hasWorkingChange,
  isStaged,
  splitPath,
  statusBadge,
} from './changedFile';
import type { LineCounts } from './readChanges';
import { discardAllQuestion, isConflicted } from './reviewRows';

/**
 * A file with staged and unstaged changes is in both lists, so their lengths can add up to more
 * than the number of files. Three files, one in conflict and two with both kinds of change, give a
 * stage of two, an unstage of two and one conflict.
 */
export interface BulkTargets {
  readonly stage: readonly ChangedFile[];
  readonly unstage: readonly ChangedFile[];
  readonly conflicts: number;
}
/** What "all" means: the listed files, without those in conflict. */
export function bulkTargets(files: readonly ChangedFile[]): BulkTargets {
  // Conflicts are taken out before the other two checks, so neither list can hold one, whatever
  // its status letters say.
  const settled = files.filter((file) => !isConflicted(file));
  return {
    stage: settled.filter(hasWorkingChange),
    unstage: settled.filter(isStaged),
    conflicts: files.length - settled.length,
  };
}

interface ReviewFileListProps {
  /**
   * Undefined until the first read is done, which shows as loading; an empty array means a working
   * tree without changes.
   */
  files: readonly ChangedFile[] | undefined;
  /** Those that match the filter. */
  visible: readonly ChangedFile[];
  error: string | undefined;
  stats: LineCounts;
  selected: string | undefined;
  filter: string;
  isBusy: boolean;
  onFilter: (filter: string) => void;
  onSelect: (path: string) => void;
  /**
   * The action names double as the names of the git calls that the caller makes. The promise tells
   * whether the action worked, and the discard question closes on true alone.
   */
  onAll: (action: 'add' | 'unstage' | 'discardFiles', paths: readonly string[]) => Promise<boolean>;
}

/**
 * The two kinds are told apart by whether they have a folder field, so a file item must not get
 * one.
 */
type Item =
  | { readonly key: string; readonly folder: string }
  | { readonly key: string; readonly file: ChangedFile };

/**
 * Folders come in the order in which their first file turns up: a/x, b/y, a/z become heading a, x,
 * z, heading b, y. The files need not be sorted for this.
 */
function itemsOf(files: readonly ChangedFile[]): readonly Item[] {
  const folders = new Map<string, Item[]>();
  for (const file of files) {
    const { dir } = splitPath(file.path);
    // The § keeps the key of a heading apart from that of a file with the same path as the folder.
    // File keys are the bare paths, because the list finds the selected row by comparing keys with
    // a path.
    const items = folders.get(dir) ?? [{ key: `§${dir}`, folder: dir }];
    items.push({ key: file.path, file });
    folders.set(dir, items);
  }
  return [...folders.values()].flat();
}

/** The changed files on the left of the review. */
export function ReviewFileList(props: ReviewFileListProps) {
  const { files, visible, error, filter, isBusy, onAll } = props;
  const [isAsking, setAsking] = useState(false);
  const { stage, unstage, conflicts } = useMemo(() => bulkTargets(visible), [visible]);
  const items = useMemo(() => itemsOf(visible), [visible]);
  // Blanks alone do not count as a filter, so the tips and the discard question then speak of all
  // files.
  const isFiltered = filter.trim() !== '';
  const paths = (some: readonly ChangedFile[]) => some.map(({ path }) => path);
  const tip = (verb: string, count: number, all: string) =>
    isFiltered ? `${verb} the ${count} filtered files` : all;

  function content() {
    // The order matters: an error wins even over files read earlier, and an empty working tree is
    // reported as such before the filter can be blamed for it.
    if (error) return <Empty>{error}</Empty>;
    if (!files) return <Loading>Loading changes…</Loading>;
    if (files.length === 0) return <Empty>No changes in the working tree.</Empty>;
    if (visible.length === 0) return <Empty>No file matches “{filter.trim()}”.</Empty>;
    return (
      <List
        label="Changed files"
        items={items}
        keyOf={({ key }) => key}
        isHeading={(item) => 'folder' in item}
        selected={props.selected}
        row={(item) =>
          'folder' in item ? (
            <Group title={<span className="cut">{item.folder || '/'}</span>} />
          ) : (
            <FileRow {...props} file={item.file} />
          )
        }
      />
    );
  }

  return (
    <>
      <SearchField
        label="Filter changed files"
        placeholder="Filter files…"
        value={filter}
        onChange={(next) => {
          // The question names the number of files that would be lost, and that number follows the
          // filter, so a new filter takes the question back.
          setAsking(false);
          props.onFilter(next);
        }}
      />
      {stage.length + unstage.length > 0 && (
        <div className="review-all">
          <Button
            small
            title={tip('Stage', stage.length, 'Stage every changed file')}
            disabled={isBusy || stage.length === 0}
            onClick={() => onAll('add', paths(stage))}
          >
            Stage all {stage.length}
          </Button>
          <Button
            small
            title={tip('Unstage', unstage.length, 'Unstage everything')}
            disabled={isBusy || unstage.length === 0}
            onClick={() => onAll('unstage', paths(unstage))}
          >
            Unstage all {unstage.length}
          </Button>
          <Button
            small
            kind="danger"
            title="Throw away every unstaged change in the list"
            disabled={isBusy || stage.length === 0}
            onClick={() => setAsking(true)}
          >
            Discard all
          </Button>
        </div>
      )}
      {conflicts > 0 && (
        <p className="review-conflicts label">
          {conflicts === 1
            ? '1 conflicted file is left out — resolve it in the merge editor.'
            : `${conflicts} conflicted files are left out — resolve them in the merge editor.`}
        </p>
      )}
      {content()}
      <Confirm
        open={isAsking}
        danger
        title={discardAllQuestion(stage, isFiltered).question}
        action={`Discard ${stage.length}`}
        busy={isBusy && 'Discarding…'}
        onConfirm={async () => {
          // A discard that fails leaves the question open, so it can be confirmed again or
          // cancelled.
          if (await onAll('discardFiles', paths(stage))) setAsking(false);
        }}
        onCancel={() => setAsking(false)}
      >
        {discardAllQuestion(stage, isFiltered).loss}
      </Confirm>
    </>
  );
}

function FileRow({ file, stats, selected, onSelect }: ReviewFileListProps & { file: ChangedFile }) {
  const { name } = splitPath(file.path);
  const badge = statusBadge(file);
  // A path without an entry has no counts, and neither has one with zero lines added and removed;
  // the row then shows just its letter.
  const counts = stats[file.path];
  return (
    <Row
      lead={<FileIcon name={name} />}
      title={
        <>
          {name} {isStaged(file) && <Dot tone="success" label="staged" />}
        </>
      }
      tip={file.path}
      current={file.path === selected}
      onClick={() => onSelect(file.path)}
      end={
        <>
          {counts && counts.added + counts.removed > 0 && (
            <span className="counts">
              {counts.added > 0 && <ins>+{formatLineCount(counts.added)}</ins>}
              {counts.removed > 0 && <del>−{formatLineCount(counts.removed)}</del>}
            </span>
          )}
          <Letter label={badge.label} tone={BADGE_TONES[badge.tone]}>
            {badge.letter}
          </Letter>
        </>
      }
    />
  );
}
