/*
 * Builds providers that are reached over HTTP with an API key alone. A table holds what differs
 * between them, and one function supplies the rest: it sends the stored key, reads models and
 * quota, and checks a new key before storing it. A request answered with 401 marks its key as
 * revoked, and the status reports that mark without a request of its own.
 */
import {
  MOONSHOT_URL,
  type ModelInfo,
  OPENROUTER_URL,
  type QuotaInfo,
  textOf,
  XAI_URL,
} from '@brenvik/shared-types';
import { type Message, recordOf } from '../agents/program/startProgram';
import { askApi, checkKey } from './askApi';
import { effortParameter } from './effortParameter';
import type { Provider } from './provider';
import { providerKey, removeProviderKey, storeProviderKey } from './providerKeys';

interface ApiAccount {
  readonly id: string;
  readonly label: string;
  readonly url: string;
  readonly consoleUrl: string;
  readonly note: string;
  /** What only a valid key gets. Some tell their models to everybody. */
  readonly keyPath: string;
  /**
   * Gives `undefined` for an entry that should not be listed.
   */
  readonly modelOf: (entry: Message) => ModelInfo | undefined;
  /** Reads what `keyPath` answers. */
  readonly quotaOf: (told: Message) => QuotaInfo;
}

/**
 * Anything but an array counts as empty, so an unexpected answer gives an empty list instead of an
 * error.
 */
const listOf = (value: unknown) => (Array.isArray(value) ? value : []);
/**
 * Zero, negative numbers and other types all count as an unknown size.
 */
const sizeOf = (size: unknown) => (typeof size === 'number' && size > 0 ? size : undefined);

function openRouterModel(entry: Message): ModelInfo | undefined {
  const { id, name, context_length, supported_parameters, architecture } = entry;
  const parameters = listOf(supported_parameters);
  const outputs = listOf(recordOf(architecture).output_modalities);
  // Drops a model that names its outputs without text among them. One that names none is kept.
  if (outputs.length > 0 && !outputs.includes('text')) return undefined;
  return {
    id: String(id),
    label: textOf(name) ?? String(id),
    contextWindow: sizeOf(context_length),
    capabilities: { tools: parameters.includes('tools') },
    parameters: parameters.includes('reasoning') ? effortParameter(['low', 'medium', 'high']) : [],
  };
}

/** A key can have a limit of its own, in dollars. */
function openRouterQuota({ data }: Message): QuotaInfo {
  const { limit, limit_remaining: left, usage } = recordOf(data);
  // A limit of zero ends here as well, which keeps the division below from dividing by zero.
  if (typeof limit !== 'number' || typeof left !== 'number' || limit <= 0) {
    const spent = typeof usage === 'number' ? `$${usage.toFixed(2)} spent, ` : '';
    return { windows: [], note: `${spent}no limit on this key.` };
  }
  // With a limit of 20 and 15 left, 5 are used and the utilization is 0.25.
  const used = limit - left;
  return { windows: [{ id: 'credit', label: 'Credit', utilization: used / limit }], used, limit };
}

/**
 * Takes the filter first and gives back a `modelOf`. Each model it lets through is marked as able
 * to use tools, without a look at the entry.
 */
const plainModel = (isForText: (id: string) => boolean) => (entry: Message) => {
  const id = String(entry.id);
  if (!isForText(id)) return undefined;
  const contextWindow = sizeOf(entry.context_length);
  return { id, label: id, contextWindow, capabilities: { tools: true } };
};

/**
 * With `satisfies`, the entries are checked against the type while their names stay known, so the
 * exports at the end can pick them directly.
 */
