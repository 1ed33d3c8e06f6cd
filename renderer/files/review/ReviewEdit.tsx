import { useEffect, useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Failure } from '../../app/controls/Failure';
import { Loading } from '../../app/controls/Loading';
import { matchesShortcut } from '../../app/shortcuts';
import { DiskConflictNotice } from '../editor/DiskConflictNotice';
import { DiffEditorHost } from '../editor/EditorHost';
import type { useOpenFile } from '../editor/useOpenFile';
import { splitPath } from './changedFile';

interface ReviewEditProps {
  cwd: string;
  path: string;
  /** The working copy, which outlives this view until it is saved. */
  opened: ReturnType<typeof useOpenFile>;
  isNarrow: boolean;
  onSave: () => void;
}

/** The working copy beside its last committed version, to be edited. */
export function ReviewEdit({ cwd, path, opened, isNarrow, onSave }: ReviewEditProps) {
  const { name } = splitPath(path);
  const [committed, setCommitted] = useState<{ readonly path: string; readonly text: string }>();
  useEffect(() => {
    const visit = new AbortController();
    void ask(bridge.git?.fileAtRef(cwd, 'HEAD', path), '').then((answer) => {
      // A new file has no version there.
      const text = answer.success ? answer.content : '';
      if (!visit.signal.aborted) setCommitted({ path, text });
    });
    return () => visit.abort();
  }, [cwd, path]);

  if (opened?.state.readError) return <Failure>{opened.state.readError}</Failure>;
  const text = opened?.state.text;
  if (!text || committed?.path !== path) return <Loading>Opening {name}…</Loading>;
  const { file, state } = opened;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the key saves from anywhere in the editor
    <div
      className="review-edit"
      onKeyDown={(event) => {
        if (!matchesShortcut(event, 'Mod+S')) return;
        event.preventDefault();
        onSave();
      }}
    >
      <DiskConflictNotice {...{ file, state }} />
      <DiffEditorHost
        path={`${cwd}/${path}`}
        original={committed.text}
        // Only how it begins: the text is the one of the open file.
        modified=""
        label={name}
        inline={isNarrow}
        editable
      />
    </div>
  );
}
