/*
 * Edits the list of the user's own folders that a room may open, each with a right to read or to
 * read and write. The list belongs to the parent, and every change hands it a whole new array. A
 * folder is added in two steps, the dialog and then a check through the bridge, and only the path
 * that the check returns enters the list. The web setting changes nothing here but the warnings
 * shown.
 */
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Notice } from '../../app/controls/Notice';
import { Segmented } from '../../app/controls/Segmented';
import { basename } from '../../app/format';
import type { GrantForm } from './grantForm';

interface RoomFoldersProps {
  /** Missing for a new room. */
  projectId: string | undefined;
  /**
   * Paths must be unique: they serve as React keys, and changing a right or removing a folder
   * finds its entry by path.
   */
  folders: GrantForm['folders'];
  hasWeb: boolean;
  onChange: (folders: GrantForm['folders']) => void;
}

/** The folders of the user's that the people of a room may read, or write to. */
export function RoomFolders({ projectId = '', folders, hasWeb, onChange }: RoomFoldersProps) {
  // Why the last chosen folder was refused; empty when there is nothing to tell.
  const [error, setError] = useState('');

  async function addFolder() {
    // A closed dialog, a failed one and a missing bridge call all end as no choice, without a
    // message.
    const chosen = await bridge.dialog?.openFolder?.().catch(() => null);
    if (!chosen) return;
    // Cleared only once a folder is chosen, so backing out of the dialog leaves the earlier
    // message in place.
    setError('');
    // A new room has no id yet and sends the empty string. A failed or missing check becomes
    // undefined, which the next condition treats as a refusal.
    const answer = await bridge.hq?.checkFolder?.(projectId, chosen).catch(() => undefined);
    // Nobody gets a folder that could not be checked.
    if (!answer?.ok) {
      // The reason is set into the middle of a sentence, so it should have no capital and no full
      // stop.
      const reason = answer?.reason ?? 'it could not be checked';
      return setError(`${basename(chosen)} can't be given to a room: ${reason}.`);
    }
    // From here on the path of the answer counts, not the chosen one, as the two may differ.
    const { path } = answer;
    // A folder already on the list keeps its entry, and with it a write right the user has set.
    if (!folders.some((folder) => folder.path === path)) {
      // A new folder starts with reading only; writing takes a separate choice by the user.
      onChange([...folders, { path, write: false }]);
    }
  }
  return (
    <section className="grant-section">
      <h3>Your folders</h3>
      <p className="grant-hint">
        Folders this room may read, like your footage in Downloads. Set one to Read & write to get
        finished files there.{hasWeb && ' With the web on, keep your private files out.'}
      </p>
      {folders.map(({ path, write }) => (
        <div key={path} className="grant-folder">
          <span className="cut" title={path}>
            <strong>{basename(path)}</strong> <small className="faint">{path}</small>
          </span>
          <Segmented
            label={`What this room may do with ${basename(path)}`}
            options={[
              { value: 'read', label: 'Read' },
              { value: 'write', label: 'Read & write' },
            ]}
            value={write ? 'write' : 'read'}
            onChange={(right) =>
              onChange(
                folders.map((folder) =>
                  folder.path === path ? { path, write: right === 'write' } : folder,
                ),
              )
            }
          />
          <Button
            kind="quiet"
            small
            aria-label={`Remove ${basename(path)}`}
            onClick={() => onChange(folders.filter((folder) => folder.path !== path))}
          >
            Remove
          </Button>
        </div>
      ))}
      {folders.some(({ write }) => write) && (
        <p className="grant-hint">
          What they make can be put here — copied in when the work is done, never over a file
          already there.
        </p>
      )}
      {error && (
        <p role="alert" className="tone" data-tone="danger">
          {error}
        </p>
      )}
      {hasWeb && folders.length > 0 && (
        <Notice tone="warn">
          This room can use the web and open these folders. A page it reads could try to get it to
          send what is in them somewhere. Turn the web off for a room that works on your files.
        </Notice>
      )}
      <Button icon="plus" onClick={addFolder}>
        Add folder…
      </Button>
    </section>
  );
}
