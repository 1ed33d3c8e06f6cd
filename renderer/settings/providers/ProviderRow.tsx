/*
 * Draws the row of a provider that signs in through its own program, and leads it through
 * installing, signing in and signing out. One local phase decides the help text and the buttons,
 * but the installer comes first in both while it has something to show. The bridge calls drive the
 * phase: it is set before a call and goes back to idle when the call settles. Login prompts arrive
 * as separate events while the sign-in call is still open, and add a link, a device code or a
 * field for a pasted code. After a successful sign-in or sign-out the cached models are dropped
 * and the list of providers is read again.
 */
import type { LoginPrompt } from '@brenvik/shared-types';
import { type ReactNode, useState } from 'react';
import { bridge } from '../../app/bridge';
import { invalidateModelCache } from '../../app/connectedModels';
import { Button } from '../../app/controls/Button';
import { TextField } from '../../app/controls/TextField';
import { usageDisplayOf, useSettings } from '../../app/settings';
import { usagePercent } from '../../app/usageWindow';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import type { ListedProvider } from '../../app/useProviders';
import { ApiKeyAlternative } from './ApiKeyAlternative';
import { CursorAgentKey } from './CursorAgentKey';
import { callProvider } from './callProvider';
import { ExternalLink } from './ExternalLink';
import { InstallButton, InstallProgress } from './InstallControls';
import { isTrustedLoginUrl } from './isTrustedLoginUrl';
import { ProviderFrame, type ProviderProps, RefreshModelsButton } from './ProviderFrame';
import { useProviderInstall } from './useProviderInstall';

/**
 * Entering a code is no phase of its own: it is signing-in together with a prompt that accepts a
 * code.
 */
type Phase = 'idle' | 'signing-in' | 'confirm-sign-out' | 'signing-out';

/**
 * The first case that applies wins. A note hides everything else, and the provider's own error
 * shows only when it is neither connected nor waiting to be installed.
 */
function idleHelp({ label, connected, installable, installed, authMethod, error }: ListedProvider) {
  const note = authMethod?.note;
  if (note) return note;
  if (connected) return 'Signed in through its CLI';
  // Compared with false on purpose: an undefined value means that nothing is known, and does not
  // count as missing.
  if (installable && installed === false)
    return `Uses your ${label} plan, no API key. Its CLI is not installed yet.`;
  if (error) return error;
  const canSignIn = installed !== false && authMethod?.kind === 'oauth-browser';
  return canSignIn ? 'Installed, not signed in.' : 'Not connected';
}

/**
 * Without a percentage a connected provider reads Ready and any other shows a dash. With 30
 * percent used, the text is either 30% used or 70% left, as the setting says, and the remaining
 * figure never goes below 0.
 */
function UsageFigure({ provider }: { provider: ListedProvider }) {
  const display = usageDisplayOf(useSettings().settings);
  const percent = provider.connected ? usagePercent(provider) : undefined;
  if (percent === undefined)
    return <span className="faint">{provider.connected ? 'Ready' : '—'}</span>;
  return (
    <span className="soft number" title={`${percent}% used · ${100 - percent}% left`}>
      {display === 'remaining' ? `${Math.max(0, 100 - percent)}% left` : `${percent}% used`}
    </span>
  );
}

interface ProviderRowProps extends ProviderProps {
  /** A provider with a key that is offered in this row. */
  alternative?: ListedProvider;
}

