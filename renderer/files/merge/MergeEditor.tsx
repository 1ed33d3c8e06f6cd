/*
 * Picks one screen for a conflicted file and switches it as git's state or the user's work moves
 * on. `useMergeState` tells what the repository is doing and `useConflict` holds the content, the
 * pending work and the outcome for this file; `viewOf` reduces both to a single view. Text
 * conflicts go to `MergeText` as a screen of their own, while the other views share one frame with
 * a head and a body. When a new operation reaches the same file, the conflict is begun again
 * instead of showing the old outcome.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Loading } from '../../app/controls/Loading';
import { isFocusLost } from '../../app/isFocusLost';
import type { MergeEditorProps } from '../props';
import { BinaryConflict } from './BinaryConflict';
import { ConflictError, MergeContext, MergeHead } from './MergeParts';
import { MergeText } from './MergeText';
import {
  type ConflictKind,
  conflictKindOf,
  conflictKindSentence,
  isTextConflict,
  type MergeSides,
  mergeSides,
} from './mergeSides';
import { type RepositoryMerge, useMergeState } from './mergeState';
import { ResolvedConflict } from './ResolvedConflict';
import { type Conflict, useConflict } from './useConflict';
import './MergeEditor.css';

type View = 'loading' | 'error' | 'gone' | 'resolved' | 'binary' | 'delete' | 'text';

/**
 * The order of the tests decides. A file resolved here stays 'resolved' as long as the repository
 * is in the state it was resolved in, and also during 'continue', when that state may already have
 * changed. So `resolvedIn` 'merging' with `state` 'none' and nothing pending falls through to
 * 'gone'.
 */
function viewOf(
  { resolvedIn, busy, content, readError }: Conflict,
  { isReady, state }: RepositoryMerge,
  isListed: boolean,
  kind: ConflictKind | undefined,
): View {
  if (resolvedIn && (resolvedIn === state || busy === 'continue')) return 'resolved';
  // The merge ended elsewhere, or somebody else settled the file.
  if (isReady && !isListed) return 'gone';
  // Tested after 'gone', so a file that is no longer in conflict is not reported as a failed read.
  if (readError) return 'error';
  if (!content) return 'loading';
  if (content.isBinary) return 'binary';
  // Without a known kind, as before the merge state is ready, content that is not binary is
  // treated as text.
  return kind && !isTextConflict(kind) ? 'delete' : 'text';
}

