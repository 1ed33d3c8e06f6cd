/*
 * Takes an optional API key for Cursor's agents and hands it to the host under the provider id
 * 'cursor'. Leaving the field and the Remove button both end in save, which shows its progress and
 * result in the note beside the field. A stored key is never read back, so the field starts empty
 * even if there is one.
 */
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { TextField } from '../../app/controls/TextField';
import { blurOnEnter } from '../blurOnEnter';
import { SettingsError } from '../SettingsError';
import { callProvider } from './callProvider';

/** The key for Cursor's agents. It is saved when the field loses the focus. */
export function CursorAgentKey() {
  const [key, setKey] = useState('');
  const [note, setNote] = useState('');
  const [error, setError] = useState<string>();

  // An empty apiKey stands for removal; that is what the Remove button passes.
  async function save(apiKey: string): Promise<void> {
    if (note === 'Saving…') return;
    setNote('Saving…');
    setError(undefined);
    const call = bridge.providers?.connect?.('cursor', { apiKey });
    const answer = await callProvider(call, 'Could not save the key');
    if (answer.success) setKey('');
    else setError(answer.error);
    // A success with a key gives 'Saved', one with an empty key 'Removed'. A failure clears the
    // note, so that only the error is left.
    setNote(answer.success ? (apiKey ? 'Saved' : 'Removed') : '');
  }
  return (
    <div className="provider-key">
      <p>
        For agents: an API key lets Cursor agents run commands with your keychain closed. Without
        one they need each project's OK.
      </p>
      <div className="actions">
        <TextField
          type="password"
          label="Cursor API key for agents"
          labelHidden
          placeholder="Cursor API key (optional)"
          spellCheck={false}
          autoComplete="off"
          value={key}
          onChange={(text) => {
            setKey(text);
            setNote('');
          }}
          onKeyDown={blurOnEnter}
          onBlur={() => {
            // Leaving an empty field must do nothing, or merely tabbing through would remove the
            // stored key.
            if (key.trim()) void save(key.trim());
          }}
        />
        <span className="faint" role="status">
          {note}
        </span>
        <Button kind="quiet" onClick={() => void save('')}>
          Remove
        </Button>
      </div>
      <SettingsError message={error} />
    </div>
  );
}
