/*
 * Shows whether the memory tools are registered with two command line tools, and changes that with
 * one button for both. The status is read once on mount, and after that each successful answer
 * replaces it. The button text, the next action and the note all follow from that one state.
 */
import type { MemoryCliStatus } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { ask } from '../app/ask';
import { bridge } from '../app/bridge';
import { Button } from '../app/controls/Button';
import { SettingsError } from './SettingsError';
import { SettingsGroup, SettingsNote, SettingsRow } from './SettingsRow';

const registration = (isRegistered: boolean) => (isRegistered ? 'registered' : 'not registered');

/** Lets Claude Code and Codex use the notes of a project also outside Brenvik. */
export function MemoryCliSection() {
  const [status, setStatus] = useState<MemoryCliStatus>();
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  useEffect(() => {
    // If the call is absent or fails, the status stays unknown: the note is left out and the
    // button offers to register.
    bridge.memory?.cliStatus?.().then(setStatus, () => undefined);
  }, []);

  // One of the two is enough. With claude registered and codex not, the button says Unregister.
  const isRegistered = Boolean(status?.claude || status?.codex);
  async function toggle() {
    setBusy(true);
    setError(undefined);
    const call = isRegistered ? bridge.memory?.cliUnregister?.() : bridge.memory?.cliRegister?.();
    const answer = await ask(call, 'The configuration could not be changed.');
    // A failure keeps the former status, so the button offers the same action again.
    if (answer.success) setStatus(answer.status);
    else setError(answer.error);
    setBusy(false);
  }
  return (
    <SettingsGroup title="Terminal CLIs">
      <SettingsRow
        title="Memory tools in claude / codex"
        help="Registers the memory server in ~/.claude.json and ~/.codex/config.toml, and adds a usage note to the CLIs' global memory files (~/.claude/CLAUDE.md, ~/.codex/AGENTS.md) so every session searches memory before working and writes back what it learns. Each session picks the vault of the project it runs in."
      >
        <Button busy={isBusy && 'Working…'} onClick={() => void toggle()}>
          {isRegistered ? 'Unregister' : 'Register'}
        </Button>
      </SettingsRow>
      {status && (
        <SettingsNote>
          claude: {registration(status.claude)} · codex: {registration(status.codex)}
        </SettingsNote>
      )}
      <SettingsError message={error} />
    </SettingsGroup>
  );
}
