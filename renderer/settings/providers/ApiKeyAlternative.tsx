/*
 * Offers a folded form that connects a provider with an API key, or removes that key. Both actions
 * go through run, which checks the input, holds a lock while the host works and shows the error if
 * there is one. After a success the cached models are dropped and the caller is told, whose new
 * props then show the connection.
 */
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { invalidateModelCache } from '../../app/connectedModels';
import { Button } from '../../app/controls/Button';
import { TextField } from '../../app/controls/TextField';
import type { ListedProvider } from '../../app/useProviders';
import { SettingsError } from '../SettingsError';
import { callProvider } from './callProvider';
import { ExternalLink } from './ExternalLink';

/**
 * Printable ASCII without the space, 8 to 512 characters. 'abc 12345' fails because of the space
 * in it; spaces at the ends are trimmed before the test.
 */
const KEY = /^[!-~]{8,512}$/;

interface ApiKeyAlternativeProps {
  provider: ListedProvider;
  /** The key belongs to a provider of its own, not to that of the row. */
  isOther: boolean;
  onChanged: () => void;
}

/** Connects a provider with a key where its program has another sign-in. */
export function ApiKeyAlternative({ provider, isOther, onChanged }: ApiKeyAlternativeProps) {
  const { id, label, connected, authMethod } = provider;
  const [key, setKey] = useState('');
  // Undefined while idle. It is the lock against a second run and also tells which button is at
  // work.
  const [action, setAction] = useState<'connect' | 'remove'>();
  const [error, setError] = useState<string>();
  // A provider that is signed in has no key to remove, and would be signed out.
  const hasKey = connected && (isOther || authMethod?.canSignOut === false);

  async function run(now: 'connect' | 'remove'): Promise<void> {
    // An action under way or an empty field ends this silently. Removing needs no text, so the
    // field is checked only for 'connect'.
    if (action || (now === 'connect' && !key.trim())) return;
    if (now === 'connect' && !KEY.test(key.trim())) {
      setError('Enter a valid API key without spaces or control characters.');
      return;
    }
    setAction(now);
    setError(undefined);
    const answer =
      now === 'connect'
        ? await callProvider(
            bridge.providers?.connect?.(id, { apiKey: key.trim() }),
            'Could not connect',
          )
        : await callProvider(bridge.providers?.disconnect?.(id), 'Could not remove the key');
    // Released before the answer is judged, so the form can be used again after a failure too.
    setAction(undefined);
    if (!answer.success) {
      setError(answer.error);
      return;
    }
    // Reached only after a success. A refused key stays in the field, where it can be corrected.
    setKey('');
    invalidateModelCache();
    onChanged();
  }
  return (
    <details className="provider-key">
      <summary>Use an API key instead{isOther && connected && ' · Connected'}</summary>
      <form
        className="actions"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          void run('connect');
        }}
      >
        <TextField
          type="password"
          label={`${label} API key`}
          labelHidden
          placeholder={`${label} API key`}
          spellCheck={false}
          autoComplete="off"
          value={key}
          onChange={setKey}
        />
        <Button
          type="submit"
          busy={action === 'connect' && 'Connecting…'}
          disabled={action === 'remove' || !key.trim()}
        >
          Connect
        </Button>
        {hasKey && (
          <Button kind="quiet" disabled={action !== undefined} onClick={() => void run('remove')}>
            Remove
          </Button>
        )}
        {authMethod?.consoleUrl && (
          <ExternalLink href={authMethod.consoleUrl}>Get one</ExternalLink>
        )}
      </form>
      <SettingsError message={error} />
    </details>
  );
}
