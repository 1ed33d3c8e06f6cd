/*
 * Draws the row for model servers on this computer, with a field that adds one by its address and
 * a button that forgets the added ones. Both actions go over the bridge through callProvider,
 * which turns a rejected call into a failed answer, so the code after the await runs either way.
 * Both end in the same step, which frees the buttons, drops the cached models and has the list of
 * providers read again.
 */
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { invalidateModelCache } from '../../app/connectedModels';
import { Button } from '../../app/controls/Button';
import { TextField } from '../../app/controls/TextField';
import { callProvider } from './callProvider';
import { ProviderFrame, type ProviderProps, RefreshModelsButton } from './ProviderFrame';

/** Servers on this computer that offer models. */
export function LocalServerRow(props: ProviderProps) {
  const { provider, onChanged, refreshError } = props;
  const { id, beta, connected } = provider;
  const [address, setAddress] = useState('');
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();

  function finish(): void {
    setBusy(false);
    invalidateModelCache();
    onChanged();
  }
  async function add(): Promise<void> {
    const url = address.trim();
    // Enter in the field comes here without passing the button's disabled state, so blank text and
    // a second call while one is running are stopped here.
    if (!url || isBusy) return;
    setBusy(true);
    setError(undefined);
    const answer = await callProvider(bridge.providers?.connect?.(id, { url }), 'Could not add it');
    // After a failure the address stays in the field, so it can be corrected and sent again.
    if (answer.success) setAddress('');
    else setError(answer.error);
    finish();
  }
  async function forget(): Promise<void> {
    setBusy(true);
    setError(undefined);
    await callProvider(bridge.providers?.disconnect?.(id), '');
    finish();
  }
  return (
    <ProviderFrame
      provider={provider}
      isBeta={beta}
      tall
      help={
        connected
          ? "Answering on this machine. Models run on Brenvik's own agent loop, so ones that can call tools read and edit the repo."
          : provider.error ||
            'Start Ollama or LM Studio — they are found on their usual ports — or add another OpenAI-compatible server.'
      }
      error={error ?? refreshError}
    >
      <TextField
        label="Local server URL"
        labelHidden
        placeholder="http://127.0.0.1:8080/v1"
        spellCheck={false}
        value={address}
        onChange={setAddress}
        onKeyDown={({ key }) => {
          if (key === 'Enter') void add();
        }}
      />
      <Button disabled={isBusy || !address.trim()} onClick={() => void add()}>
        Add server
      </Button>
      <RefreshModelsButton {...props} />
      <Button kind="quiet" disabled={isBusy} onClick={() => void forget()}>
        Forget added servers
      </Button>
    </ProviderFrame>
  );
}
