/*
 * Connects Claude Code as a provider, either with a stored API key or with the program's own
 * sign-in. Models and quota come from control requests to a short-lived process, which `askClaude`
 * starts and ends for each call. The sign-in state comes from a separate command that prints JSON.
 * A stored key takes precedence throughout: it decides the status, skips the quota and changes
 * what disconnecting means. The functions between `askClaude` and the provider turn loosely typed
 * answers into the shared types and check fields before they use them.
 */
import { randomUUID } from 'node:crypto';
import { homedir } from 'node:os';
import {
  ANTHROPIC_API_VERSION,
  ANTHROPIC_MODELS_URL,
  type ModelInfo,
  type QuotaInfo,
  type QuotaWindow,
  textOf,
} from '@brenvik/shared-types';
import { findProgram } from '../agents/program/findProgram';
import { type Message, recordOf, startProgram } from '../agents/program/startProgram';
import { checkKey } from './askApi';
import { effortParameter } from './effortParameter';
import { runCommandOf, SHORT_PATIENCE, signOutOf } from './programs';
import type { Provider } from './provider';
import { providerKey, removeProviderKey, storeProviderKey } from './providerKeys';

/**
 * Keys are stored and looked up under this id, so a changed id would no longer find them.
 */
const ID = 'anthropic';
/** Nothing of the user's own settings runs, and no conversation is kept. */
const ARGUMENTS = [
  ...['-p', '--input-format', 'stream-json', '--output-format', 'stream-json', '--verbose'],
  ...['--tools', '', '--strict-mcp-config', '--setting-sources', '', '--no-session-persistence'],
];

/**
 * Resolves with the inner `response` of the program's answer. The fields of `details` are sent
 * beside the subtype.
 */
type Ask = (subtype: string, details?: object) => Promise<Message>;

/** Starts the program for questions that it answers without a model. */
async function askClaude<T>(
  apiKey: string | undefined,
  converse: (ask: Ask) => Promise<T>,
): Promise<T> {
  const call = { command: 'claude', args: ARGUMENTS, folder: homedir() };
  const env = { ...(apiKey && { ANTHROPIC_API_KEY: apiKey }) };
  const program = await startProgram({ ...call, env }, () => 'model', SHORT_PATIENCE);
  // The requests that were sent, by their id. Answers are matched by id and not by order, and an
  // answer with an unknown id is ignored.
  const open = new Map<unknown, (answer: Message) => void>();
  // The promise has no way to reject. If the program ends without an answer, the race below ends
  // the wait.
  const ask: Ask = (subtype, details) =>
    new Promise((resolve) => {
      const id = randomUUID();
      open.set(id, resolve);
      const request = { subtype, ...details };
      program.send({ type: 'control_request', request_id: id, request });
    });
  // Its normal end is an error as well, because the stream closes after `finish` too. The race has
  // been decided by then.
  async function listen(): Promise<never> {
    for await (const { type, response } of program.messages) {
      if (type !== 'control_response') continue;
      const answer = recordOf(response);
      open.get(answer.request_id)?.(recordOf(answer.response));
    }
    throw new Error('Claude Code did not answer.');
  }
  const listening = listen();
  try {
    // The questions of `converse` are sent only after "initialize" was answered.
    return await Promise.race([ask('initialize').then(() => converse(ask)), listening]);
  } finally {
    program.finish();
    await listening.catch(() => {
      // It has ended as it should, or the caller knows the error.
    });
    await program.ended;
  }
}

/** The program tells the size of the window only for the model that it would use next. */
async function readModels(ask: Ask): Promise<readonly ModelInfo[]> {
  // The requests must stay one after the other. The chosen model is state of the process, so
  // parallel questions could read the window of another model.
  const models: ModelInfo[] = [];
  for (const model of claudeModels((await ask('list_models')).models)) {
    await ask('set_model', { model: model.id });
    const { maxTokens } = await ask('get_context_usage');
    models.push({ ...model, ...(typeof maxTokens === 'number' && { contextWindow: maxTokens }) });
  }
  return models;
}

/**
 * A name with neither word counts as "max", and so does a model that is not known yet.
 */
function tierOf(model: string): ModelInfo['tier'] {
  if (model.includes('haiku')) return 'fast';
  return model.includes('sonnet') ? 'balanced' : 'max';
}

