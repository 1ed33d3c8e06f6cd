import type { RemoteVisibility } from '@brenvik/shared-types';
import { createTurns } from '@brenvik/shared-types/in-turn';
import { failure, messageOf, type Result } from '@brenvik/shared-types/result';
import { bridge } from '../../app/bridge';
import { createStore, useStore } from '../../app/store';
import { getRunnerState, runningProjects, setRunnerState, subscribeRunner } from './runnerStore';

interface ShareState {
  /** The published link. */
  readonly url: string | null;
  /** The published local port. */
  readonly port: number | null;
  readonly visibility: RemoteVisibility;
  readonly busy: boolean;
  readonly error: string | null;
}
const UNSHARED: ShareState = {
  url: null,
  port: null,
  visibility: 'private',
  busy: false,
  error: null,
};
const NO_TUNNEL = 'Could not start the tunnel.';
/** The domain of public previews, unless the gateway has another address. */
const PREVIEW_DOMAIN = 'brenvik.example';
/** The published ports, for this page after a reload. */
const KEPT = 'brenvik-shared-ports';

/** By project path. The desktop process knows what is open, and this is what it has said. */
const shares = createStore<ReadonlyMap<string, ShareState>>(new Map(), connect);

export const subscribeShare = shares.subscribe;
export const useShareState = (projectPath: string) => useStore(shares).get(projectPath) ?? UNSHARED;

export const getShareState = (projectPath: string) =>
  shares.snapshot().get(projectPath) ?? UNSHARED;
function setShareState(projectPath: string, patch: Partial<ShareState>): void {
  const next = { ...getShareState(projectPath), ...patch };
  shares.set(new Map(shares.snapshot()).set(projectPath, next));
  const published = [...shares.snapshot()].filter(([, { url }]) => url);
  const ports = published.map(([path, { port }]) => [path, port]);
  globalThis.sessionStorage?.setItem(KEPT, JSON.stringify(ports));
}

/** The server that shows the previews. Null when there is none. */
const server = createStore<string | null>(PREVIEW_DOMAIN);
export const usePreviewServer = () => useStore(server);

const attempts = new Map<string, AbortController>();

/** There is one tunnel for all projects: each change waits for the one before. */
const inTurn = createTurns();

const answerOf = async <T extends object>(call: Promise<Result<T>> | undefined) =>
  (await call?.catch((error: unknown) => failure(messageOf(error)))) ?? failure(NO_TUNNEL);
const tunnelNow = async () => bridge.remote?.getStatus?.().catch(() => undefined);

const whitelist = (allowedPorts: readonly number[]) =>
  ({ mode: 'whitelist', allowedPorts: [...new Set(allowedPorts)] }) as const;

/** The pairing address ends with "/join/" and the session code. The previews are on the same gateway. */
export function previewUrl(pairingUrl: string, code: string, port: number): string {
  const gateway = URL.canParse(pairingUrl) ? new URL(pairingUrl) : undefined;
  // A number has no names below it.
  const host = gateway?.host.replace(/^127\.0\.0\.1\b/, 'localhost').replace(/^gateway\./, '');
  // A gateway on this machine has no certificate.
  const scheme = gateway?.protocol === 'http:' ? 'http' : 'https';
  return `${scheme}://preview-${code}-${port}.${host || PREVIEW_DOMAIN}/`;
}
const codeOf = (pairingUrl = '') => /\/join\/([a-z\d]{6,})$/i.exec(pairingUrl)?.[1];

/** Closes one port, and the whole tunnel when it was opened for previews alone. Other windows may have published, too. */
async function closePort(port: number | null): Promise<Result> {
  const status = await tunnelNow();
  // Without a tunnel nothing is open.
  if (status?.enabled === false) return { success: true };
  const open = status?.portAccess?.allowedPorts ?? [];
  const rest = open.filter((one) => one !== port);
  if (rest.length > 0) return answerOf(bridge.remote?.setPortAccess?.(whitelist(rest)));
  if (status?.isForPreviews) return answerOf(bridge.remote?.disable?.());
  const closed = await answerOf(bridge.remote?.setPortAccess?.(whitelist([])));
  return closed.success ? answerOf(bridge.remote?.setVisibility?.('private')) : closed;
}

function showVisibility(projectPath: string, visibility: RemoteVisibility): void {
  for (const [path, { url }] of shares.snapshot())
    if (url || path === projectPath) setShareState(path, { visibility });
}

async function changeVisibility(projectPath: string, visibility: RemoteVisibility) {
  const answer = await answerOf(bridge.remote?.setVisibility?.(visibility));
  if (answer.success) showVisibility(projectPath, visibility);
  return answer;
}

interface Preview {
  readonly path: string;
  readonly port: number;
  readonly visibility: RemoteVisibility;
  readonly signal: AbortSignal;
}

