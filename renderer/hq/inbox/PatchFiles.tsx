/*
 * Lists the files of one change and unfolds the diff of at most one of them. A click on a row
 * stores its path, and that first click makes hunksByFile split the whole patch into a map keyed
 * by path. The open row then looks up its own part of that map.
 */
import type { TicketFile } from '@brenvik/shared-types';
import { memo, useMemo, useState } from 'react';
import { Counts } from '../../app/controls/Counts';
import { FileIcon } from '../../app/controls/FileIcon';
import { Caret } from '../../app/controls/Icon';
import { Row } from '../../app/controls/Row';
import { PatchDiffView } from '../controls/PatchDiffView';
import { hunksByFile } from '../store/diffs';
import './PatchFiles.css';

interface PatchFilesProps {
  files: readonly TicketFile[];
  /** The unified diff of all files. */
  patch: string;
}

/** The files of a change. One at a time shows its lines. */
export const PatchFiles = memo(({ files, patch }: PatchFilesProps) => {
  const [openPath, setOpenPath] = useState<string>();
  // A large diff is read only when the first file is opened.
  const isRead = openPath !== undefined;
  // Depends on isRead, not on openPath, so going from one open file to another reuses the map.
  // Closing the open file drops it, and the next opening reads the patch again.
  const hunks = useMemo(() => (isRead ? hunksByFile(patch) : undefined), [isRead, patch]);
  return (
    <ul className="patch-files" aria-label="Changed files">
      {files.map(({ path, added, removed }) => {
        // For "src/a/b.ts" the slash is at 5, which gives the title "b.ts" and the note "src/a". A
        // file at the root gives -1: the title is then the whole path, and Math.max keeps the note
        // empty where slice(0, -1) would show the path without its last letter.
        const slash = path.lastIndexOf('/');
        const isOpen = path === openPath;
        const diff = hunks?.get(path);
        return (
          <li key={path}>
            <Row
              lead={
                <>
                  <Caret />
                  <FileIcon name={path} />
                </>
              }
              title={path.slice(slash + 1)}
              note={path.slice(0, Math.max(slash, 0))}
              end={<Counts added={added} removed={removed} />}
              tip={path}
              expanded={isOpen}
              onClick={() => setOpenPath(isOpen ? undefined : path)}
            />
            {isOpen &&
              (diff === undefined ? (
                <p className="inline-diff-note">No diff kept for this file.</p>
              ) : (
                <PatchDiffView diff={diff} />
              ))}
          </li>
        );
      })}
    </ul>
  );
});
