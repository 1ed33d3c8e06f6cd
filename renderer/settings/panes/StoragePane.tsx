/*
 * Lists the working copies that chats have on disk, with their sizes, and lets the user remove
 * those that are no longer needed. The report is read once on opening and again after each
 * clean-up, and the rows, the total and the button all follow from that one list in state. The
 * host decides what is removable and why; the pane only displays its answer and starts the sweep.
 */
import type { ChatWorkingCopy } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { basename, counted, formatAgo, formatBytes, tildePath } from '../../app/format';
import { SettingsGroup, SettingsNote, SettingsRow } from '../SettingsRow';

/**
 * The sum starts at 0, so an empty list is formatted as zero bytes instead of making reduce throw.
 */
const sizeOf = (copies: readonly ChatWorkingCopy[]) =>
  formatBytes(copies.reduce((sum, { bytes }) => sum + bytes, 0));

/**
 * The test is for a falsy branch, so an empty name falls through as well. Without a branch a
 * 'sandbox' is called 'Scratch copy', and another kind takes the last part of its path.
 */
function nameOf({ branch, kind, path }: ChatWorkingCopy): string {
  return branch || (kind === 'sandbox' ? 'Scratch copy' : basename(path));
}

/**
 * A bridge without this method and a call that fails both end as an empty list, so callers need no
 * error path of their own.
 */
const readCopies = async () =>
  (await bridge.providers?.chatStorageReport?.().catch(() => undefined)) ?? [];

/** The working copies that chats have made, and what will become of them. Measuring them takes a while. */
export function StoragePane() {
  // Undefined means not read yet and shows 'Reading…'. An empty list means that the reading is
  // over and gave nothing.
  const [copies, setCopies] = useState<readonly ChatWorkingCopy[]>();
  const [home, setHome] = useState<string>();
  const [isCleaning, setCleaning] = useState(false);
  const [message, setMessage] = useState<string>();

  useEffect(() => {
    // The signal does not stop the measuring. It only marks that the pane was closed, so that a
    // late answer is dropped.
    const visit = new AbortController();
    void readCopies().then((found) => visit.signal.aborted || setCopies(found));
    // If this fails, home stays undefined and the paths are formatted without it.
    bridge.app?.getHomeDir?.().then(setHome, () => undefined);
    return () => visit.abort();
  }, []);

  // Sweeps, reads the report again, and only then lets go of the button and reports. The old
  // message is cleared first, so it cannot be taken for the result of this run.
  async function cleanUp() {
    setCleaning(true);
    setMessage(undefined);
    const answer = await bridge.providers?.sweepChatStorage?.().catch(() => undefined);
    // This happens even when the sweep gave no answer, so the rows show what the host reports now
    // and not what was there before.
    setCopies(await readCopies());
    setCleaning(false);
    // Undefined and 0 differ: the first means that no answer came, the second that the sweep ran
    // and found nothing to remove.
    const count = answer?.removed.length;
    if (count === undefined) setMessage('Could not clean up.');
    else if (count > 0) setMessage(`Removed ${counted(count, 'copy', 'copies')}.`);
    else setMessage('Nothing to remove — every copy is in use or holds work.');
  }

  // Empty while the report is being read. Its length also disables the button and picks the
  // sentence beside it.
  const removable = copies?.filter((copy) => copy.removable) ?? [];
  return (
    <SettingsGroup title={copies ? `Local copies · ${sizeOf(copies)}` : 'Local copies'}>
      <SettingsRow
        title="Working copies of chats"
        help="Chat works in its own copy of a project — a worktree for a branch, a scratch tree for proposals. They are removed once nothing points at them and Git reports no uncommitted or unpushed work."
      />
      {!copies && <SettingsNote>Reading…</SettingsNote>}
      {copies?.length === 0 && <SettingsNote>No working copies on disk.</SettingsNote>}
      {copies?.map((copy) => {
        const { path, projectPath, lastUsedAt, reason, bytes, sizeComplete } = copy;
        // The separator belongs to the age, so without a last use the line starts directly with
        // the reason.
        const age = lastUsedAt ? `${formatAgo(lastUsedAt)} · ` : '';
        return (
          <SettingsRow
            key={path}
            title={nameOf(copy)}
            tip={path}
            help={`${tildePath(projectPath || path, home)}\n${age}${reason}`}
          >
            <span
              className={copy.removable ? undefined : 'faint'}
              title={
                sizeComplete
                  ? undefined
                  : 'At least this much — the copy has too many files to count exactly'
              }
            >
              {!sizeComplete && '≥ '}
              {formatBytes(bytes)}
            </span>
          </SettingsRow>
        );
      })}
      {copies && (
        <SettingsRow
          title={
            removable.length > 0
              ? `${sizeOf(removable)} can be freed.`
              : 'Every copy is in use or holds work.'
          }
          help={message}
        >
          <Button
            busy={isCleaning && 'Working…'}
            disabled={removable.length === 0}
            onClick={() => void cleanUp()}
          >
            Clean up
          </Button>
        </SettingsRow>
      )}
    </SettingsGroup>
  );
}
