import { createHmac, randomBytes, randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { release } from 'node:os';
import { basename, join } from 'node:path';
import { fieldsOf } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { ensureDirectories, loadSettings, PRIVATE_FILE, writeFileWholeSync } from '@brenvik/state';
import { STATE_DIR } from '../stateDir';
import { appVersion, isPackaged } from '../version';
import { onCompanionTracked, onWindowTracked } from '../windowManager';
import { redactText } from './redactText';
import { requestService } from './serviceRequest';

const FIRST_FLUSH_MS = 15_000;
const FLUSH_MS = 120_000;
const MAX_QUEUE = 1000;
const MAX_BATCH = 200;
const ERROR_BUDGET = 30;
const QUIT_REQUEST_MS = 2500;
const QUIT_WAIT_MS = 3000;

export type ErrorSource =
  'main' | 'main-rejection' | 'renderer' | 'renderer-rejection' | 'renderer-crash';
type Properties = Readonly<Record<string, unknown>>;
interface UsageEvent {
  readonly name: string;
  readonly at: number;
  readonly props?: Properties;
}

const sessionId = randomUUID();
const reportedErrors = new Set<string>();
let deviceId = '';
let projectKey = '';
let getToken = (): string => '';
let isOnAtService = true;
let queue: readonly UsageEvent[] = [];
let flight: Promise<void> | undefined;
let timer: NodeJS.Timeout | undefined;
let lastFocusFlush = 0;

/** A random value of this installation. If it cannot be stored, it is valid for this run. */
function keptValue(name: string, form: RegExp, make: () => string): string {
  const path = join(STATE_DIR, name);
  try {
    const kept = readFileSync(path, 'utf8').trim();
    if (form.test(kept)) return kept;
  } catch {
    // The first start.
  }
  const made = make();
  try {
    ensureDirectories(STATE_DIR);
    writeFileWholeSync(path, made, PRIVATE_FILE);
  } catch {
    // The next start creates another one.
  }
  return made;
}

function isOn(): boolean {
  const { BRENVIK_DEV, BRENVIK_API_URL, BRENVIK_TELEMETRY } = process.env;
  if (BRENVIK_DEV === '1' && !BRENVIK_API_URL && BRENVIK_TELEMETRY !== '1') return false;
  if (!isOnAtService) return false;
  try {
    return loadSettings(STATE_DIR).shareUsageData !== false;
  } catch {
    return true;
  }
}

/** Only numbers, flags and short texts are sent. */
function cleanValue(value: unknown): unknown {
  if (typeof value === 'number') {
    return Number.isFinite(value) ? Math.round(value * 100) / 100 : undefined;
  }
  if (typeof value === 'string') return value.slice(0, 80);
  return typeof value === 'boolean' || value === null ? value : undefined;
}

function cleanProperties(properties: Properties = {}): Properties | undefined {
  const kept = Object.entries(properties)
    .map(([key, value]) => [key, cleanValue(value)] as const)
    .filter(([key, value]) => value !== undefined && /^[a-z]\w{0,39}$/i.test(key));
  return kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

export function track(name: string, properties?: Properties): void {
  if (!/^[a-z][a-z\d_.:-]{1,63}$/.test(name) || !isOn()) return;
  const props = cleanProperties(properties);
  queue = [...queue, { name, at: Date.now(), ...(props && { props }) }].slice(-MAX_QUEUE);
}

/** Pages may only send their own events, without texts. */
export function trackFromRenderer(name: string, properties?: Properties): void {
  if (!/^ui\.[a-z\d_.:-]{1,60}$/.test(name)) return;
  const plain = Object.entries(properties ?? {}).filter(([, value]) =>
    ['number', 'boolean'].includes(typeof value),
  );
  track(name, Object.fromEntries(plain));
}

/** The name of the program in a command line, without its folder and its arguments. */
export function programOf(command: unknown): string | undefined {
  const words = typeof command === 'string' ? command.trim().split(/\s+/) : [];
  const first = words.find((word) => !/^([A-Za-z_]\w*=.*|env|sudo)$/.test(word));
  const program = basename(first ?? '');
  return /^[\w.+-]{1,32}$/.test(program) ? program : undefined;
}

/** An id for a project that is the same in all reports of this installation and does not reveal the path. */
export function projectRef(projectPath: unknown): string | undefined {
  if (typeof projectPath !== 'string' || !projectPath) return undefined;
  const makeKey = () => randomBytes(32).toString('hex');
  projectKey ||= keptValue('telemetry-key', /^[\da-f]{64}$/, makeKey);
  return createHmac('sha256', projectKey).update(projectPath).digest('hex').slice(0, 12);
}

/** The events of the workspace's feed that are counted. */
const FEED_EVENTS: Readonly<Record<string, (event: Properties) => readonly [string, Properties?]>> =
  {
    'terminal-opened': () => ['terminal.open'],
    'command-finished': ({ command, exitCode, durationMs }) => [
      'terminal.command',
      { program: programOf(command), exitCode, durationMs },
    ],
    'agent-finished': ({ command, durationMs }) => [
      'agent.cli',
      { program: programOf(command), durationMs },
    ],
    'git-op': ({ label, success, durationMs, errorCode }) => [
      'git.op',
      { op: /^[a-z-]{0,24}/.exec(String(label ?? ''))?.[0], success, durationMs, errorCode },
    ],
    'assistant-acted': ({ tool, consent, success, durationMs }) => [
      'assistant.action',
      { tool, consent, success, durationMs },
    ],
    'runner-exit': ({ exitCode, projectPath }) => [
      'runner.exit',
      { exitCode, project: projectRef(projectPath) },
    ],
  };

export function trackFeedEvent(event: unknown): void {
  const fields = fieldsOf(event);
  const { kind } = fields;
  if (typeof kind === 'string' && Object.hasOwn(FEED_EVENTS, kind)) {
    const counted = FEED_EVENTS[kind]?.(fields);
    if (counted) track(...counted);
  }
}

const clientInfo = () => ({
  deviceId,
  sessionId,
  appVersion: appVersion(),
  platform: process.platform,
  arch: process.arch,
  osRelease: release().slice(0, 32),
});

/** The account service may switch the collection off, for everyone or for one account. */
export function setServerTelemetry(isEnabled: boolean): void {
  isOnAtService = isEnabled;
  if (!isEnabled) queue = [];
}

/** Sends the waiting events. Calls during a batch wait for that batch. */
export function flush(timeoutMs?: number, token?: string): Promise<void> {
  flight ??= sendBatch(token ?? getToken(), timeoutMs).finally(() => {
    flight = undefined;
  });
  return flight;
}

async function sendBatch(token: string, timeoutMs?: number): Promise<void> {
  if (!isOn() || !token) {
    queue = [];
    return;
  }
  const events = queue.slice(0, MAX_BATCH);
  const body = { ...clientInfo(), events };
  const request = { method: 'POST', body, token, timeoutMs } as const;
  // If the service does not answer or has a fault, the events stay for the next batch.
  const response = await requestService('/telemetry/batch', request).catch(() => undefined);
  if (!response || !(response.ok || [400, 401, 403].includes(response.status))) return;
  // If the queue was full, some of the sent events are no longer in it.
  const sent = new Set(events);
  queue = queue.filter((event) => !sent.has(event));
  const answer = fieldsOf(response.ok && (await response.json().catch(() => undefined)));
  if (answer.enabled === false) setServerTelemetry(false);
}

function asError(thrown: unknown): Error {
  if (thrown instanceof Error) return thrown;
  const error = new Error(
    typeof thrown === 'string' ? thrown : JSON.stringify(thrown ?? 'unknown'),
  );
  // This stack would lead here, not to the fault.
  error.stack = '';
  return error;
}

/** Reports an error, the same one only once in a run, without names, paths and secrets. Never throws. */
export function reportError(thrown: unknown, source: ErrorSource, context?: Properties): void {
  try {
    if (reportedErrors.size >= ERROR_BUDGET || !isOn()) return;
    const error = asError(thrown);
    const kind = error.name && error.name !== 'Error' ? `${error.name}: ` : '';
    const message = redactText(kind + (error.message || 'unknown error')).slice(0, 1000);
    const key = `${source}|${message}`;
    if (reportedErrors.has(key)) return;
    reportedErrors.add(key);
    const token = getToken();
    if (!token) return;
    const stack = redactText(error.stack ?? '').slice(0, 6000);
    const props = cleanProperties(context);
    const body = { ...clientInfo(), source, message, stack, ...(props && { context: props }) };
    void requestService('/telemetry/error', { method: 'POST', body, token }).catch(() => {});
  } catch {
    // An error in here would be reported again, without end.
  }
}

function flushAtFocus(): void {
  const isDue = Date.now() - lastFocusFlush > FLUSH_MS;
  if (queue.length === 0 && !isDue) return;
  lastFocusFlush = Date.now();
  void flush();
}

export function startTelemetry(tokenSource: () => string): void {
  getToken = tokenSource;
  deviceId = keptValue('device-id', /^[a-z\d-]{8,64}$/i, randomUUID);
  track('app.start', { packaged: isPackaged() });
  setTimeout(() => void flush(), FIRST_FLUSH_MS).unref();
  timer = setInterval(() => void flush(), FLUSH_MS).unref();
  const watch = (window: ShellWindow) => window.on('focus', flushAtFocus);
  onWindowTracked(watch);
  onCompanionTracked(watch);
}

/** Sends the last batch, in at most three seconds. */
export async function stopTelemetry(): Promise<void> {
  clearInterval(timer);
  track('app.quit');
  const late = new Promise<void>((resolve) => setTimeout(resolve, QUIT_WAIT_MS).unref());
  await Promise.race([flush(QUIT_REQUEST_MS), late]);
}
