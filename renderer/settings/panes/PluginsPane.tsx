/*
 * Lists the plugins with their status, setup steps and a test, one card for each. The list lives
 * in local state and is replaced as a whole, by a read or by the list that an action brings back.
 * Actions go through act(), which marks one of them as busy by its key. Notes about setup steps
 * and test outcomes are kept beside the list, so a new list does not erase them.
 */
import type { PluginInfo } from '@brenvik/shared-types';
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import { useState } from 'react';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
import { Keys } from '../../app/controls/Keys';
import { Switch } from '../../app/controls/Switch';
import { formatAgo } from '../../app/format';
import { formatShortcut } from '../../app/shortcuts';
import { useRepeated } from '../../app/useRepeated';
import { SettingsGroup, SettingsNote, SettingsRow } from '../SettingsRow';

/**
 * A literal through as const, so the tones keep their exact types for Chip and Dot.
 */
const STATUS = {
  unavailable: { label: 'Not available', tone: undefined },
  off: { label: 'Off', tone: undefined },
  setup: { label: 'Needs setup', tone: 'warn' },
  ready: { label: 'Ready', tone: 'success' },
} as const;

/**
 * The first match wins: a plugin that cannot run is "Not available" even if it is enabled, and one
 * that is off never asks for setup. Since every() is true for an empty list, a plugin without
 * permissions is ready as soon as it is on.
 */
function statusOf({ available, enabled, permissions }: PluginInfo) {
  if (!available) return STATUS.unavailable;
  if (!enabled) return STATUS.off;
  return permissions.every(({ granted }) => granted) ? STATUS.ready : STATUS.setup;
}

type Plugins = readonly PluginInfo[];
type Outcome = { readonly ok: boolean; readonly detail: string };
/**
 * The undefined in the value type makes a lookup admit that a key may have no entry yet.
 */
type Texts<T> = Readonly<Record<string, T | undefined>>;