/** A provider whose program on this computer signs in by itself. */
export function ProviderRow({ alternative, ...props }: ProviderRowProps) {
  const { provider, onChanged, refreshError } = props;
  const { id, label, beta, connected, installable, installed, authMethod } = provider;
  const [phase, setPhase] = useState<Phase>('idle');
  const [error, setError] = useState<string>();
  const [prompt, setPrompt] = useState<LoginPrompt>();
  const [code, setCode] = useState('');
  const [isSending, setSending] = useState(false);
  // A finished installation goes straight on to signing in, without another click. The list is
  // read again first, because the row still holds the provider as not installed.
  const installer = useProviderInstall(provider, () => {
    onChanged();
    void signIn();
  });
  // Prompts of other providers, and those that come when no sign-in is running here, are ignored.
  useBridgeEvent(bridge.providers?.onLoginPrompt, (told) => {
    if (phase === 'signing-in' && told.providerId === id) setPrompt(told);
  });

  // Clears what an earlier attempt left behind, so that an old link or code is not shown beside
  // the new sign-in.
  async function signIn(): Promise<void> {
    setPhase('signing-in');
    setError(undefined);
    setPrompt(undefined);
    setCode('');
    // The row stays in signing-in until this call settles. The Cancel button only asks the host to
    // cancel and leaves the phase alone, so the way back to idle is here in both cases.
    const answer = await callProvider(bridge.providers?.connect?.(id), 'Sign-in did not finish');
    setPhase('idle');
    setPrompt(undefined);
    if (answer.success) {
      invalidateModelCache();
      // Reading the list again brings the new connected state into the row; nothing is marked as
      // connected locally. A sign-in that was cancelled is no error to show.
      onChanged();
    } else if (answer.errorKind !== 'cancelled') setError(answer.error);
  }
  async function signOut(): Promise<void> {
    setPhase('signing-out');
    setError(undefined);
    const answer = await callProvider(bridge.providers?.disconnect?.(id), 'Could not sign out');
    setPhase('idle');
    if (answer.success) {
      invalidateModelCache();
      onChanged();
    } else setError(answer.error);
  }
  async function submitCode(): Promise<void> {
    // Enter in the field does not pass the button's disabled state, so an empty code and a second
    // sending are stopped here.
    if (isSending || !code.trim()) return;
    setSending(true);
    setError(undefined);
    const call = bridge.providers?.submitLoginCode?.(id, code.trim());
    // An accepted code only empties the field. The sign-in itself ends when the connect call in
    // signIn settles, and until then the phase stays as it is.
    const answer = await callProvider(call, 'The code was not accepted');
    setSending(false);
    if (answer.success) setCode('');
    else setError(answer.error);
  }

  // The field needs a prompt that says it accepts a code; before the first prompt the help only
  // points to the browser.
  const takesCode = phase === 'signing-in' && prompt?.acceptsCode === true;
  const phaseHelp = {
    idle: undefined,
    'signing-in': takesCode
      ? 'Finish signing in in your browser. If the page shows a code, paste it here.'
      : 'Finish signing in in your browser — this row updates when it is done.',
    'confirm-sign-out': `Signs the ${label} CLI out on this computer — its own command in your terminal too, not just Brenvik.`,
    'signing-out': 'Signing out…',
  }[phase];
  // The installer's text comes before that of the phase, and the idle text fills in when both are
  // undefined. The link from the prompt appears only if its address passes the check for this
  // provider.
  const help = (
    <>
      {installer.help ?? phaseHelp ?? idleHelp(provider)}
      {phase === 'signing-in' && prompt?.url && isTrustedLoginUrl(id, prompt.url) && (
        <>
          {' '}
          <ExternalLink href={prompt.url}>Browser didn't open?</ExternalLink>
        </>
      )}
      {phase === 'signing-in' && prompt?.deviceCode && (
        <>
          {' '}
          Enter code <b>{prompt.deviceCode}</b> in the browser.
        </>
      )}
      {installed === false && !installable && authMethod?.installUrl && (
        <>
          {' '}
          <ExternalLink href={authMethod.installUrl}>How to install</ExternalLink>
        </>
      )}
    </>
  );

  // The order matters: the installer's buttons replace all others while they are shown, and a
  // running sign-in comes before the test for a missing connection, which would otherwise offer
  // Sign in again.
  function controls(): ReactNode {
    if (installer.isShown) return <InstallButton installer={installer} />;
    if (phase === 'signing-in')
      return <Button onClick={() => void bridge.providers?.cancelConnect?.(id)}>Cancel</Button>;
    if (phase === 'confirm-sign-out')
      return (
        <>
          <Button onClick={() => setPhase('idle')}>Keep</Button>
          <Button kind="primary" onClick={() => void signOut()}>
            Sign out
          </Button>
        </>
      );
    if (installed !== false && !connected && authMethod?.kind === 'oauth-browser')
      return <Button onClick={() => void signIn()}>Sign in</Button>;
    // Signing out also ends up here while the provider is still connected, with its button
    // disabled until the call settles.
    return (
      <>
        <UsageFigure provider={provider} />
        {connected && <RefreshModelsButton {...props} />}
        {connected && authMethod?.canSignOut !== false && (
          <Button
            kind="quiet"
            disabled={phase === 'signing-out'}
            onClick={() => setPhase('confirm-sign-out')}
          >
            Sign out
          </Button>
        )}
      </>
    );
  }

  // An unknown state counts as installed; only an explicit false does not.
  const isThere = installed !== false;
  // A separate provider with a key takes precedence. Otherwise this provider offers a key itself,
  // if it is installed and has a console address.
  const keyed = alternative ?? (isThere && authMethod?.consoleUrl ? provider : undefined);
  return (
    <ProviderFrame
      provider={provider}
      isBeta={beta}
      help={help}
      error={installer.error ?? error ?? refreshError}
      tall={takesCode}
      details={
        <>
          <InstallProgress installer={installer} />
          {id === 'cursor' && (connected || isThere) && <CursorAgentKey />}
          {keyed && (
            <ApiKeyAlternative
              provider={keyed}
              isOther={keyed === alternative}
              onChanged={onChanged}
            />
          )}
        </>
      }
    >
      {takesCode && (
        <>
          <TextField
            label={`${label} sign-in code`}
            labelHidden
            placeholder="Paste the code from the sign-in page"
            autoFocus
            spellCheck={false}
            autoComplete="off"
            value={code}
            onChange={setCode}
            onKeyDown={({ key }) => {
              if (key === 'Enter') void submitCode();
            }}
          />
          <Button
            kind="primary"
            busy={isSending && 'Sending…'}
            disabled={!code.trim()}
            onClick={() => void submitCode()}
          >
            Submit
          </Button>
        </>
      )}
      {controls()}
    </ProviderFrame>
  );
}
