/*
 * Describes the provider `zai`, which is used with a pasted key and the program `claude`. Models
 * and usage come from its web API, with the stored key in the header. Answers that are not as
 * expected are thrown as errors, and the caller turns them into a note for the page.
 */
import {
  type ModelInfo,
  type QuotaInfo,
  type QuotaWindow,
  textOf,
  ZAI_MODELS_URL,
  ZAI_QUOTA_URL,
} from '@brenvik/shared-types';
import { findProgram } from '../agents/program/findProgram';
import { recordOf } from '../agents/program/startProgram';
import { type ApiAnswer, askApi, checkKey } from './askApi';
import type { Provider } from './provider';
import { providerKey, removeProviderKey, storeProviderKey } from './providerKeys';

/**
 * The key is also stored under this name, so a changed id would no longer find it.
 */
const ID = 'zai';
/** It answers a wrong key with the status 200. */
const isAccepted = ({ status, body }: ApiAnswer) => status === 200 && body.success === true;

/** The provider's numbers for the time units of its windows. */
const UNITS: Readonly<Record<number, readonly [id: string, label: string]>> = {
  3: ['tokens_limit', '5 hours'],
  6: ['week', 'Week'],
};

/**
 * Entries without a numeric percentage are dropped. A `TOKENS_LIMIT` entry with unit 6 and
 * percentage 45 becomes the window "Week" with utilization 0.45. Other types and units all share
 * the id `tools`.
 */
function zaiQuota(told: unknown): QuotaInfo {
  const { level, limits } = recordOf(told);
  const windows = (Array.isArray(limits) ? limits.map(recordOf) : []).flatMap(
    ({ type, unit, percentage, nextResetTime }): QuotaWindow[] => {
      if (typeof percentage !== 'number') return [];
      const ofTokens = type === 'TOKENS_LIMIT' ? UNITS[Number(unit)] : undefined;
      const [id, label] = ofTokens ?? ['tools', 'Tool calls'];
      const reset = typeof nextResetTime === 'number' ? { resetsAt: nextResetTime } : {};
      return [{ id, label, utilization: percentage / 100, ...reset }];
    },
  );
  return { windows, ...(typeof level === 'string' && { label: `GLM Coding ${level}` }) };
}

export function zaiProvider(stateDir: string): Provider {
  // Read anew for each request, so a key that is stored or removed later counts at once.
  const key = () => providerKey(stateDir, ID);
  const headers = (apiKey = key()) => ({ authorization: `Bearer ${apiKey}` });
  return {
    id: ID,
    label: 'GLM',
    program: 'claude',
    authMethod: () => ({
      kind: 'api-key-paste',
      note: 'Uses the key of your GLM Coding Plan, and works through the Claude Code program.',
      consoleUrl: 'https://z.ai/manage-apikey/apikey-list',
    }),
    // Needs both the program and a key. The key is not tried here, so one that was revoked shows
    // only when models or usage are asked for.
    async status() {
      const installed = (await findProgram('claude')) !== undefined;
      return { connected: installed && key() !== undefined, installed };
    },
    async models() {
      const { status, body } = await askApi(ZAI_MODELS_URL, { headers: headers() });
      if (status !== 200 || !Array.isArray(body.data)) throw new Error('Z.ai told no models.');
      const ids = body.data.map((entry) => textOf(recordOf(entry).id) ?? '').filter(Boolean);
      // The newest one is the last.
      return ids.toReversed().map(
        (id): ModelInfo => ({
          id,
          label: id.replace(/^glm/i, 'GLM'),
          capabilities: { tools: true },
        }),
      );
    },
    async quota() {
      const answer = await askApi(ZAI_QUOTA_URL, { headers: headers() });
      if (!isAccepted(answer)) throw new Error('Z.ai told no usage.');
      return zaiQuota(answer.body.data);
    },
    async connectKey(apiKey) {
      // Asks for the usage with the new key itself, as the default of `headers` would take the
      // stored one. A refused key leaves the stored one in place.
      const checked = await checkKey('Z.ai', ZAI_QUOTA_URL, headers(apiKey), isAccepted);
      if (checked.success) storeProviderKey(stateDir, ID, apiKey);
      return checked;
    },
    async disconnect() {
      removeProviderKey(stateDir, ID);
      return { success: true };
    },
  };
}