/** Settles one file of a merge, a rebase or a picked commit. */
export function MergeEditor(props: MergeEditorProps) {
  const { cwd, path, active, onOpenFile, onClose } = props;
  const merge = useMergeState(cwd, active);
  const conflict = useConflict(cwd, path);
  const sides = mergeSides(merge);
  const listed = merge.conflictedFiles.find((file) => file.path === path);
  // One merge can follow another so quickly that the page never sees the file without a conflict.
  const source = listed && `${merge.state} ${merge.sourceCommit?.hash}`;
  // Undefined means not known yet, while 'none' means known to have no conflict. The test below
  // relies on that difference.
  const cause = merge.isReady ? (source ?? 'none') : undefined;
  const [lastCause, setLastCause] = useState(cause);
  // State is set during the render, so React renders again before it shows the old outcome. A
  // change from undefined to a source is just the first load and begins nothing; 'none' to a
  // source, or one commit's hash to the next in a rebase, begins again. A change to 'none' leaves
  // the outcome in place.
  if (cause !== lastCause) {
    setLastCause(cause);
    if (source && lastCause) conflict.beginAgain();
  }
  const kind = listed && conflictKindOf(listed.index, listed.working);
  const view = viewOf(conflict, merge, listed !== undefined, kind);
  // Files can conflict while the state is 'none', so the list counts as well.
  const isUnderway = merge.state !== 'none' || merge.conflictedFiles.length > 0;
  const openFile = () => onOpenFile(`${cwd}/${path}`);

  const tellDirty = useEffectEvent(props.onDirtyChange);
  // The text view reports unsaved edits itself. Leaving it removes that component, so the mark is
  // cleared from here.
  useEffect(() => {
    if (view !== 'text') tellDirty(false);
  }, [view]);

  const screen = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the button that led to the view is gone with the last one
  useEffect(() => {
    // Focus moves only if it was lost, so a view that changes by itself does not take it from
    // another control. In the text view the ref is empty and nothing happens.
    if (active && isFocusLost()) screen.current?.focus();
  }, [active, view]);

  if (view === 'text') return <MergeText {...{ ...props, conflict, sides }} openFile={openFile} />;
  return (
    <section ref={screen} className="merge-editor" aria-label={`Resolve ${path}`} tabIndex={-1}>
      <MergeHead path={path} />
      <div className="merge-editor-body">
        {view === 'loading' && <Loading>Reading the conflict…</Loading>}
        {view === 'error' && (
          <Settled title={conflict.readError}>
            <Button onClick={conflict.readAgain}>Try again</Button>
            <Button onClick={openFile}>Open file</Button>
          </Settled>
        )}
        {view === 'gone' && (
          <Settled
            title="Nothing left to resolve here."
            text="The merge or rebase was completed or aborted outside this tab, so git no longer has two sides for this file."
          >
            <Button onClick={openFile}>Open file</Button>
            <Button onClick={onClose}>Close</Button>
          </Settled>
        )}
        {(view === 'binary' || view === 'delete' || (view === 'resolved' && isUnderway)) && (
          <MergeContext sides={sides} />
        )}
        {view === 'resolved' && <ResolvedConflict {...props} {...{ merge, conflict, openFile }} />}
        {view === 'binary' && <BinaryConflict {...{ cwd, path, sides, conflict, onClose }} />}
        {view === 'delete' && kind && (
          <DeleteConflict {...{ kind, sides, conflict }} onOpenFile={openFile} />
        )}
      </div>
    </section>
  );
}

interface SettledProps {
  title: ReactNode;
  text?: ReactNode;
  children: ReactNode;
}
/**
 * Shared layout for the views that have nothing to decide, just a message and ways out.
 */
const Settled = ({ title, text, children }: SettledProps) => (
  <>
    <h3 className="title">{title}</h3>
    {text && <p>{text}</p>}
    <div className="actions">{children}</div>
  </>
);

interface DeleteConflictProps {
  kind: ConflictKind;
  sides: MergeSides;
  conflict: Conflict;
  onOpenFile: () => void;
}

/** One side has the file and the other does not: it stays or goes as a whole. */
function DeleteConflict({ kind, sides, conflict, onOpenFile }: DeleteConflictProps) {
  const isBusy = conflict.busy !== undefined;
  // 'DD' is the one kind with no version left to keep, so it gets a single confirmation. For the
  // rest `keepFile(true)` keeps the file and `keepFile(false)` deletes it.
  const isGone = kind === 'DD';
  return (
    <>
      <h3 className="title">{conflictKindSentence(kind, sides)}</h3>
      <p>
        {isGone
          ? 'Both sides removed it; confirming drops it from the index.'
          : 'Git has no markers to write for this, so the choice is the file itself: keep the changed version that is in the working tree now, or delete it.'}
      </p>
      <ConflictError conflict={conflict} />
      <div className="actions">
        {isGone ? (
          <Button kind="primary" disabled={isBusy} onClick={() => conflict.keepFile(false)}>
            Confirm deletion
          </Button>
        ) : (
          <>
            <Button kind="primary" disabled={isBusy} onClick={() => conflict.keepFile(true)}>
              Keep the file
            </Button>
            <Button kind="danger" disabled={isBusy} onClick={() => conflict.keepFile(false)}>
              Delete the file
            </Button>
            <Button kind="quiet" onClick={onOpenFile}>
              Read it first
            </Button>
          </>
        )}
      </div>
    </>
  );
}
