/*
 * Lets the signed-in user export their data as a file or delete the account. Both calls go through
 * the bridge and share one action state, so that neither can be started from here while the other
 * runs. Deletion has a second step: the plain row is replaced by a form that stays locked until
 * the account's email has been typed. Results end in a notice with the saved path or in one error
 * message used by both actions.
 */
import { useState } from 'react';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { Notice } from '../app/controls/Notice';
import { TextField } from '../app/controls/TextField';
import { SettingsError } from './SettingsError';
import { SettingsGroup, SettingsRow } from './SettingsRow';

const EXPORT_FAILED = 'Could not get your data — try again.';
const DELETION_FAILED = 'Could not delete the account — try again.';

/** Exports the data at the account service, or deletes it with the account. */
export function YourDataSection({ email }: { email: string }) {
  const [isConfirming, setConfirming] = useState(false);
  const [typed, setTyped] = useState('');
  // Undefined means idle. The running action marks its own button as busy and disables the button
  // of the other one.
  const [action, setAction] = useState<'export' | 'delete'>();
  const [savedTo, setSavedTo] = useState<string>();
  const [error, setError] = useState<string>();

  async function download() {
    setAction('export');
    setError(undefined);
    // A missing bridge method and a rejected call both give undefined here, which ends in the
    // general EXPORT_FAILED text.
    const answer = await bridge.auth?.exportData?.().catch(() => undefined);
    setAction(undefined);
    // An answer marked as cancelled shows neither a path nor an error.
    if (answer?.success) setSavedTo(answer.path);
    else if (!answer?.cancelled) setError(answer?.error || EXPORT_FAILED);
  }
  /** Afterwards the desktop process signs all windows out. */
  async function remove() {
    setAction('delete');
    setError(undefined);
    const answer = await bridge.auth?.deleteAccount?.(typed).catch(() => undefined);
    setAction(undefined);
    // Success sets nothing here, and the form stays as it is.
    if (!answer?.success) setError(answer?.error || DELETION_FAILED);
  }

  const isSame = typed.trim().toLowerCase() === email.toLowerCase();
  return (
    <SettingsGroup title="Your data">
      <SettingsRow
        title="Download your data"
        help="What Brenvik's account service holds about you, as a file. Your code and chats are on your own computers and cloud host, not there."
      >
        <Button
          busy={action === 'export' && 'Preparing…'}
          disabled={action === 'delete'}
          onClick={() => void download()}
        >
          Download
        </Button>
      </SettingsRow>
      {isConfirming ? (
        <SettingsRow
          tall
          title="Delete account"
          help={`Deletes the account, your cloud host and its disk, and what the service keeps about you. It cannot be undone. Files on this computer stay. Type ${email} to confirm.`}
        >
          <form
            className="actions"
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and load the page anew.
              event.preventDefault();
              // The conditions of the button are checked again at the point where the deletion
              // starts, because submitting is an event of the form and not of the button.
              if (isSame && !action) void remove();
            }}
          >
            <TextField
              label="Your email, to confirm"
              labelHidden
              type="email"
              placeholder={email}
              autoFocus
              autoComplete="off"
              value={typed}
              onChange={setTyped}
            />
            <Button
              type="submit"
              kind="danger"
              busy={action === 'delete' && 'Deleting…'}
              disabled={!isSame || action === 'export'}
            >
              Delete permanently
            </Button>
            <Button
              disabled={!!action}
              onClick={() => {
                setConfirming(false);
                // The form's text lives in this component and outlasts the form, so it is cleared
                // here. Otherwise the form would open again with the email already typed and the
                // delete button unlocked.
                setTyped('');
              }}
            >
              Cancel
            </Button>
          </form>
        </SettingsRow>
      ) : (
        <SettingsRow
          title="Delete account"
          help="Removes the account and everything the service holds — your cloud host's disk included."
        >
          <Button disabled={!!action} onClick={() => setConfirming(true)}>
            Delete account…
          </Button>
        </SettingsRow>
      )}
      {savedTo && <Notice tone="success">Saved to {savedTo}</Notice>}
      <SettingsError message={error} />
    </SettingsGroup>
  );
}
