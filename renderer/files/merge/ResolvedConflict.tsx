/*
 * Shown once a file is staged, and leads to whatever is next. If other files conflict it lists
 * them, and a click opens one; if none do, it offers to continue the operation. Continue and Abort
 * go through `conflict`, whose `busy` disables the competing buttons and whose error appears under
 * the title. With the state 'none' there is no operation to end, so neither is offered.
 */
import { useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Icon } from '../../app/controls/Icon';
import { Row } from '../../app/controls/Row';
import type { MergeEditorProps } from '../props';
import { splitPath } from '../review/changedFile';
import { InlineQuestion } from '../review/InlineQuestion';
import { ConflictError } from './MergeParts';
import { operationWord } from './mergeSides';
import type { RepositoryMerge } from './mergeState';
import type { Conflict } from './useConflict';

/**
 * With nine other files, six get a row and the line below says 'and 3 more in Review'.
 */
const MOST_LISTED = 6;

/**
 * Has no entry for 'none', so each lookup must first rule that state out.
 */
const WHAT_COMES = {
  merging: 'Continuing commits the merge with git’s prepared message.',
  rebasing: 'Continuing replays the next commit.',
  'cherry-picking': 'Continuing finishes the cherry-pick.',
};

interface ResolvedConflictProps extends MergeEditorProps {
  merge: RepositoryMerge;
  conflict: Conflict;
  openFile: () => void;
}

/** The file is settled: on to the next one, or to the end of the merge. */
export function ResolvedConflict(props: ResolvedConflictProps) {
  const { path, merge, conflict, onOpenConflict, openFile, onClose } = props;
  const { name } = splitPath(path);
  const { state } = merge;
  const word = operationWord(state);
  // Replaces the lower row of buttons with the question; the Continue button above it stays and is
  // governed by `conflict.busy`.
  const [isAsking, setAsking] = useState(false);
  // This file is left out even if the list still names it, as a list read before the staging
  // would. Otherwise the screen would send the user back to the file just resolved.
  const others = merge.conflictedFiles.filter((file) => file.path !== path);
  // Covers every kind of work. The Continue button makes an exception for its own, so that it
  // shows progress instead of being disabled.
  const isBusy = conflict.busy !== undefined;

  return (
    <>
      <h3 className="title tone merge-done" data-tone="success">
        <Icon name="check" />
        <span>{name} is resolved and staged.</span>
      </h3>
      <ConflictError conflict={conflict} />
      {others.length > 0 && (
        <>
          <p>
            {others.length === 1
              ? '1 more file still conflicts.'
              : `${others.length} more files still conflict.`}
          </p>
          <div>
            {others.slice(0, MOST_LISTED).map((other) => (
              <Row
                key={other.path}
                lead={<Icon name="right" />}
                title={splitPath(other.path).name}
                note={splitPath(other.path).dir}
                tip={other.path}
                onClick={() => onOpenConflict(other.path)}
              />
            ))}
          </div>
          {others.length > MOST_LISTED && (
            <p className="label">and {others.length - MOST_LISTED} more in Review</p>
          )}
        </>
      )}
      {others.length === 0 && (
        <>
          <p>Every conflict is resolved. {state !== 'none' && WHAT_COMES[state]}</p>
          {state !== 'none' && (
            <div className="actions">
              <Button
                kind="primary"
                busy={conflict.busy === 'continue' && 'Continuing…'}
                disabled={isBusy && conflict.busy !== 'continue'}
                onClick={() => conflict.continueMerge()}
              >
                Continue {word}
              </Button>
            </div>
          )}
        </>
      )}
      {isAsking ? (
        <InlineQuestion
          label="Abort the operation"
          action="Abort"
          busy={conflict.busy === 'abort' && 'Aborting…'}
          onConfirm={async () => {
            // The question stays open until the call has ended, so its button can show
            // 'Aborting…'. It then closes without looking at the outcome; an error would show in
            // the notice above.
            await conflict.abortMerge();
            setAsking(false);
          }}
          onCancel={() => setAsking(false)}
        >
          Abort and put the tree back?
        </InlineQuestion>
      ) : (
        <div className="actions">
          <Button kind="quiet" onClick={openFile}>
            Open file
          </Button>
          <Button kind="quiet" onClick={onClose}>
            Close
          </Button>
          <span className="merge-gap" />
          {state !== 'none' && (
            <Button kind="quiet" disabled={isBusy} onClick={() => setAsking(true)}>
              Abort {word}…
            </Button>
          )}
        </div>
      )}
    </>
  );
}
