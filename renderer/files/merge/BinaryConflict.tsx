/*
 * Lets the user settle a conflict in a binary file by choosing one whole version. Each side loads
 * its own preview from git, while picking goes through the shared `conflict`, whose `busy` state
 * disables both buttons at once. A failed pick is not handled here; `ConflictError` is given the
 * same `conflict`.
 */
import { useEffect, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { ConflictError } from './MergeParts';
import { type MergeSides, sideLabel } from './mergeSides';
import type { Conflict } from './useConflict';

interface BinaryConflictProps {
  cwd: string;
  path: string;
  sides: MergeSides;
  conflict: Conflict;
  onClose: () => void;
}

/** There is no text to merge, so one of the two versions is taken. */
export function BinaryConflict({ cwd, path, sides, conflict, onClose }: BinaryConflictProps) {
  return (
    <>
      <h3 className="title">Binary file — pick a side.</h3>
      <p>There is no text to merge; one version replaces the other.</p>
      <ConflictError conflict={conflict} />
      <div className="merge-previews">
        {(['ours', 'theirs'] as const).map((side) => (
          <SidePreview
            key={side}
            {...{ cwd, path, side }}
            label={sideLabel(sides[side]).long}
            disabled={conflict.busy !== undefined}
            onPick={() => conflict.takeSide(side)}
          />
        ))}
      </div>
      <div className="actions">
        <Button kind="quiet" onClick={onClose}>
          Close
        </Button>
      </div>
    </>
  );
}

interface SidePreviewProps {
  cwd: string;
  path: string;
  side: 'ours' | 'theirs';
  label: string;
  disabled: boolean;
  onPick: () => void;
}
/**
 * Either `url` or `note` is set: an image is shown by its address, and everything else, loading
 * included, as a sentence.
 */
interface Preview {
  readonly url?: string;
  readonly note?: string;
  /** The file does not exist on this side. */
  readonly isMissing?: boolean;
}

const UNAVAILABLE = 'Preview unavailable.';

function SidePreview({ cwd, path, side, label, disabled, onPick }: SidePreviewProps) {
  const [preview, setPreview] = useState<Preview>({ note: 'Loading…' });
  useEffect(() => {
    // The request itself is not cancelled. The signal only makes a late answer count for nothing
    // once the component is gone or shows another path or side.
    const visit = new AbortController();
    // In git's index, a conflicted file has up to three entries: stage 1 is the common ancestor, 2
    // is ours and 3 is theirs.
    const stage = side === 'ours' ? 2 : 3;
    // Three outcomes follow: an image gives a preview, another type gives a note, and an error is
    // searched for git's wording of an absent path. Only that last match sets `isMissing`, as when
    // one side deleted the file; other errors show their own text.
    void ask(bridge.git?.getConflictBlobDataUrl(cwd, path, stage), UNAVAILABLE).then((answer) => {
      if (visit.signal.aborted) return;
      if (answer.success)
        setPreview(
          answer.mimeType?.startsWith('image/')
            ? { url: answer.dataUrl }
            : { note: 'No preview for this type.' },
        );
      else if (/not exist|fatal: path/i.test(answer.error))
        setPreview({ isMissing: true, note: 'Not present on this side.' });
      else setPreview({ note: answer.error || UNAVAILABLE });
    });
    return () => visit.abort();
  }, [cwd, path, side]);

  const take = side === 'ours' ? 'Keep this' : 'Take this';
  // Only a side known to be missing is barred for its own sake. While the preview loads, or after
  // it failed, the side can still be taken, because picking does not depend on the preview.
  return (
    <figure className="merge-preview">
      <figcaption className="merge-side" data-side={side} title={label}>
        {label}
      </figcaption>
      {preview.url ? (
        <img src={preview.url} alt={label} />
      ) : (
        <p className="faint">{preview.note}</p>
      )}
      <Button disabled={disabled || preview.isMissing} onClick={onPick}>
        {preview.isMissing ? 'Nothing to take' : take}
      </Button>
    </figure>
  );
}
