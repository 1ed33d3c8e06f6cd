import type { RemoteVisibility } from '@brenvik/shared-types';
import { createTurns } from '@brenvik/shared-types/in-turn';
import { failure, messageOf, type Result } from '@brenvik/shared-types/result';
import { bridge } from '../../app/bridge';
import { createStore, useStore } from '../../app/store';
import { runningProjects, subscribeRunner } from './runnerStore';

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
export const PREVIEW_DOMAIN = 'brenvik.example';

/** By project path. */
const shares = createStore<ReadonlyMap<string, ShareState>>(new Map(), followRuns);

export const subscribeShare = shares.subscribe;
export const useShareState = (projectPath: string) => useStore(shares).get(projectPath) ?? UNSHARED;

export const getShareState = (projectPath: string) =>
  shares.snapshot().get(projectPath) ?? UNSHARED;
export function setShareState(projectPath: string, patch: Partial<ShareState>): void {
  const next = { ...getShareState(projectPath), ...patch };
  shares.set(new Map(shares.snapshot()).set(projectPath, next));
}

/** This page has turned remote access on, so it turns it off after the last share. */
let tunnelStartedHere = false;
const attempts = new Map<string, AbortController>();

/** There is one tunnel for all projects: each change waits for the one before. */
const inTurn = createTurns();

const answerOf = async <T extends object>(call: Promise<Result<T>> | undefined) =>
  (await call?.catch((error: unknown) => failure(messageOf(error)))) ?? failure(NO_TUNNEL);

/** The ports of all published projects, or of all but one. */
export function sharedPorts(exceptPath?: string): number[] {
  const ports = [...shares.snapshot()].map(([path, { url, port }]) =>
    url && path !== exceptPath ? port : null,
  );
  return ports.filter((port) => port !== null);
}
const whitelist = (allowedPorts: readonly number[]) =>
  ({ mode: 'whitelist', allowedPorts }) as const;

/** The pairing address ends with "/join/" and the session code. The previews are on the same gateway. */
export function previewUrl(pairingUrl: string, code: string, port: number): string {
  const gateway = URL.canParse(pairingUrl) ? new URL(pairingUrl) : undefined;
  const domain = gateway?.host.replace(/^gateway\./, '') || PREVIEW_DOMAIN;
  // A gateway on this machine has no certificate.
  const scheme = gateway?.protocol === 'http:' ? 'http' : 'https';
  return `${scheme}://preview-${code}-${port}.${domain}/`;
}

/** Lets the tunnel reach the published ports and no other. */
export async function syncPortAccess(ports: readonly number[] = sharedPorts()): Promise<Result> {
  const answer = await answerOf(bridge.remote?.setPortAccess?.(whitelist(ports)));
  if (answer.success) return answer;
  // Without a tunnel nothing is open.
  const status = await bridge.remote?.getStatus?.().catch(() => undefined);
  return status?.enabled === false ? { success: true } : answer;
}

/** Closes the tunnel, or single ports, that the published projects (or all but one) no longer need. */
async function closeUnused(exceptPath?: string): Promise<Result> {
  const ports = sharedPorts(exceptPath);
  if (!tunnelStartedHere || ports.length > 0) return syncPortAccess(ports);
  const answer = await answerOf(bridge.remote?.disable?.());
  if (answer.success) tunnelStartedHere = false;
  return answer;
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
    signal.throwIfAborted();
    const policy = whitelist([...sharedPorts(path), port]);
    const opened = await answerOf(bridge.remote?.setPortAccess?.(policy));
    if (!opened.success) return opened;
    signal.throwIfAborted();
  }
  const pairing = await bridge.remote?.getPairingInfo?.();
  const code = /\/join\/([a-z\d]{6,})$/i.exec(pairing?.url ?? '')?.[1];
  if (!pairing || !code) return failure('Tunnel is up but no session code came back.');
  return { success: true, url: previewUrl(pairing.url, code, port) };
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
    const portAccess = whitelist([...sharedPorts(path), port]);
    const enabled = await answerOf(bridge.remote?.enable?.({ visibility, portAccess }));
    if (!enabled.success) return settle({ error: enabled.error || NO_TUNNEL });
    if (!enabled.alreadyEnabled) tunnelStartedHere = true;

    const preview = { path, port, visibility, signal };
    const opened = await answerOf(openPreview(preview, enabled.alreadyEnabled === true));
    if (opened.success && !signal.aborted) {
      settle({ url: opened.url, port });
      showVisibility(path, visibility);
    } else {
      await closeUnused();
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
  const answer = await inTurn(() => closeUnused(path));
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

/** Ends a preview when its command ends, also for projects that are not on screen. */
async function followRuns(): Promise<void> {
  let before = runningProjects();
  subscribeRunner(() => {
    const now = runningProjects();
    const ended = before.filter((path) => !now.includes(path));
    before = now;
    for (const path of ended) {
      const { url, busy } = getShareState(path);
      if (url && !busy) void unpublish(path);
      if (!url && busy) cancelPublish(path);
    }
  });
}