/** Abilities that the assistant and the chats can be given. */
export function PluginsPane() {
  // Tells two empty lists apart: a bridge that offers no plugins at all, and one that answers with
  // none.
  const hasPlugins = Boolean(bridge.plugins?.list);
  // Undefined means not read yet and shows "Reading…"; an empty list means that the read is over.
  const [plugins, setPlugins] = useState<Plugins>();
  // Holds the plugin's id for its switch, and the id with ':test' or ':' and a permission for the
  // buttons. The suffix keeps the switch from looking busy while a test runs.
  const [busy, setBusy] = useState<string>();
  const [notes, setNotes] = useState<Texts<string>>({});
  const [outcomes, setOutcomes] = useState<Texts<Outcome>>({});

  // Promise.resolve gives a missing method the same path as a real answer. That case and a
  // rejected call both end with an empty list, so "Reading…" cannot stay for good.
  const read = () =>
    Promise.resolve(bridge.plugins?.list?.()).then(
      (list) => setPlugins(list ?? []),
      () => setPlugins([]),
    );
  useRepeated(read, undefined);

  async function act(key: string, work: () => Promise<void>) {
    setBusy(key);
    // The rejection is swallowed so that the busy mark is always cleared. Work whose failure
    // should be seen must turn it into state itself, as test() does.
    await work().catch(() => undefined);
    setBusy(undefined);
  }
  const toggle = ({ id, enabled }: PluginInfo) =>
    act(id, async () => {
      // Sends the opposite of the state that the card showed when it was clicked.
      const list = await bridge.plugins?.setEnabled?.(id, !enabled);
      if (list) setPlugins(list);
      // An outcome was found under the previous state and says nothing about the new one. The card
      // goes back to its last use.
      setOutcomes((before) => ({ ...before, [id]: undefined }));
    });
  const grant = (id: string, permission: string) =>
    act(`${id}:${permission}`, async () => {
      const answer = await bridge.plugins?.grant?.(id, permission);
      // The list and the detail are independent: an answer can grant nothing and still explain
      // what to do next.
      if (answer?.plugins) setPlugins(answer.plugins);
      // The note takes the place of the permission's own detail in the row, and stays until a
      // later answer brings another one.
      if (answer?.detail)
        setNotes((before) => ({ ...before, [`${id}:${permission}`]: answer.detail }));
    });
  const test = (id: string) =>
    act(`${id}:test`, async () => {
      // A failed call becomes an outcome with ok: false, so its message shows in the card in the
      // danger tone. The value may not be an Error, hence the fallback to the value itself.
      const answer = await Promise.resolve(bridge.plugins?.test?.(id)).catch((error) => ({
        ...{ ok: false, detail: String(error?.message ?? error), plugins: undefined },
      }));
      if (answer?.plugins) setPlugins(answer.plugins);
      // There is no answer only if the bridge has no test method; the card then stays as it is.
      if (answer) setOutcomes((before) => ({ ...before, [id]: answer }));
    });

  // An unavailable plugin shows just its head and the reason. Its abilities are listed even while
  // it is off, only fainter, but setup steps, examples and the test need it to be enabled as well.
  function card(plugin: PluginInfo) {
    const { id, name, blurb, uses, enabled, available, unavailable, abilities, tools } = plugin;
    const { permissions, examples, testable, lastUsed } = plugin;
    const { label, tone } = statusOf(plugin);
    const outcome = outcomes[id];
    // If formatAgo answers "now", the text would be "now ago", which the replacement turns into
    // "just now". Other answers keep their "ago".
    const used = lastUsed
      ? `Last used ${`${formatAgo(lastUsed.at)} ago`.replace('now ago', 'just now')} · ${lastUsed.tool}`
      : 'Not used yet this session.';
    return (
      <SettingsGroup key={id}>
        <SettingsRow title={name} help={uses ? `${blurb}\nUses ${uses}` : blurb}>
          <Chip tone={tone}>
            <Dot tone={tone} />
            {label}
          </Chip>
          <Switch
            label={`${enabled ? 'Turn off' : 'Turn on'} ${name}`}
            checked={enabled}
            disabled={!available}
            aria-disabled={busy === id || undefined}
            onChange={() => busy !== id && void toggle(plugin)}
          />
        </SettingsRow>
        {!available && <SettingsNote>{unavailable ?? 'It cannot run here.'}</SettingsNote>}
        {available && abilities.length > 0 && (
          <SettingsRow tall title="What it can do" tip={tools.join(', ')}>
            <div className="setting-chips">
              {abilities.map((ability) => (
                <Chip key={ability} className={enabled ? undefined : 'faint'}>
                  {ability}
                </Chip>
              ))}
            </div>
          </SettingsRow>
        )}
        {available && enabled && permissions.length > 0 && (
          <SettingsNote>
            Setup {permissions.filter(({ granted }) => granted).length}/{permissions.length}
          </SettingsNote>
        )}
        {available &&
          enabled &&
          permissions.map(({ id: permission, label: step, detail, granted, actionable }, index) => (
            <SettingsRow
              key={permission}
              title={`${granted ? '✓' : index + 1} ${step}`}
              help={notes[`${id}:${permission}`] ?? detail}
            >
              {!granted && actionable && (
                <Button
                  busy={busy === `${id}:${permission}` && 'Working…'}
                  onClick={() => void grant(id, permission)}
                >
                  Set it up
                </Button>
              )}
            </SettingsRow>
          ))}
        {available && enabled && examples.length > 0 && (
          <SettingsRow
            title="Ask the assistant"
            help={examples.map((text) => `“${text}”`).join('\n')}
          >
            <Keys>{formatShortcut(DEFAULT_SHORTCUTS['view.assistant'])}</Keys>
          </SettingsRow>
        )}
        {available && enabled && (
          <div className="setting">
            <div className="label tone" data-tone={outcome && (outcome.ok ? 'success' : 'danger')}>
              {outcome?.detail ?? used}
            </div>
            {testable && (
              <Button busy={busy === `${id}:test` && 'Checking…'} onClick={() => void test(id)}>
                Test it
              </Button>
            )}
          </div>
        )}
      </SettingsGroup>
    );
  }

  return (
    <>
      <SettingsGroup title="Capabilities">
        <SettingsRow
          title="Tools for the assistant and your chats"
          help="Each one adds tools the assistant and your chats can use. While a plugin is off its tools are not offered at all, so nothing is promised that cannot be done."
        >
          <Button onClick={() => void read()}>Refresh</Button>
        </SettingsRow>
        {!plugins && <SettingsNote>Reading…</SettingsNote>}
        {plugins?.length === 0 && (
          <SettingsNote>
            {hasPlugins
              ? 'Nothing to turn on in this build.'
              : 'Plugins are turned on in Brenvik on the computer itself.'}
          </SettingsNote>
        )}
      </SettingsGroup>
      {plugins?.map(card)}
    </>
  );
}
