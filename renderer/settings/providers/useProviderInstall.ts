/*
 * Keeps the state of one provider's installation: idle, then confirm once the user has asked, then
 * installing until the bridge call settles. Progress arrives as events beside that call and counts
 * only while it runs and for this provider's id. Success goes on to the caller's callback, and a
 * failure leaves an error text.
 */
import type { InstallProgress } from '@brenvik/shared-types';
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import type { ListedProvider } from '../../app/useProviders';
import { callProvider } from './callProvider';

type Phase = 'idle' | 'confirm' | 'installing';

/** Installs the provider's program with its maker's installer, after a second click. */
export function useProviderInstall(
  { id, installable, installed, authMethod }: ListedProvider,
  onInstalled: () => void,
) {
  const [phase, setPhase] = useState<Phase>('idle');
  const [progress, setProgress] = useState<InstallProgress>();
  const [error, setError] = useState<string>();
  useBridgeEvent(bridge.providers?.onInstallProgress, (told) => {
    if (phase === 'installing' && told.providerId === id) setProgress(told);
  });

  async function install(): Promise<void> {
    setPhase('installing');
    setProgress(undefined);
    setError(undefined);
    const answer = await callProvider(bridge.providers?.install?.(id), 'Install failed');
    // Set before the callback, because the help is undefined when idle and the caller's own text
    // can show again.
    setPhase('idle');
    if (answer.success) onInstalled();
    else setError(answer.error);
  }
  // The command is shown before it runs, so the user knows what the second click starts.
  const command = authMethod?.installCommand ? `: ${authMethod.installCommand}` : '';
  const help = {
    idle: undefined,
    confirm: `Runs the vendor's own installer${command}. It installs for your user only and asks for no admin password.`,
    installing: 'Installing…',
  }[phase];
  return {
    ...{ phase, progress, error, help, install },
    /** The row shows only the controls of the installer. */
    isShown: phase !== 'idle' || (installable === true && installed === false),
    ask: () => setPhase('confirm'),
    cancel: () => setPhase('idle'),
  };
}

export type ProviderInstall = ReturnType<typeof useProviderInstall>;