/** The recommended model is first. It has an entry of its own, which only repeats another one. */
function claudeModels(told: unknown): readonly ModelInfo[] {
  const entries = Array.isArray(told) ? told.map(recordOf) : [];
  // Undefined when there is no "default" entry.
  const recommended = entries.find(({ value }) => value === 'default')?.resolvedModel;
  // The "default" entry is dropped only if another entry resolves to the same model. Otherwise it
  // stays, as the model would be missing from the list without it.
  const models = entries.filter(
    ({ value, resolvedModel }) =>
      value !== 'default' ||
      !entries.some((other) => other.value !== value && other.resolvedModel === resolvedModel),
  );
  const isRecommended = (entry: Message) => Number(entry.resolvedModel === recommended);
  return models
    .toSorted((one, other) => isRecommended(other) - isRecommended(one))
    .map((entry) => {
      const id = String(entry.value);
      const name = textOf(entry.displayName) ?? id;
      // The text before the first " · " is the label if it begins with the name. The name "Foo"
      // with the description "Foo 2 · For long work" gives "Foo 2", while the description "For
      // long work" leaves "Foo".
      const [version = ''] = (textOf(entry.description) ?? '').split(' · ');
      return {
        id,
        label: version.startsWith(name) ? version : name,
        tier: tierOf(textOf(entry.resolvedModel) ?? id),
        capabilities: { tools: true },
        parameters: effortParameter(entry.supportedEffortLevels),
      };
    });
}

/**
 * Other windows are labelled with their own id, with spaces for the underscores.
 */
const WINDOWS: Readonly<Record<string, string>> = { five_hour: '5 hours', seven_day: 'Week' };

/**
 * The program tells percent and the result is a fraction: 42 becomes 0.42. Entries without a
 * number are left out, and a reset time that cannot be parsed is omitted while its window stays.
 */
function claudeQuota(usage: Message): QuotaInfo {
  const limits = Object.entries(recordOf(usage.rate_limits));
  const windows = limits.flatMap(([id, told]): QuotaWindow[] => {
    const { utilization, resets_at } = recordOf(told);
    if (typeof utilization !== 'number') return [];
    const resetsAt = Date.parse(String(resets_at));
    const label = WINDOWS[id] ?? id.replaceAll('_', ' ');
    const reset = Number.isNaN(resetsAt) ? {} : { resetsAt };
    return [{ id, label, utilization: utilization / 100, ...reset }];
  });
  // No windows are fine only if the program says outright that it has no limits to tell. Otherwise
  // an unexpected answer would pass for an account without limits.
  if (windows.length === 0 && usage.rate_limits_available !== false)
    throw new Error('Claude Code told no usage.');
  return { windows };
}

export function claudeProvider(stateDir: string): Provider {
  // Read anew at each use, so a key that was just stored or removed counts at once.
  const key = () => providerKey(stateDir, ID);
  return {
    id: ID,
    label: 'Claude',
    program: 'claude',
    signInArguments: ['auth', 'login'],
    acceptsCode: true,
    authMethod: () => ({
      kind: 'oauth-browser',
      consoleUrl: 'https://platform.claude.com/settings/keys',
      // The key is removed where it was entered.
      ...(key() && { canSignOut: false, note: 'Connected with an API key.' }),
    }),
    // Goes from cheap to costly: first whether the program is there, then a stored key, and only
    // then a command. A stored key counts as connected without asking again, as it was checked
    // before it was stored.
    async status() {
      if (!(await findProgram('claude'))) return { connected: false, installed: false };
      if (key()) return { connected: true, installed: true, plan: 'API key' };
      const { code, stdout } = await runCommandOf('claude', ['auth', 'status']);
      const account = accountOf(stdout);
      // Output that is not JSON has two explanations, and the exit code picks the message.
      if (!account) {
        const error =
          code === -1
            ? 'Claude Code did not answer.'
            : 'This version of Claude Code is too old. Please update it.';
        return { connected: false, installed: true, error };
      }
      const plan = textOf(account.subscriptionType);
      return {
        connected: account.loggedIn === true,
        installed: true,
        ...(plan && { plan: plan[0]?.toUpperCase() + plan.slice(1) }),
      };
    },
    models: () => askClaude(key(), readModels),
    async quota() {
      if (key()) return { windows: [], note: 'An API key has no quota.' };
      return claudeQuota(await askClaude(undefined, (ask) => ask('get_usage')));
    },
    async connectKey(apiKey) {
      const headers = { 'x-api-key': apiKey, 'anthropic-version': ANTHROPIC_API_VERSION };
      const checked = await checkKey('Anthropic', ANTHROPIC_MODELS_URL, headers);
      // Stored only after the check, so a refused key does not replace one that works.
      if (checked.success) storeProviderKey(stateDir, ID, apiKey);
      return checked;
    },
    async disconnect() {
      // With a stored key, only that key is removed. The program's own sign-in stays, and shows
      // again at the next status.
      if (!key()) return signOutOf('claude', ['auth', 'logout']);
      removeProviderKey(stateDir, ID);
      return { success: true };
    },
  };
}

/**
 * Undefined means that the output was not JSON, which `status` reports as an error and not as
 * signed out.
 */
function accountOf(output: string): Message | undefined {
  try {
    return recordOf(JSON.parse(output));
  } catch {
    return undefined;
  }
}
