import { tmpdir } from 'node:os';
import {
  ANTHROPIC_API_VERSION,
  ANTHROPIC_MODELS_URL,
  type ModelInfo,
  type QuotaInfo,
  type QuotaWindow,
  textOf,
} from '@brenvik/shared-types';
import { type Message, recordOf, startProgram } from '../agents/program/startProgram';
import { checkKey } from './askApi';
import { effortParameter } from './effortParameter';
import { findProgram, runCommandOf, SHORT_PATIENCE, signOutOf } from './programs';
import type { Provider } from './provider';
import { providerKey, removeProviderKey, storeProviderKey } from './providerKeys';

const ID = 'anthropic';
/** Nothing of the user's own settings runs, and no conversation is kept. */
const ARGUMENTS = [
  ...['-p', '--input-format', 'stream-json', '--output-format', 'stream-json', '--verbose'],
  ...['--tools', '', '--strict-mcp-config', '--setting-sources', '', '--no-session-persistence'],
];

/** Puts a question to the program that it answers without a model. */
async function askClaude(question: string, apiKey: string | undefined): Promise<Message> {
  const call = { command: 'claude', args: ARGUMENTS, folder: tmpdir() };
  const env = { ...(apiKey && { ANTHROPIC_API_KEY: apiKey }) };
  const program = await startProgram({ ...call, env }, () => 'model', SHORT_PATIENCE);
  for (const subtype of new Set(['initialize', question])) {
    program.send({ type: 'control_request', request_id: subtype, request: { subtype } });
  }
  let answer: Message | undefined;
  for await (const message of program.messages) {
    const response = recordOf(message.response);
    if (message.type !== 'control_response' || response.request_id !== question) continue;
    if (response.subtype === 'success') answer = recordOf(response.response);
    program.finish();
  }
  await program.ended;
  if (!answer) throw new Error('Claude Code did not answer.');
  return answer;
}

function tierOf(model: string): ModelInfo['tier'] {
  if (model.includes('haiku')) return 'fast';
  return model.includes('sonnet') ? 'balanced' : 'max';
}

/** The recommended model is first. It has an entry of its own, which only repeats another one. */
export function claudeModels(told: unknown): readonly ModelInfo[] {
  const entries = Array.isArray(told) ? told.map(recordOf) : [];
  const recommended = entries.find(({ value }) => value === 'default')?.resolvedModel;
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

const WINDOWS: Readonly<Record<string, string>> = { five_hour: '5 hours', seven_day: 'Week' };

export function claudeQuota(usage: Message): QuotaInfo {
  const limits = Object.entries(recordOf(usage.rate_limits));
  const windows = limits.flatMap(([id, told]): QuotaWindow[] => {
    const { utilization, resets_at } = recordOf(told);
    if (typeof utilization !== 'number') return [];
    const resetsAt = Date.parse(String(resets_at));
    const label = WINDOWS[id] ?? id.replaceAll('_', ' ');
    const reset = Number.isNaN(resetsAt) ? {} : { resetsAt };
    return [{ id, label, utilization: utilization / 100, ...reset }];
  });
  if (windows.length === 0 && usage.rate_limits_available !== false)
    throw new Error('Claude Code told no usage.');
  return { windows };
}

export function claudeProvider(stateDir: string): Provider {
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
    async status() {
      if (!(await findProgram('claude'))) return { connected: false, installed: false };
      if (key()) return { connected: true, installed: true, plan: 'API key' };
      const { stdout } = await runCommandOf('claude', ['auth', 'status']);
      const account = accountOf(stdout);
      if (!account) {
        const error = 'This version of Claude Code is too old. Please update it.';
        return { connected: false, installed: true, error };
      }
      const plan = textOf(account.subscriptionType);
      return {
        connected: account.loggedIn === true,
        installed: true,
        ...(plan && { plan: plan[0]?.toUpperCase() + plan.slice(1) }),
      };
    },
    models: async () => claudeModels((await askClaude('initialize', key())).models),
    async quota() {
      if (key()) return { windows: [], note: 'An API key has no quota.' };
      return claudeQuota(await askClaude('get_usage', undefined));
    },
    async connectKey(apiKey) {
      const headers = { 'x-api-key': apiKey, 'anthropic-version': ANTHROPIC_API_VERSION };
      const checked = await checkKey('Anthropic', ANTHROPIC_MODELS_URL, headers);
      if (checked.success) storeProviderKey(stateDir, ID, apiKey);
      return checked;
    },
    async disconnect() {
      if (!key()) return signOutOf('claude', ['auth', 'logout']);
      removeProviderKey(stateDir, ID);
      return { success: true };
    },
  };
}

function accountOf(output: string): Message | undefined {
  try {
    return recordOf(JSON.parse(output));
  } catch {
    return undefined;
  }
}