/** Opens the port in the tunnel, which may have been open before for other projects or for a phone. */
async function openPreview(
  { path, port, visibility, signal }: Preview,
  wasUp: boolean,
): Promise<Result<{ url: string }>> {
  signal.throwIfAborted();
  if (wasUp) {
    // In this order, because in a public tunnel an open port is open to everyone.
    const changed = await changeVisibility(path, visibility);
    if (!changed.success) return changed;
    const open = (await tunnelNow())?.portAccess?.allowedPorts ?? [];
    signal.throwIfAborted();
    const opened = await answerOf(bridge.remote?.setPortAccess?.(whitelist([...open, port])));
    if (!opened.success) return opened;
    signal.throwIfAborted();
  }
  const pairing = await bridge.remote?.getPairingInfo?.();
  const code = codeOf(pairing?.url);
  if (pairing && code) return { success: true, url: previewUrl(pairing.url, code, port) };
  const status = await tunnelNow();
  return failure(status?.problem || 'Tunnel is up but no session code came back.');
}

export async function publish(path: string, port: number, visibility: RemoteVisibility) {
  attempts.get(path)?.abort();
  const attempt = new AbortController();
  attempts.set(path, attempt);
  const { signal } = attempt;
  const settle = (patch: Partial<ShareState>) =>
    signal.aborted || setShareState(path, { busy: false, ...patch });
  setShareState(path, { busy: true, error: null });

  await inTurn(async () => {
    if (signal.aborted) return;
    const portAccess = whitelist([port]);
    const enabled = await answerOf(bridge.remote?.enable?.({ visibility, portAccess }));
    if (!enabled.success) return settle({ error: enabled.error || NO_TUNNEL });

    const preview = { path, port, visibility, signal };
    const opened = await answerOf(openPreview(preview, enabled.alreadyEnabled === true));
    if (opened.success && !signal.aborted) {
      settle({ url: opened.url, port });
      showVisibility(path, visibility);
    } else {
      await closePort(port);
      settle({ error: opened.success ? null : opened.error });
    }
  });
}

/** The attempt itself closes what it has already opened. */
export function cancelPublish(path: string): void {
  attempts.get(path)?.abort();
  setShareState(path, { busy: false, error: null });
}

export async function unpublish(path: string): Promise<void> {
  setShareState(path, { busy: true, error: null });
  const answer = await inTurn(() => closePort(getShareState(path).port));
  // When closing fails, the link still works.
  const closed = answer.success ? { url: null, port: null } : { error: answer.error };
  setShareState(path, { busy: false, ...closed });
}

/** Changes the visibility for all projects, because they share the tunnel. */
export async function setVisibility(path: string, visibility: RemoteVisibility): Promise<void> {
  setShareState(path, { error: null });
  const answer = await inTurn(() => changeVisibility(path, visibility));
  if (!answer.success) setShareState(path, { error: answer.error });
}

const portOf = (url: string | null) => (url && URL.canParse(url) ? Number(new URL(url).port) : 0);

/** Another window may have published or ended a preview, or remote access was turned off. */
async function look(): Promise<void> {
  const status = await tunnelNow();
  if (!status) return;
  const { enabled, tunnelUrl, portAccess, visibility, problem } = status;
  if (status.server !== undefined) server.set(status.server);
  const code = codeOf(tunnelUrl ?? '');
  for (const path of new Set([...shares.snapshot().keys(), ...runningProjects()])) {
    const { busy, url, port } = getShareState(path);
    const own = port ?? portOf(getRunnerState(path).url);
    if (busy) continue;
    if (enabled && tunnelUrl && code && own && portAccess?.allowedPorts.includes(own)) {
      setShareState(path, { url: previewUrl(tunnelUrl, code, own), port: own, visibility });
    } else if (url) {
      setShareState(path, { url: null, port: null, error: problem });
    }
  }
}

/** After a reload the page does not know yet whether the command behind a preview still runs. */
async function resume(path: string, port: number): Promise<void> {
  const run = await bridge.projectRunner?.status?.(path).catch(() => undefined);
  if (!run?.running) return void inTurn(() => closePort(port));
  setRunnerState(path, { running: true, startedAt: run.startedAt ?? null, url: run.url ?? null });
}

async function connect(): Promise<void> {
  let before = runningProjects();
  subscribeRunner(() => {
    const now = runningProjects();
    const ended = before.filter((path) => !now.includes(path));
    const hasBegun = now.some((path) => !before.includes(path));
    before = now;
    if (hasBegun) void inTurn(look);
    // A preview ends with its command, also for projects that are not on screen.
    for (const path of ended) {
      const { url, busy } = getShareState(path);
      if (url && !busy) void unpublish(path);
      if (!url && busy) cancelPublish(path);
    }
  });
  bridge.remote?.onTunnelStatus?.(() => void inTurn(look));
  const kept: [path: string, port: number][] = JSON.parse(
    globalThis.sessionStorage?.getItem(KEPT) ?? '[]',
  );
  for (const [path, port] of kept) void resume(path, port);
  await inTurn(look);
}
