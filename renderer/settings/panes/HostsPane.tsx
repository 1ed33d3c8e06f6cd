/*
 * Shows the hosts of the account, the remote access of this computer and the cloud host, and lets
 * the user change them. Two readers fill the local state, on useRepeated's schedule and whenever
 * the tunnel status changes. Actions on remote access, hosts and the cloud go through one runner,
 * which blocks a second action and reads both again before it lets go. Bridge methods are called
 * as optional, so the pane also renders where the bridge has no remote part.
 */
import type { AccountHostRow, AccountHostsView, RemoteStatus } from '@brenvik/shared-types';
import type { Result } from '@brenvik/shared-types/result';
import { useState } from 'react';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { Button } from '../../app/controls/Button';
import { Switch } from '../../app/controls/Switch';
import { useSettings } from '../../app/settings';
import { useBridgeEvent } from '../../app/useBridgeEvent';
import { useRepeated } from '../../app/useRepeated';
import { isWebMode } from '../../app/webMode';
import { HOST_KIND_LABELS, WEB_APP_ADDRESS } from '../choices';
import { SettingsError } from '../SettingsError';
import { SettingsGroup, SettingsNote, SettingsRow } from '../SettingsRow';

/**
 * Used when a call gives no message of its own.
 */
const FAILED = 'That did not work — try again.';

/**
 * An online host never shows a time: the last-seen text is used only for one that is offline.
 * Without a lastSeenAt that reads "not seen yet", and a kind without a label is called "Host".
 */
function hostHelp({ kind, online, lastSeenAt }: AccountHostRow): string {
  const seen = lastSeenAt ? `last seen ${new Date(lastSeenAt).toLocaleString()}` : 'not seen yet';
  return `${HOST_KIND_LABELS[kind] ?? 'Host'} · ${online ? 'online' : seen}`;
}

/**
 * The texts go from off, through on with a problem, to on and reachable. The default argument
 * covers a status that has not been read, which then counts as off.
 */
function remoteHelp({ enabled, visibility, server, problem }: Partial<RemoteStatus> = {}): string {
  // A server that is null or undefined falls back to the web app address here. Only null means
  // that a server of one's own is needed, which is why the branch below compares with null and
  // does not use this value.
  const where = server ?? WEB_APP_ADDRESS;
  if (!enabled) {
    return server === null
      ? "Open this computer's projects from your phone or a browser, signed in as you. It needs a server of your own."
      : `Open this computer's projects from ${where} or your phone, signed in as you. Only your account can reach it.`;
  }
  // A problem wins over the visibility, since who may reach the computer does not matter while
  // nobody can.
  if (problem) return `On, but this computer cannot be reached now. ${problem}`;
  const reach =
    visibility === 'public'
      ? 'While you share a preview, everyone who has its link can reach that preview.'
      : 'Only your account can reach it.';
  return `On: open this computer from ${where} or your phone, signed in as you. ${reach}`;
}

