/*
 * Asks for a Git address and, when a clone is refused with a `signInHost`, for a user name and a
 * token in the same form. The last outcome in `failed` drives the dialog: it gives the error text,
 * decides whether the sign-in fields exist and carries the folder for the next attempt. The parent
 * runs the clone and owns `isCloning`, which locks the fields and the ways to close.
 */
import { type FormEvent, useEffect, useId, useRef, useState } from 'react';
import { bridge } from '../../app/bridge';
import type { CloneAnswers, CloneOutcome } from '../../app/cloneProject';
import { Button } from '../../app/controls/Button';
import { Dialog } from '../../app/controls/Dialog';
import { Progress } from '../../app/controls/Progress';
import { TextField } from '../../app/controls/TextField';
import { isWebMode } from '../../app/webMode';

interface CloneDialogProps {
  isCloning: boolean;
  onCancel: () => void;
  /** Closes the dialog unless there is an error. */
  onClone: (url: string, answers: CloneAnswers) => Promise<CloneOutcome>;
}

export function CloneDialog({ isCloning, onCancel, onClone }: CloneDialogProps) {
  // The submit button sits among the dialog's actions, outside the form, and is tied to it by this
  // id.
  const formId = useId();
  const field = useRef<HTMLInputElement>(null);
  const signInField = useRef<HTMLInputElement>(null);
  const [url, setUrl] = useState('');
  const [failed, setFailed] = useState<CloneOutcome>();
  const [username, setUsername] = useState('');
  const [token, setToken] = useState('');
  const signInHost = failed?.signInHost;
  // The token is not trimmed, neither here nor when it is sent, so it goes out exactly as typed.
  const isReady = url.trim() && (!signInHost || (username.trim() && token));

  // The field lost the focus when it was disabled while git ran.
  useEffect(() => {
    // `signInField` is set only while the sign-in fields are rendered. After a refusal that asks
    // for them the focus goes to the user name, after another error back to the address.
    if (!isCloning && failed) (signInField.current ?? field.current)?.focus();
  }, [isCloning, failed]);

  async function clone(event: FormEvent) {
    event.preventDefault();
    // Holds for each submit of the form, whatever state the button is in.
    if (!isReady || isCloning) return;
    // The folder from the refused attempt goes along, so the user need not pick it a second time.
    const answers = signInHost
      ? { parentFolder: failed?.parentFolder, credential: { username: username.trim(), token } }
      : {};
    // During a sign-in the old outcome has to stay: `signInHost` comes from it, and without it the
    // user name and token fields would vanish while the clone runs.
    if (!signInHost) setFailed(undefined);
    setFailed(await onClone(url, answers));
  }

  return (
    <Dialog
      open
      onClose={() => !isCloning && onCancel()}
      title="Clone repository"
      description={
        isWebMode() ? 'Paste a Git URL.' : 'Paste a Git URL. You’ll pick where to put it next.'
      }
      initialFocus={field}
      actions={
        <>
          <Button disabled={isCloning} onClick={onCancel}>
            Cancel
          </Button>
          <Button
            kind="primary"
            type="submit"
            form={formId}
            disabled={!isReady || isCloning}
            busy={isCloning && 'Cloning…'}
          >
            {signInHost ? 'Sign in & clone' : isWebMode() ? 'Clone' : 'Choose folder & clone'}
          </Button>
        </>
      }
    >
      <form id={formId} className="launcher-clone" onSubmit={(event) => void clone(event)}>
        <TextField
          ref={field}
          label="Git URL"
          labelHidden
          placeholder="https://git.example.com/owner/repo.git"
          spellCheck={false}
          autoComplete="off"
          value={url}
          // The answers belong to the previous address.
          onChange={(text) => {
            setUrl(text);
            // This also takes away the sign-in fields and the remembered folder, so the next
            // attempt starts afresh.
            setFailed(undefined);
          }}
          disabled={isCloning}
          error={(!isCloning && failed?.error) || undefined}
        />
        {signInHost && (
          <>
            <TextField
              ref={signInField}
              label={`User name on ${signInHost}`}
              autoComplete="off"
              spellCheck={false}
              value={username}
              onChange={setUsername}
              disabled={isCloning}
            />
            <TextField
              label="Access token"
              type="password"
              autoComplete="off"
              value={token}
              onChange={setToken}
              disabled={isCloning}
              hint="Kept on this computer for the next time."
            />
          </>
        )}
        {isCloning && <CloneProgress />}
      </form>
    </Dialog>
  );
}

/**
 * Mounted only while a clone runs, so each clone starts without the stage and percentage of the
 * one before.
 */
function CloneProgress() {
  const [progress, setProgress] = useState<{ stage?: string; percent?: number }>({});
  // Ticks of other git operations arrive here too and are passed over. What `onProgress` returns
  // serves as the effect's cleanup.
  useEffect(
    () => bridge.git?.onProgress?.((tick) => tick.operation === 'clone' && setProgress(tick)),
    [],
  );
  // `percent` runs to 100 and the bar to 1: 45 becomes 0.45. A tick without a number passes on
  // `undefined` rather than 0.
  const { stage, percent } = progress;
  return (
    <div className="launcher-progress">
      <Progress label="Cloning" value={percent === undefined ? undefined : percent / 100} />
      {stage && <span className="label">{stage}</span>}
    </div>
  );
}
