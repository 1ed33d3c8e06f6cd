/*
 * Shows a pending update with its buttons, or else the news of an update that has happened. The
 * status from useUpdateStatus chooses between Offer and WhatsNew, so the two are not shown
 * together. What the user puts away goes through useVersionNote into storage and state, and the
 * next render hides that version. Offer sends its requests over the bridge and changes its look
 * only when a new status comes.
 */
import type { UpdateStatus } from '@brenvik/shared-types';
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Dot } from '../../app/controls/Dot';
import { IconButton } from '../../app/controls/IconButton';
import { Popover } from '../../app/controls/Popover';
import { Tooltip } from '../../app/controls/Tooltip';
import { readStorage, writeStorage } from '../../app/storage';
import { isUpdatePending, updateStatusLabel, useUpdateStatus } from '../../app/updateStatus';
import { ReleaseNotesView } from './ReleaseNotesView';
import { parseReleaseNotes } from './releaseNotes';
import './UpdateChip.css';

/**
 * Two keys, because putting away the offer of 2.0.0 must not hide the news of 2.0.0 after it is
 * installed.
 */
const DISMISSED = 'brenvik-update-dismissed';
const SEEN = 'brenvik-whats-new-seen';

/** A version that the user has put away, on this computer. */
function useVersionNote(key: string) {
  // Storage is read on the first render only. From then on the state decides what is hidden, and
  // keep changes both.
  const [version, setVersion] = useState(() => readStorage(key));
  return {
    version,
    keep(next: string | undefined) {
      // Without a version there is nothing to remember, and the one stored before stays.
      if (!next) return;
      writeStorage(key, next);
      setVersion(next);
    },
  };
}

/** Offers an update in the top bar. After one, it tells what is new. */
export function UpdateChip() {
  const update = useUpdateStatus();
  // Both notes are read before the branch below, because React needs the same hooks in the same
  // order on each render.
  const dismissed = useVersionNote(DISMISSED);
  const seen = useVersionNote(SEEN);
  if (!isUpdatePending(update)) {
    return <WhatsNew update={update} seen={seen.version} onSeen={seen.keep} />;
  }
  // Not each status carries a version, and one without it is never hidden. With 2.0.0 put away, an
  // available 2.0.0 is hidden, while a downloading 2.0.0 or an available 2.1.0 is shown.
  const version = 'version' in update ? update.version : undefined;
  // While it is on its way, the user sees it again.
  const isHidden = update.status !== 'downloading' && version && version === dismissed.version;
  return isHidden ? null : <Offer update={update} onDismiss={() => dismissed.keep(version)} />;
}

interface WhatsNewProps {
  update: UpdateStatus;
  seen: string | undefined;
  onSeen: (version: string) => void;
}
function WhatsNew({ update: { whatsNew, changelog }, seen, onSeen }: WhatsNewProps) {
  const notes = parseReleaseNotes(whatsNew?.notes);
  // The comparison is for equality, not for newer: news of a version other than the one last read
  // is shown.
  if (!whatsNew || !notes || whatsNew.version === seen) return null;
  const { version } = whatsNew;
  // Once this has run, seen equals the version and the whole chip goes, with its popover.
  const read = () => onSeen(version);
  return (
    <div className="update-chip">
      <Popover
        label={`Brenvik ${version} release notes`}
        // The button only folds the notes away.
        onOpenChange={(isOpen, byTrigger) => !isOpen && !byTrigger && read()}
        trigger={
          <Button small kind="quiet">
            <Dot tone="accent" />
            What's new in {version}
          </Button>
        }
      >
        <ReleaseNotesView
          kicker="What's new"
          title={`Brenvik ${version}`}
          {...{ notes, changelog }}
          onClose={read}
        />
      </Popover>
      <IconButton icon="close" small label="Dismiss what's new" tip="Dismiss" onClick={read} />
    </div>
  );
}

function Offer({ update, onDismiss }: { update: UpdateStatus; onDismiss: () => void }) {
  const { status, changelog } = update;
  const version = 'version' in update ? update.version : '';
  const notes = parseReleaseNotes('notes' in update ? update.notes : undefined);
  const isReady = status === 'downloaded';
  // Where the bridge has no such method, the press does nothing. A refused call is dropped, and
  // the label goes on following the status.
  const install = () => void bridge.update?.install?.().catch(() => undefined);
  const download = () => void bridge.update?.download?.().catch(() => undefined);
  // A download without a number yet reads "Updating 0%". A status without a version gives "Update
  // ", and the trim takes the last space away.
  const label = isReady
    ? 'Update ready'
    : status === 'downloading'
      ? `Updating ${update.progress ?? 0}%`
      : `Update ${version}`.trim();
  return (
    <div className="update-chip" data-ready={isReady || undefined}>
      <Tooltip label={updateStatusLabel(update)}>
        <Button
          small
          kind="quiet"
          disabled={status === 'downloading'}
          onClick={isReady ? install : download}
        >
          <Dot tone={isReady ? 'accent' : undefined} />
          {label}
        </Button>
      </Tooltip>
      {notes && (
        <Popover
          label={`Brenvik ${version} release notes`}
          trigger={
            <Button small kind="quiet">
              What's new
            </Button>
          }
        >
          {(close) => (
            <ReleaseNotesView
              kicker={isReady ? 'Ready to install' : 'Coming in the update'}
              title={`Brenvik ${version}`.trim()}
              {...{ notes, changelog }}
              action={isReady ? { label: 'Restart to update', run: install } : undefined}
              onClose={close}
            />
          )}
        </Popover>
      )}
      {status !== 'downloading' && (
        <IconButton
          icon="close"
          small
          label="Dismiss update notice"
          tip="Not now"
          onClick={onDismiss}
        />
      )}
    </div>
  );
}