const ACCOUNTS = {
  openRouter: {
    id: 'openrouter',
    label: 'OpenRouter',
    url: OPENROUTER_URL,
    consoleUrl: 'https://openrouter.ai/settings/keys',
    note: "One key for the models of many makers. They work on Brenvik's own agent loop.",
    keyPath: '/key',
    modelOf: openRouterModel,
    quotaOf: openRouterQuota,
  },
  xai: {
    id: 'xai',
    label: 'xAI',
    url: XAI_URL,
    consoleUrl: 'https://console.x.ai',
    note: '',
    keyPath: '/api-key',
    modelOf: plainModel((id) => !/imag|video|embed/i.test(id)),
    // The answer goes unused, yet `quota` has requested `keyPath` by then, so a revoked key is
    // noticed here too.
    quotaOf: () => ({ windows: [], note: 'An API key has no quota.' }),
  },
  moonshot: {
    id: 'kimi-platform',
    label: 'Kimi Platform',
    url: MOONSHOT_URL,
    consoleUrl: 'https://platform.moonshot.ai/console/api-keys',
    note: '',
    keyPath: '/users/me/balance',
    modelOf: plainModel(() => true),
    // A balance of 12.5 reads "12.50 left". It has no upper limit to measure against, so there is
    // no window.
    quotaOf({ data }) {
      const left = recordOf(data).available_balance;
      return { windows: [], ...(typeof left === 'number' && { note: `${left.toFixed(2)} left` }) };
    },
  },
} satisfies Record<string, ApiAccount>;

/** The addresses at which our own loop works with these providers. */
export const API_URLS: Readonly<Record<string, string | undefined>> = Object.fromEntries(
  Object.values(ACCOUNTS).map(({ id, url }) => [id, url]),
);

/** A provider that is reached with a key alone. */
const apiProvider =
  ({ id, label, url, consoleUrl, note, keyPath, modelOf, quotaOf }: ApiAccount) =>
  (stateDir: string): Provider => {
    const key = () => providerKey(stateDir, id);
    /** The provider has accepted it before. */
    let revokedKey: string | undefined;
    // The default is read at each call. `connectKey` passes its own key, which is not stored yet.
    const headers = (apiKey = key()) => ({ authorization: `Bearer ${apiKey}` });
    async function ask(path: string): Promise<Message> {
      // Read once and kept, so the mark falls on the very key that was refused, even if another is
      // stored while the request runs.
      const apiKey = key();
      const { status, body } = await askApi(url + path, { headers: headers(apiKey) });
      if (status === 401) revokedKey = apiKey;
      if (status !== 200) throw new Error(`${label} answered with ${status}.`);
      return body;
    }
    return {
      id,
      label,
      authMethod: ({ error }) => ({
        ...{ kind: 'api-key-paste', consoleUrl },
        ...(note && !error && { note }),
      }),
      async status() {
        const apiKey = key();
        // Compares keys instead of keeping a flag: a different key counts as connected again.
        // Without a key, the answer is not connected and has no error.
        if (!apiKey || apiKey !== revokedKey) return { connected: apiKey !== undefined };
        const error = `${label} no longer accepts your key. Paste another one.`;
        return { connected: false, error };
      },
      async models() {
        const { data } = await ask('/models');
        // An empty array adds nothing in `flatMap`, which is how entries without a model drop out.
        const models = listOf(data).flatMap((entry) => modelOf(recordOf(entry)) ?? []);
        // Without tools, a model cannot look at the project.
        const canWork = ({ capabilities }: ModelInfo) => Number(capabilities?.tools === true);
        // Models with tools come first. The sort is stable, so within both groups the provider's
        // own order stays.
        return models.toSorted((one, other) => canWork(other) - canWork(one));
      },
      quota: async () => quotaOf(await ask(keyPath)),
      async connectKey(apiKey) {
        const checked = await checkKey(label, url + keyPath, headers(apiKey));
        if (checked.success) {
          // The same key may have been refused earlier and be accepted now; without this, the
          // status would go on calling it revoked.
          revokedKey = undefined;
          storeProviderKey(stateDir, id, apiKey);
        }
        return checked;
      },
      async disconnect() {
        removeProviderKey(stateDir, id);
        return { success: true };
      },
    };
  };

/**
 * The mark for a revoked key belongs to one call with a state folder, so providers do not share
 * it.
 */
export const openRouterProvider = apiProvider(ACCOUNTS.openRouter);
export const xaiProvider = apiProvider(ACCOUNTS.xai);
export const moonshotProvider = apiProvider(ACCOUNTS.moonshot);
