/*
 * Runs the share store against a fake tunnel that remembers whether it is up, its visibility and
 * its open ports. Most tests compare two sides: what the page shows for a project, and what is
 * really open in the tunnel. A fixed answer given during a test replaces the fake's own, so that
 * call no longer changes the tunnel. The store is shared by all tests, and its paths recur, so a
 * preview left published would reach into the next one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { setRunnerState } from './runnerStore';
import {
  cancelPublish,
  getShareState,
  previewUrl,
  publish,
  setVisibility,
  subscribeShare,
  unpublish,
} from './shareStore';

type Tunnel = {
  isUp: boolean;
  visibility: string;
  ports: readonly number[];
  /**
   * Set when `remote.enable` itself opened the tunnel. The store then closes the whole tunnel with
   * the last port; otherwise it closes the port and leaves the tunnel up.
   */
  isForPreviews?: boolean;
};
type Options = { visibility: string; portAccess: { allowedPorts: readonly number[] } };

/** Remote access as the desktop process keeps it. */
function tunnelOf(state: Partial<Tunnel> = {}) {
  const tunnel: Tunnel = { isUp: false, visibility: 'private', ports: [], ...state };
  // Refuses a change while the tunnel is down, as an answer and not as an exception.
  const whileUp = (change: () => void) => {
    if (!tunnel.isUp) return { success: false, error: 'Remote control is not running' };
    change();
    return { success: true };
  };
  const fake = installFakeBridge({
    'remote.enable': ({ visibility, portAccess }: Options) => {
      // A tunnel that is already up ignores the visibility and ports sent here, so the store has
      // to set both in calls of their own.
      if (tunnel.isUp) return { success: true, alreadyEnabled: true };
      const ports = portAccess.allowedPorts;
      Object.assign(tunnel, { isUp: true, visibility, ports, isForPreviews: true });
      return { success: true };
    },
    'remote.disable': () => {
      Object.assign(tunnel, { isUp: false, ports: [] });
      return { success: true };
    },
    'remote.setVisibility': (visibility: string) =>
      whileUp(() => Object.assign(tunnel, { visibility })),
    'remote.setPortAccess': ({ allowedPorts }: Options['portAccess']) =>
      whileUp(() => Object.assign(tunnel, { ports: allowedPorts })),
    'remote.getStatus': () => ({
      enabled: tunnel.isUp,
      visibility: tunnel.visibility,
      portAccess: { mode: 'whitelist', allowedPorts: tunnel.ports },
      isForPreviews: tunnel.isForPreviews === true,
      tunnelUrl: tunnel.isUp ? 'https://gateway.example.com/join/k3m9xq2a' : null,
    }),
    'remote.getPairingInfo': () => ({ url: 'https://gateway.example.com/join/k3m9xq2a' }),
  });
  return { tunnel, ...fake };
}
const refuse = (error: string) => ({ success: false, error });

vi.stubGlobal('window', new EventTarget());
// The store lives as long as the page, so each test must leave nothing published.
beforeEach(() => subscribeShare(() => {}));

test('the first share opens the tunnel, the last one closes it', async () => {
  const { tunnel } = tunnelOf();
  // Both start together but take turns: the first opens the tunnel with 5173, the second finds it
  // up and adds 3000 to the ports it reads. Side by side, one list could overwrite the other.
  await Promise.all([publish('/tides', 5173, 'private'), publish('/harbour', 3000, 'private')]);
  expect(tunnel).toMatchObject({ isUp: true, visibility: 'private', ports: [5173, 3000] });
  expect(getShareState('/tides')).toMatchObject({
    url: 'https://preview-k3m9xq2a-5173.example.com/',
    busy: false,
  });

  await setVisibility('/tides', 'public');
  // There is one visibility for the tunnel, so the other published project shows the change as
  // well.
  expect(getShareState('/harbour').visibility).toBe('public');
  await unpublish('/tides');
  // Port 3000 is still in use, so only the list gets shorter. The next call empties it and ends
  // the tunnel.
  expect(tunnel).toMatchObject({ isUp: true, ports: [3000] });
  await unpublish('/harbour');
  expect(tunnel.isUp).toBe(false);
});

test('in a tunnel that was open before, a port opens only once the tunnel is private', async () => {
  const { tunnel, answer } = tunnelOf({ isUp: true, visibility: 'public' });
  answer('remote.setVisibility', refuse('The gateway does not answer.'));
  await publish('/tides', 5173, 'private');
  expect(getShareState('/tides')).toMatchObject({
    url: null,
    busy: false,
    error: 'The gateway does not answer.',
  });
  // The refusal came before the port was added, so nothing was reachable in the public tunnel.
  expect(tunnel.ports).toEqual([]);

  answer('remote.setVisibility', { success: true });
  await publish('/tides', 5173, 'private');
  await unpublish('/tides');
  // This tunnel was not opened for previews, so it outlives the last of them.
  expect(tunnel).toMatchObject({ isUp: true, ports: [] });
});

test('a change that the tunnel refused is not shown', async () => {
  const { answer } = tunnelOf();
  await publish('/tides', 5173, 'private');
  answer('remote.setVisibility', refuse('Not now.'));
  await setVisibility('/tides', 'public');
  expect(getShareState('/tides')).toMatchObject({ visibility: 'private', error: 'Not now.' });

  answer('remote.disable', refuse('Still connected.'));
  await unpublish('/tides');
  // The port is kept after a refusal, because the link still works and the next attempt must know
  // what to close.
  expect(getShareState('/tides')).toMatchObject({ port: 5173, error: 'Still connected.' });
  answer('remote.disable', { success: true });
  await unpublish('/tides');
  expect(getShareState('/tides')).toMatchObject({ url: null, port: null, error: null });
});

test('a cancelled or failed attempt leaves nothing open', async () => {
  const { tunnel, answer } = tunnelOf();
  // Cancels at a late moment, when the tunnel is already up. The attempt notices the abort
  // afterwards and closes the port itself, without writing to the state again.
  answer('remote.getPairingInfo', () => {
    cancelPublish('/tides');
    return { url: 'https://gateway.example.com/join/k3m9xq2a' };
  });
  await publish('/tides', 5173, 'private');
  expect(tunnel.isUp).toBe(false);
  expect(getShareState('/tides')).toMatchObject({ url: null, busy: false, error: null });

  // Without a pairing address there is no session code and so no link, and the tunnel opened for
  // it has to go down again.
  answer('remote.getPairingInfo', null);
  await publish('/tides', 5173, 'private');
  expect([tunnel.isUp, getShareState('/tides').error]).toEqual([
    false,
    'Tunnel is up but no session code came back.',
  ]);
});

test('a preview ends with the command behind it', async () => {
  const { tunnel } = tunnelOf();
  setRunnerState('/tides', { running: true });
  await publish('/tides', 5173, 'private');
  setRunnerState('/tides', { running: false });
  // The store unpublishes on its own when the run ends, and no promise reaches the test, so it has
  // to poll.
  await expect.poll(() => tunnel.isUp).toBe(false);
  expect(getShareState('/tides').url).toBeNull();
});

// "nowhere" cannot be parsed as an address, so both the https scheme and the domain are the
// defaults.
test('without a readable gateway address, previews have their usual domain', () => {
  expect(previewUrl('nowhere', 'k3m9xq2a', 80)).toBe(
    'https://preview-k3m9xq2a-80.brenvik.example/',
  );
});
