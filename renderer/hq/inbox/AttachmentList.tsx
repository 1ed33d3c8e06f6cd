/*
 * Lists the files of an inbox item and lets the user open them, show them in the file manager or
 * copy them into granted folders. The list sorts files by their names alone and passes each row
 * the folders it may offer. A row keeps its own record of the copies made, and with it turns a
 * save button into one that shows the copy. That record lives as long as the row, so a row that is
 * mounted anew offers to save again.
 */
import type { InboxAttachment, ProjectGrant } from '@brenvik/shared-types';
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Group } from '../../app/controls/Group';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { basename, counted } from '../../app/format';
import { hqActions } from '../store/hqActions';
import './AttachmentList.css';
import { canOpenDirectly, FILE_KIND_ICONS, fileKindOf, formatFileSize } from './attachments';

type Folders = NonNullable<ProjectGrant['folders']>;

interface AttachmentListProps {
  itemId: string;
  attachments: readonly InboxAttachment[];
  /** The user's folders to which the room's files may be copied. */
  folders: Folders;
}

/** The files that the work has made: the finished ones, and behind a fold those that led to them. */
export function AttachmentList({ itemId, attachments, folders }: AttachmentListProps) {
  const [isExpanded, setExpanded] = useState(false);
  // A slash in the name marks a working file: "ferry-survey.md" is finished, "data/answers.csv" is
  // not. If there are only working files, they take the place of the finished ones, without a fold
  // and with the save buttons.
  const finished = attachments.filter(({ name }) => !name.includes('/'));
  const working = attachments.filter(({ name }) => name.includes('/'));
  // Targets are passed in because the folded files get an empty list, and so no save buttons.
  const rows = (files: readonly InboxAttachment[], targets: Folders) => (
    <ul>
      {files.map((file) => (
        <AttachmentRow key={file.path} itemId={itemId} file={file} folders={targets} />
      ))}
    </ul>
  );
  return (
    <section className="attachments" aria-label="Files made">
      <h4 className="label">Files</h4>
      {rows(finished.length > 0 ? finished : working, folders)}
      {finished.length > 0 && working.length > 0 && (
        <>
          <Group
            title={counted(working.length, 'working file')}
            expanded={isExpanded}
            onToggle={() => setExpanded(!isExpanded)}
          />
          {isExpanded && rows(working, [])}
        </>
      )}
    </section>
  );
}

interface AttachmentRowProps {
  itemId: string;
  file: InboxAttachment;
  folders: Folders;
}

/** In a browser there is no file manager. */
const reveal = (path: string) => void bridge.shell?.revealItem?.(path);

function AttachmentRow({ itemId, file: { name, path, bytes }, folders }: AttachmentRowProps) {
  /** The copies, by folder. */
  const [copies, setCopies] = useState<Readonly<Record<string, string>>>({});
  const [savingTo, setSavingTo] = useState<string>();
  const opens = canOpenDirectly(name);
  // For "data/answers.csv" this is 4, which gives the name "answers.csv" and the label "data".
  // Without a slash it is -1, so the name starts at 0 and stays whole, and no label is drawn.
  const slash = name.lastIndexOf('/');

  async function save(folder: string) {
    setSavingTo(folder);
    const copy = await hqActions.saveToFolder(itemId, path, folder);
    setSavingTo(undefined);
    // Without a copy the save button stays, ready for another try. The update builds on the newest
    // record, so two saves that end close together both stay in it.
    if (copy) setCopies((known) => ({ ...known, [folder]: copy }));
  }

  return (
    <li>
      <button
        type="button"
        className="attachment"
        title={opens ? `Open ${path}` : `Show ${path} in Finder`}
        // A page in a browser has no programs for the files of the computer.
        disabled={!bridge.shell?.revealItem}
        onClick={() => (opens ? void bridge.shell?.openPath?.(path) : reveal(path))}
      >
        <Icon name={FILE_KIND_ICONS[fileKindOf(name)]} />
        <span className="cut">{name.slice(slash + 1)}</span>
        {slash > 0 && <span className="label cut">{name.slice(0, slash)}</span>}
        <span className="label">{formatFileSize(bytes)}</span>
      </button>
      {folders.map((folder) => {
        // Records are looked up by the folder's full path, as two folders may share the last part
        // that the label shows.
        const copy = copies[folder.path];
        const label = basename(folder.path);
        return copy ? (
          <Button
            key={folder.path}
            small
            kind="quiet"
            icon="check"
            title={`Saved as ${copy} — show in Finder`}
            disabled={!bridge.shell?.revealItem}
            onClick={() => reveal(copy)}
          >
            Saved to {label}
          </Button>
        ) : (
          <Button
            key={folder.path}
            small
            title={`Copy it into ${folder.path}`}
            busy={savingTo === folder.path && 'Saving…'}
            onClick={() => void save(folder.path)}
          >
            Save to {label}
          </Button>
        );
      })}
      <IconButton icon="folder" small label="Show in Finder" onClick={() => reveal(path)} />
    </li>
  );
}
