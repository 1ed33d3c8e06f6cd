/*
 * Shows the row of a provider that connects with a pasted key, and lets the user connect, replace
 * the key or disconnect. If the provider's program has to be installed first, the install button
 * takes the place of the key field. Whether it is connected comes from the props, never from local
 * state, so connect and disconnect end by asking the caller for a fresh list.
 */
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { invalidateModelCache } from '../../app/connectedModels';
import { Button } from '../../app/controls/Button';
import { TextField } from '../../app/controls/TextField';
import { callProvider } from './callProvider';
import { ExternalLink } from './ExternalLink';
import { InstallButton, InstallProgress } from './InstallControls';
import { ProviderFrame, type ProviderProps, RefreshModelsButton } from './ProviderFrame';
import { useProviderInstall } from './useProviderInstall';

/** How a key begins, so that nobody pastes that of another provider. */
const KEY_FORMS: Readonly<Record<string, string>> = { openrouter: 'sk-or-…', gemini: 'AIza…' };

/** A provider that is connected with a pasted key. */
export function ApiKeyProviderRow(props: ProviderProps) {
  const { provider, onChanged, refreshError } = props;
  const { id, label, connected, authMethod } = provider;
  const [key, setKey] = useState('');
  // Undefined while idle. Connecting makes its own button busy, and either action blocks the
  // other's button.
  const [action, setAction] = useState<'connect' | 'disconnect'>();
  const [error, setError] = useState<string>();
  // The hook gets onChanged as well, so an installation can report to the same caller as a change
  // of the key.
  const installer = useProviderInstall(provider, onChanged);

  // The shared end of both actions. The cache goes first, so that whoever reads the models after
  // the change does not get the old ones.
  function finish(): void {
    invalidateModelCache();
    onChanged();
  }
  async function connect(): Promise<void> {
    // The button is disabled in these cases, but Enter in the field calls connect directly and
    // needs the check here.
    if (action || !key.trim()) return;
    setAction('connect');
    setError(undefined);
    // Replacing a key is the same call as connecting; there is no disconnect in between.
    const call = bridge.providers?.connect?.(id, { apiKey: key.trim() });
    const answer = await callProvider(call, 'Could not connect');
    setAction(undefined);
    // After a failure the key stays in the field for correction, and the list is not reloaded
    // because no connection was made.
    if (!answer.success) setError(answer.error);
    else {
      setKey('');
      finish();
    }
  }
  async function disconnect(): Promise<void> {
    setAction('disconnect');
    // The list tells whether it is still connected.
    await callProvider(bridge.providers?.disconnect?.(id), '');
    setAction(undefined);
    finish();
  }

  // Without a connection the provider's note comes first, then its error, then the general hint.
  // An empty note or error is passed over. While the installer has a help text of its own, that
  // one replaces this.
  const help = connected
    ? 'Connected with an API key. Pasting another replaces it.'
    : authMethod?.note || provider.error || 'Paste an API key to connect.';
  // One error is shown at a time: that of the installer before that of the key, and that of the
  // last refresh only when neither exists.
  return (
    <ProviderFrame
      provider={provider}
      tall={!installer.isShown}
      help={
        <>
          {installer.help ?? help}
          {authMethod?.consoleUrl && !connected && !installer.isShown && (
            <>
              {' '}
              <ExternalLink href={authMethod.consoleUrl}>Get one</ExternalLink>
            </>
          )}
        </>
      }
      error={installer.error ?? error ?? refreshError}
      details={<InstallProgress installer={installer} />}
    >
      {installer.isShown ? (
        <InstallButton installer={installer} />
      ) : (
        <>
          <TextField
            type="password"
            label={`${label} API key`}
            labelHidden
            placeholder={connected ? 'Replace the key' : (KEY_FORMS[id] ?? 'API key…')}
            spellCheck={false}
            autoComplete="off"
            value={key}
            onChange={setKey}
            onKeyDown={(event) => {
              // The field is not in a form, so Enter would do nothing without this.
              if (event.key === 'Enter') void connect();
            }}
          />
          <Button
            busy={action === 'connect' && 'Checking…'}
            disabled={action === 'disconnect' || !key.trim()}
            onClick={() => void connect()}
          >
            {connected ? 'Replace' : 'Connect'}
          </Button>
          {connected && (
            <>
              <RefreshModelsButton {...props} />
              <Button
                kind="quiet"
                disabled={action !== undefined}
                onClick={() => void disconnect()}
              >
                Disconnect
              </Button>
            </>
          )}
        </>
      )}
    </ProviderFrame>
  );
}
