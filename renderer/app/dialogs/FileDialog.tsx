/*
 * Shows one listing of a folder and turns what the user does into a choice: `go` asks for another
 * folder, `names` gives the result and null cancels. It reads no folder itself. The answer to `go`
 * comes back as a new `listing` for the same mounted component, so a typed name survives the move
 * while the picked files are dropped. Typing a path changes nothing until it is confirmed.
 */
import type { FileChoice, FileListing } from '@brenvik/shared-types';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { Button } from '../controls/Button';
import { Dialog } from '../controls/Dialog';
import { FileIcon } from '../controls/FileIcon';
import { IconButton } from '../controls/IconButton';
import { TextField } from '../controls/TextField';
import { Tree, type TreeNode } from '../controls/Tree';
import { basename } from '../format';
import './FileDialog.css';

interface FileDialogProps {
  listing: FileListing;
  /** Another folder brings the next listing; everything else ends the dialog. */
  onChoose: (choice: FileChoice) => void;
}

/** Chooses on the computer where Brenvik runs, where its desktop has no such dialog or is another computer. */
export function FileDialog({ listing, onChoose }: FileDialogProps) {
  const { title, button, kind, many, folder, folders, files, problem } = listing;
  const isNamed = kind === 'save' || kind === 'newFolder';
  const [path, setPath] = useState(folder);
  const [name, setName] = useState(listing.name);
  const [picked, setPicked] = useState<readonly string[]>([]);
  const [shown, setShown] = useState(listing);
  /** The folder below that was looked into before. The arrow keys go on from there. */
  const [left, setLeft] = useState<string>();
  // Adjusts the state while rendering, so that no frame shows the new folder with the old picks.
  // Listings are compared by identity, and `setShown` has to run here or the render would repeat
  // without end.
  if (shown !== listing) {
    setShown(listing);
    if (shown.folder !== folder) {
      // Up from "/home/robin/garden" to "/home/robin" leaves "garden" as the row to go on from. On
      // the way down the old folder does not start with the new one, and the first row is taken.
      setLeft(shown.folder.startsWith(folder) ? basename(shown.folder) : undefined);
    }
    // With a problem the typed path stays in the field for correction, though `folder` may still
    // be the old one.
    setPath(problem ? path : folder);
    setPicked([]);
  }

  const nameField = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  /** The row where the arrow keys go on, or the empty list, which still leads back. */
  const nextRow = {
    // A getter, because the rows change with each listing: the row is looked up at the moment it
    // gets the focus.
    get current() {
      return list.current?.querySelector<HTMLElement>('[tabindex="0"]') ?? list.current;
    },
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the row that had the focus went with its folder
  useEffect(() => {
    // Somebody who typed the path in a field keeps the focus there.
    if (!document.activeElement?.matches('input')) nextRow.current?.focus();
  }, [folder]);

  const goUp = () => onChoose({ go: '..' });
  // With `many` a second pick takes the file out again: "a", "b", "a" leaves only "b". Without it
  // the new file replaces the last.
  function pick(file: string) {
    if (isNamed) setName(file);
    else if (!many) setPicked([file]);
    else
      setPicked(
        picked.includes(file) ? picked.filter((other) => other !== file) : [...picked, file],
      );
  }
  // "." stands for the folder on screen, so `openFolder` can be confirmed without a pick. A name
  // of mere spaces counts as none.
  const names = isNamed ? [name.trim()].filter(Boolean) : kind === 'openFolder' ? ['.'] : picked;
  function confirm() {
    // A path that was typed but not yet visited goes first, even if names are ready. It takes a
    // second confirmation, after the listing has come, to answer with names.
    if (path !== folder) onChoose({ go: path });
    else if (names.length > 0) onChoose({ names });
  }
  const confirmOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    confirm();
  };

  // `expanded` tells the two kinds apart further down: false is a folder, undefined is a file.
  const nodes: TreeNode[] = [
    ...folders.map((id) => ({ id, name: id, depth: 0, expanded: false })),
    ...files.map((id) => ({ id, name: id, depth: 0 })),
  ];
  return (
    <Dialog
      open
      onClose={() => onChoose(null)}
      title={title}
      className="file-dialog"
      initialFocus={isNamed ? nameField : nextRow}
      actions={
        <>
          <Button onClick={() => onChoose(null)}>Cancel</Button>
          <Button
            kind="primary"
            unavailable={names.length === 0 && (isNamed ? 'It needs a name' : 'No file is chosen')}
            onClick={confirm}
          >
            {kind === 'openFolder' ? `${button} ${basename(folder)}` : button}
          </Button>
        </>
      }
    >
      <div className="file-dialog-folder">
        <TextField
          label="Folder"
          value={path}
          onChange={setPath}
          onKeyDown={confirmOnEnter}
          error={problem}
        />
        <IconButton icon="arrow-up" label="Parent folder" keys="⌫" onClick={goUp} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the tree in it has the role, and these are further keys of it */}
      <div
        ref={list}
        tabIndex={-1}
        className="file-dialog-list"
        onKeyDown={({ key }) => {
          // The keys bubble up from the rows. In an empty folder the list itself has the focus, so
          // the way back still works.
          if (key === 'Backspace' || key === 'ArrowLeft') goUp();
        }}
      >
        {nodes.length > 0 ? (
          <Tree
            selected={left ?? nodes[0]?.id}
            label={`Content of ${basename(folder)}`}
            nodes={nodes}
            onOpen={({ id }) => pick(id)}
            onToggle={({ id }) => onChoose({ go: id })}
            row={({ id, expanded }) => ({
              lead: expanded === undefined && <FileIcon name={id} />,
              current: picked.includes(id),
              // Answers with this file alone, even if others are picked. Where a name is asked
              // for, it does nothing, since the name may still be edited.
              onDoubleClick: () => expanded === undefined && !isNamed && onChoose({ names: [id] }),
            })}
          />
        ) : (
          <p className="faint">
            {kind === 'openFolder' || kind === 'newFolder'
              ? 'There are no folders in here.'
              : 'There is nothing to choose in here.'}
          </p>
        )}
      </div>
      {isNamed && (
        <TextField
          label="Name"
          ref={nameField}
          value={name}
          onChange={setName}
          onKeyDown={confirmOnEnter}
          onFocus={({ currentTarget }) => currentTarget.select()}
        />
      )}
    </Dialog>
  );
}
