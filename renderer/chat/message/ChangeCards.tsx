/*
 * Draws the cards for files that a turn has changed and for a change that the user has kept. Both
 * take their headline and totals from the file list and share FileRows, to which they hand the two
 * folders untouched. A row compares these folders to decide whether a click opens the review or
 * the editor. The kept change can also show its patch, cut to a fixed number of rows for each
 * file, and offers the undo through a callback.
 */
import type { ChangedFile } from '@brenvik/shared-types';
import { useMemo, useState } from 'react';
import { useCompactLayout } from '../../app/compactLayout';
import { Button } from '../../app/controls/Button';
import { Counts } from '../../app/controls/Counts';
import { FileIcon } from '../../app/controls/FileIcon';
import { Icon } from '../../app/controls/Icon';
import { Row } from '../../app/controls/Row';
import { basename, counted } from '../../app/format';
import { openFileInEditor, openReviewFile } from '../../app/windowEvents';
import type { AppliedChange } from '../chatMessage';
import { changeHeadline, changeTotals, patchLinesByFile } from './changes';
import { EditRows } from './EditRows';
import { FilePath } from './FilePath';

interface Folders {
  /** The folder in which the turn has worked. */
  root: string;
  /**
   * When root equals this path, the turn has worked in the project itself and the rows lead to the
   * review.
   */
  projectPath: string;
}

interface ChangedFilesCardProps extends Folders {
  files: readonly ChangedFile[];
}

/** On a small screen the files stay folded until they are asked for. */
export function ChangedFilesCard({ files, ...folders }: ChangedFilesCardProps) {
  const isCompact = useCompactLayout();
  // The layout gives only the first value; after that, the state changes by the button in the
  // heading.
  const [isOpen, setOpen] = useState(!isCompact);
  const title = changeHeadline(files);
  return (
    <section className="card change-card" aria-label="Files this turn changed">
      <header>
        <Icon name="list" />
        <h3>
          {isCompact ? (
            <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
              {title}
            </button>
          ) : (
            title
          )}
        </h3>
        <Counts {...changeTotals(files)} />
      </header>
      {isOpen && <FileRows files={files} {...folders} />}
    </section>
  );
}

interface AppliedChangeCardProps extends Folders {
  change: AppliedChange;
  /**
   * When undefined, the card has no Undo button.
   */
  onUndo: (() => void) | undefined;
}

/** A change that the user has kept. It can be undone while the earlier files are known. */
export function AppliedChangeCard({ change, onUndo, ...folders }: AppliedChangeCardProps) {
  // Undo needs three things at once: a callback, no revertedAt, and preImages. An empty preImages
  // object is enough, since only its presence is tested.
  const { files, patch, preImages, revertedAt } = change;
  const [isOpen, setOpen] = useState(false);
  const isUndone = revertedAt !== undefined;
  return (
    <section className="card change-card" aria-label="Applied changes">
      <header>
        <Icon name="check" />
        <h3>{changeHeadline(files)}</h3>
        <Counts {...changeTotals(files)} />
        <div className="change-card-tools">
          {isUndone && <span className="label">Undone</span>}
          {onUndo && !isUndone && preImages && (
            <Button small kind="quiet" icon="undo" onClick={onUndo}>
              Undo
            </Button>
          )}
          <Button small kind="quiet" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            {isOpen ? 'Hide diff' : 'View diff'}
          </Button>
        </div>
      </header>
      <FileRows files={files} {...folders} />
      {isOpen && <AppliedPatch patch={patch} />}
    </section>
  );
}

/**
 * The path serves as key, so a path should occur once in the list.
 */
const FileRows = ({ files, ...folders }: ChangedFilesCardProps) => (
  <div className="card-body">
    {files.map((file) => (
      <ChangedFileRow key={file.path} file={file} {...folders} />
    ))}
  </div>
);

/** The review shows the project's own folder. A copy in which a chat works is only seen file by file. */
function ChangedFileRow({ file, root, projectPath }: Folders & { file: ChangedFile }) {
  const { path, added, removed } = file;
  // The folders are compared as plain strings, so both have to be written in the same way to count
  // as one.
  const isProject = root === projectPath;
  return (
    <Row
      lead={<FileIcon name={basename(path)} />}
      title={<FilePath path={path} />}
      end={<Counts {...{ added, removed }} />}
      tip={`${isProject ? 'Review' : 'Open'} ${path}`}
      onClick={() =>
        isProject ? openReviewFile(path) : openFileInEditor(joinRootPath(root, path))
      }
    />
  );
}

/**
 * Changed files usually come with paths relative to root. "/garden/" and "src/a.ts" give
 * "/garden/src/a.ts"; the slashes at the end of root go first, so that none is doubled. An
 * absolute path is kept as it is.
 */
const joinRootPath = (root: string, path: string) =>
  path.startsWith('/') ? path : `${root.replace(/\/+$/, '')}/${path}`;

/**
 * Counts for each file of the patch, not for the patch as a whole.
 */
const SHOWN_LINES = 24;

/**
 * Mounted only while the diff is open, so a folded card doesn't parse its patch.
 */
function AppliedPatch({ patch }: { patch: string }) {
  const parts = useMemo(() => patchLinesByFile(patch), [patch]);
  return (
    <section className="change-card-patch" aria-label="Applied patch">
      {parts.map(({ path, rows }) => {
        // With 30 rows, 24 are shown and the line below says that 6 more follow. At 24 or fewer
        // this is zero or negative, and that line is left out.
        const left = rows.length - SHOWN_LINES;
        return (
          <div key={path ?? ''}>
            {path && parts.length > 1 && (
              <h4 className="label cut" title={path}>
                {path}
              </h4>
            )}
            <EditRows rows={rows.slice(0, SHOWN_LINES)} />
            {left > 0 && <p className="label">+{counted(left, 'more changed line')}</p>}
          </div>
        );
      })}
    </section>
  );
}
