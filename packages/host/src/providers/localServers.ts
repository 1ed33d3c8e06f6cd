import { failure, type ModelInfo, type Result, textOf } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import { type Message, recordOf } from '../agents/program/startProgram';
import { askApi } from './askApi';
import type { Provider } from './provider';

export const LOCAL_ID = 'local';
/** Ollama and LM Studio. */
const USUAL = ['http://127.0.0.1:11434/v1', 'http://127.0.0.1:1234/v1'];
const RECORD = 'localServers';
/** A server on this computer answers at once, or is busy with loading a model. */
const TIMEOUT_MS = 2000;

interface LocalServer {
  readonly url: string;
  readonly models: readonly Message[];
}

const addedServers = (stateDir: string) => loadRecord<readonly string[]>(stateDir, RECORD) ?? [];

async function lookAt(url: string): Promise<LocalServer | undefined> {
  try {
    const { status, body } = await askApi(`${url}/models`, { timeoutMs: TIMEOUT_MS });
    if (status !== 200 || !Array.isArray(body.data)) return undefined;
    return { url, models: body.data.map(recordOf).filter(({ id }) => typeof id === 'string') };
  } catch {
    return undefined; // Nobody is there.
  }
}

async function findServers(stateDir: string): Promise<readonly LocalServer[]> {
  const urls = new Set([...addedServers(stateDir), ...USUAL]);
  const found = await Promise.all([...urls].map(lookAt));
  return found.filter((server) => server !== undefined);
}

/** The server that has the model. When none answers, the agent tells so with the address. */
export async function localServerOf(stateDir: string, modelId: string): Promise<string> {
  const servers = await findServers(stateDir);
  const server = servers.find(({ models }) => models.some(({ id }) => id === modelId));
  return server?.url ?? addedServers(stateDir)[0] ?? USUAL[0] ?? '';
}

/** The address that a user typed, as it is stored. Only servers on this computer are meant. */
export function localAddress(typed: string): string | undefined {
  const text = typed.trim();
  const full = /^https?:\/\//i.test(text) ? text : `http://${text}`;
  if (!URL.canParse(full)) return undefined;
  const address = new URL(full);
  if (address.username || address.password) return undefined;
  if (!/^(localhost|127(\.\d+){3}|\[::1\])$/.test(address.hostname)) return undefined;
  return address.origin + address.pathname.replace(/\/+$/, '');
}

const sizeOf = (...told: readonly unknown[]) =>
  told.map(Number).find((size) => Number.isInteger(size) && size > 0);

/** Servers tell the size of the window under different names. Ollama tells it, and what a model can do, on request. */
async function modelOf(url: string, model: Message): Promise<ModelInfo | undefined> {
  const id = String(model.id);
  const { max_model_len, context_length, meta } = model;
  let size = sizeOf(max_model_len, context_length, recordOf(meta).n_ctx);
  let can: unknown;
  if (model.owned_by === 'library' || url.endsWith(':11434/v1')) {
    const request = { body: { model: id }, timeoutMs: TIMEOUT_MS };
    const details = await askApi(`${new URL(url).origin}/api/show`, request).catch(() => undefined);
    can = details?.body.capabilities;
    // The model could take more, but the server cuts longer prompts.
    size ??= sizeOf(/^num_ctx\s+(\d+)/m.exec(textOf(details?.body.parameters) ?? '')?.[1]);
  }
  const capabilities = Array.isArray(can) ? can : undefined;
  const isForText = capabilities ? capabilities.includes('completion') : !/embed/i.test(id);
  if (!isForText) return undefined;
  return {
    id,
    label: id,
    ...(size && { contextWindow: size }),
    ...(capabilities && { capabilities: { tools: capabilities.includes('tools') } }),
  };
}

export function localProvider(stateDir: string): Provider {
  async function addServer(typed: string): Promise<Result> {
    const address = localAddress(typed);
    if (!address)
      return failure('Enter the address of a server on this computer: "http://127.0.0.1:8080/v1".');
    const server = (await lookAt(address)) ?? (await lookAt(`${address}/v1`));
    if (!server) return failure(`No server with models answers at ${address}.`);
    updateRecord<readonly string[]>(stateDir, RECORD, (stored) => [
      ...new Set([...(stored ?? []), server.url]),
    ]);
    return { success: true };
  }
  return {
    id: LOCAL_ID,
    label: 'Local models',
    authMethod: () => ({ kind: 'local-endpoint' }),
    async status() {
      if ((await findServers(stateDir)).length > 0) return { connected: true };
      const [added] = addedServers(stateDir);
      return { connected: false, ...(added && { error: `No server answers at ${added}.` }) };
    },
    async models() {
      const servers = await findServers(stateDir);
      const all = servers.flatMap(({ url, models }) => models.map((model) => modelOf(url, model)));
      const models = (await Promise.all(all)).filter((model) => model !== undefined);
      // Two servers can have the same model. The first one is asked.
      return [...new Map(models.toReversed().map((model) => [model.id, model])).values()].reverse();
    },
    quota: async () => ({ windows: [], note: 'No limit on this computer.' }),
    addServer,
    async disconnect() {
      updateRecord<readonly string[]>(stateDir, RECORD, () => []);
      return { success: true };
    },
  };
}
