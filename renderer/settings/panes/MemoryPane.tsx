/*
 * Controls the shared memory: whether it is on, where its notes are kept and what it learns from.
 * The shown values come from the shared settings, and changes go through changeMemory, which
 * rebuilds the whole memory record. Moving the notes is the one change with work before the save,
 * so it has its own busy and error state. With memory off, only its main switch and a possible
 * error remain.
 */
import type { MemorySettings } from '@brenvik/shared-types';
import { useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Switch } from '../../app/controls/Switch';
import { getSettingsOnce, updateSettings, useSettings } from '../../app/settings';
import { MemoryCliSection } from '../MemoryCliSection';
import { SettingsError } from '../SettingsError';
import { SettingsGroup, SettingsRow } from '../SettingsRow';

/** The record is saved whole, so a change is applied to its latest state. */
async function changeMemory(change: (now: MemorySettings) => MemorySettings): Promise<void> {
  // Asked for when the change is made, not taken from the last render. A switch flipped shortly
  // after another would otherwise write back an old record and undo the first change.
  const settings = await getSettingsOnce();
  // Without a saved record the change starts from an empty one, so each callback must cope with
  // missing fields.
  await updateSettings({ memory: change(settings?.memory ?? {}) });
}
/**
 * Sources are nested one level deeper and need their own spread. With { chat: false } saved,
 * passing { agents: false } gives { chat: false, agents: false }; spreading only the outer record
 * would lose chat.
 */
const changeSource = (source: MemorySettings['sources']) =>
  changeMemory((now) => ({ ...now, sources: { ...now.sources, ...source } }));

export function MemoryPane() {
  // Nothing is filled in here, so the comparisons further down set the defaults. Tests with !==
  // false make memory, chat and agent runs on when unset; tests with === true make project storage
  // and external sessions off.
  const { enabled, storeInProject, sources } = useSettings().settings?.memory ?? {};
  const [isMoving, setMoving] = useState(false);
  const [error, setError] = useState<string>();

  /** The setting changes only when the notes could be moved. */
  async function moveNotes(toProject: boolean) {
    // A second flip during a move is dropped, so two moves in opposite directions cannot overlap.
    if (isMoving) return;
    setMoving(true);
    setError(undefined);
    // A bridge without migrate has nothing to move, which counts as success, and the setting is
    // still saved.
    const moved = bridge.memory?.migrate
      ? await ask(bridge.memory.migrate(toProject), 'The notes could not be moved.')
      : { success: true as const };
    // The move is awaited before the save. After a failure the saved value is unchanged, so the
    // switch keeps its old position and the error appears below it.
    if (moved.success) await changeMemory((now) => ({ ...now, storeInProject: toProject }));
    else setError(moved.error);
    setMoving(false);
  }

  return (
    <>
      <SettingsGroup title="Shared memory vault">
        <SettingsRow
          title="Memory"
          help="Agents write what they learn to a per-project vault of markdown notes; every later session — Claude, Codex, or GLM — starts already knowing it."
        >
          <Switch
            label="Memory"
            checked={enabled !== false}
            onChange={(isOn) => void changeMemory((now) => ({ ...now, enabled: isOn }))}
          />
        </SettingsRow>
        {enabled !== false && (
          <SettingsRow
            title="Store in project"
            help="Keep the vault at <project>/.brenvik/memory so it can be committed and shared with the team. Off keeps it on this machine under ~/.brenvik. Existing notes are moved when you flip this."
          >
            <Switch
              label="Store in project"
              checked={storeInProject === true}
              aria-disabled={isMoving || undefined}
              onChange={(isOn) => void moveNotes(isOn)}
            />
          </SettingsRow>
        )}
        <SettingsError message={error} />
      </SettingsGroup>
      {enabled !== false && <MemoryCliSection />}
      {enabled !== false && (
        <SettingsGroup title="Learns from">
          <SettingsRow
            title="Chat"
            help="Mine finished chat turns for decisions, gotchas, and conventions."
          >
            <Switch
              label="Learn from chat"
              checked={sources?.chat !== false}
              onChange={(chat) => void changeSource({ chat })}
            />
          </SettingsRow>
          <SettingsRow title="Agent runs" help="Mine long-running agent sessions the same way.">
            <Switch
              label="Learn from agent runs"
              checked={sources?.agents !== false}
              onChange={(agents) => void changeSource({ agents })}
            />
          </SettingsRow>
          <SettingsRow
            title="External CLI sessions"
            help="Watch claude and codex sessions run outside Brenvik (same projects) and learn from those too. Off by default. Recent sessions are swept in when it turns on."
          >
            <Switch
              label="Learn from external CLI sessions"
              checked={sources?.externalClis === true}
              onChange={(externalClis) => void changeSource({ externalClis })}
            />
          </SettingsRow>
        </SettingsGroup>
      )}
    </>
  );
}