/** The computers of the account, and the remote access to this one. */
export function HostsPane() {
  const { settings } = useSettings();
  // Undefined until the first list arrives; note() shows "Loading…" for that.
  const [view, setView] = useState<AccountHostsView>();
  // Kept apart from view, because a list that was read once stays in view when a later read fails.
  const [isUnavailable, setUnavailable] = useState(false);
  // While this is undefined the row shows "…" in place of a switch, so no position is claimed
  // before the status is known.
  const [remote, setRemote] = useState<Partial<RemoteStatus>>();
  /** The position of the switch until the desktop process has saved it. */
  const [keepsAwake, setKeepsAwake] = useState<boolean>();
  // The key of the action under way: 'remote', 'cloud' or 'forget:' with the host's id. The button
  // with the same key shows its busy text, and the other action buttons are disabled.
  const [running, setRunning] = useState<string>();
  const [error, setError] = useState<string>();

  async function readStatus() {
    // If remote or getStatus is missing, the optional chain stops before catch and gives
    // undefined, the same as a rejected call. Both bring back the "…" of the row.
    setRemote(await bridge.remote?.getStatus?.().catch(() => undefined));
  }
  async function readHosts() {
    const answer = await bridge.remote?.listHosts?.().catch(() => undefined);
    // A missing answer marks the list as unavailable, and the next good one clears the mark again.
    setUnavailable(!answer);
    if (answer) setView(answer);
    // An answer can carry hosts and an error together, so both are kept. A read without an error
    // leaves the shown message alone; otherwise it would wipe the error of the action that has
    // just failed.
    if (answer?.error) setError(answer.error);
  }
  // Both readers catch their own rejections, so Promise.all cannot fail here.
  useRepeated(() => Promise.all([readStatus(), readHosts()]), undefined);
  useBridgeEvent(bridge.remote?.onTunnelStatus, () => {
    void readStatus();
    void readHosts();
  });

  /** One action at a time. Afterwards, the pane shows what the desktop process says. */
  async function run(key: string, call: () => Promise<Result> | undefined) {
    // The guard belongs here as well as in the buttons, because two clicks can come before the
    // disabled state is drawn.
    if (running) return;
    setRunning(key);
    setError(undefined);
    const answer = await ask(call(), FAILED);
    if (!answer.success) setError(answer.error || FAILED);
    // The key is held until both reads are done. Released earlier, the buttons would be usable
    // while the pane still shows the state from before the action.
    await Promise.all([readStatus(), readHosts()]);
    setRunning(undefined);
  }
  function switchRemote(isOn: boolean) {
    // This check has to come before the optimistic change. Without it the switch would flip
    // although run() refuses the call.
    if (running) return;
    // Flips the switch at once and keeps the other fields of the status. The read at the end of
    // run() replaces this guess, so a failed call puts the switch back.
    setRemote({ ...remote, enabled: isOn });
    void run('remote', () =>
      isOn ? bridge.remote?.enable?.({ visibility: 'private' }) : bridge.remote?.disable?.(),
    );
  }
  // Stands outside run(), so it neither waits for another action nor blocks one.
  async function switchKeepAwake(isOn: boolean) {
    setKeepsAwake(isOn);
    const answer = await bridge.remote?.setKeepAwake?.(isOn).catch(() => undefined);
    if (answer?.success) return;
    // Dropping the local position brings back the saved setting, where everything but false counts
    // as on. A missing bridge method ends here too, since its answer is undefined.
    setKeepsAwake(undefined);
    // A message that is already shown is kept, as it may say more than the general one.
    setError((before) => before ?? FAILED);
  }
  async function openWebApp() {
    const answer = await ask(bridge.remote?.openWebApp?.(), FAILED);
    setError(answer.success ? undefined : answer.error);
  }

  // A cloud that is undefined hides the cloud section, while null shows the row that creates a
  // host. The check must stay a comparison with undefined.
  const { signedIn, hosts = [], cloud } = view ?? {};
  /** In place of the rows of the hosts. */
  function note(): string | undefined {
    // The order matters. Web mode comes first whatever was read, then a failed read, then one that
    // is still running; only after these does an empty list mean that there are no hosts.
    if (isWebMode()) return 'Go to another computer with “Change computer…” in the account menu.';
    if (isUnavailable) return 'Your hosts are listed where you signed in on the web.';
    if (!view) return 'Loading…';
    // An incomplete list says nothing about what is missing.
    if (hosts.length > 0 || view.error) return undefined;
    if (!signedIn) return 'Sign in to see your hosts.';
    // The cloud host is mentioned only if its section is shown further down.
    const cloudToo = cloud === undefined ? '' : ', or start a cloud host below';
    return `No hosts yet. Turn on remote access on a computer${cloudToo}.`;
  }
  const shownNote = note();
  // Any state other than 'running' is shown as asleep, and the button then sends 'wake' instead of
  // 'sleep'.
  const isRunning = cloud?.state === 'running';
  return (
    <>
      {signedIn && !isUnavailable && (
        <SettingsGroup>
          <SettingsRow title="Remote access for this computer" help={remoteHelp(remote)}>
            {remote ? (
              <Switch
                label="Remote access for this computer"
                checked={remote.enabled === true}
                aria-disabled={!!running || undefined}
                onChange={switchRemote}
              />
            ) : (
              '…'
            )}
          </SettingsRow>
        </SettingsGroup>
      )}
      <SettingsGroup>
        {shownNote && <SettingsNote>{shownNote}</SettingsNote>}
        {!isUnavailable &&
          hosts.map((host) => (
            <SettingsRow
              key={host.hostId}
              title={host.thisMachine ? `${host.name} (this computer)` : host.name}
              help={hostHelp(host)}
            >
              {!host.thisMachine && (
                <Button
                  aria-label={`Remove ${host.name}`}
                  busy={running === `forget:${host.hostId}` && 'Removing…'}
                  disabled={!!running && running !== `forget:${host.hostId}`}
                  onClick={() =>
                    void run(`forget:${host.hostId}`, () =>
                      bridge.remote?.forgetHost?.(host.hostId),
                    )
                  }
                >
                  Remove
                </Button>
              )}
            </SettingsRow>
          ))}
        {signedIn && (
          <>
            <SettingsRow
              title="Stay awake for remote access"
              help="While remote access is on, this computer does not go to sleep on its own, so your phone and browsers can reach it. Closing the lid still sleeps it."
            >
              <Switch
                label="Stay awake for remote access"
                checked={keepsAwake ?? settings?.remoteKeepAwake !== false}
                onChange={(isOn) => void switchKeepAwake(isOn)}
              />
            </SettingsRow>
            <SettingsRow
              title="Open in the browser"
              help="Opens Brenvik in your browser, signed in as you and on this computer."
            >
              <Button onClick={() => void openWebApp()}>Open</Button>
            </SettingsRow>
          </>
        )}
        <SettingsError message={error} />
      </SettingsGroup>
      {signedIn && cloud !== undefined && (
        <SettingsGroup title="Cloud host">
          {cloud ? (
            <SettingsRow
              title={isRunning ? 'Running' : 'Asleep'}
              help={cloud.minutes === undefined ? undefined : `${cloud.minutes} minutes this month`}
            >
              <Button
                busy={running === 'cloud' && '…'}
                disabled={!!running && running !== 'cloud'}
                onClick={() =>
                  void run('cloud', () => bridge.remote?.cloudHost?.(isRunning ? 'sleep' : 'wake'))
                }
              >
                {isRunning ? 'Put to sleep' : 'Start'}
              </Button>
            </SettingsRow>
          ) : (
            <SettingsRow
              title="Cloud host"
              help="Runs your projects and agents while your computers are off."
            >
              <Button
                busy={running === 'cloud' && 'Creating…'}
                disabled={!!running && running !== 'cloud'}
                onClick={() => void run('cloud', () => bridge.remote?.cloudHost?.('create'))}
              >
                Create
              </Button>
            </SettingsRow>
          )}
        </SettingsGroup>
      )}
    </>
  );
}
