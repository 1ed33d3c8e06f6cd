/*
 * Connects Codex as a provider, with a stored API key or with the program's own sign-in. Account,
 * models and quota are each read by `askCodex`, which starts a server process for one question and
 * ends it after the answer. The sizes of the context windows come from a second command and are
 * joined to the models by id. The other functions turn those answers into the shared types. As
 * with a stored key elsewhere, the key is looked at first and spares the questions about account
 * and quota.
 */
import { homedir } from 'node:os';
import {
  type ModelInfo,
  OPENAI_MODELS_URL,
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

const ID = 'openai';

/** Puts a question to the program that it answers without a model. */
async function askCodex(method: string): Promise<Message> {
  // The three messages are sent without waiting in between. Only the answer with id 2 counts, so
  // the question must keep an id that differs from that of "initialize".
  const call = { command: 'codex', args: ['app-server'], folder: homedir() };
  const program = await startProgram(call, () => 'model', SHORT_PATIENCE);
  const clientInfo = { name: 'brenvik', title: 'Brenvik', version: '1.0.0' };
  program.send({ id: 1, method: 'initialize', params: { clientInfo, capabilities: null } });
  program.send({ method: 'initialized' });
  program.send({ id: 2, method, params: {} });
  let answer: Message | undefined;
  for await (const { id, method: notice, result } of program.messages) {
    // A message with a method comes from the program itself and can carry the same id by chance,
    // so it is not taken for the answer.
    if (id !== 2 || notice !== undefined) continue;
    // An answer without a result leaves `answer` undefined, which becomes the error below. The
    // program is finished in both cases, and that lets the loop end.
    if (result) answer = recordOf(result);
    program.finish();
  }
  await program.ended;
  if (!answer) throw new Error('Codex did not answer.');
  return answer;
}

/** By model. The program's own list has no sizes, so they come from its catalogue. */
async function readWindows(): Promise<ReadonlyMap<unknown, number>> {
  const { stdout } = await runCommandOf('codex', ['debug', 'models']);
  try {
    const { models } = recordOf(JSON.parse(stdout));
    const entries = Array.isArray(models) ? models.map(recordOf) : [];
    return new Map(
      entries.flatMap(({ slug, context_window, effective_context_window_percent: percent }) =>
        typeof context_window === 'number'
          ? [[slug, (context_window * (typeof percent === 'number' ? percent : 100)) / 100]]
          : [],
      ),
    );
  } catch {
    return new Map(); // An older program has no such command.
  }
}

/**
 * Hidden models and those without a text id are dropped. The default comes first and the others
 * keep their order. A model that is missing from `windows` is still listed, with its size
 * undefined.
 */
function codexModels(told: unknown, windows: ReadonlyMap<unknown, number>): readonly ModelInfo[] {
  const entries = Array.isArray(told) ? told.map(recordOf) : [];
  return entries
    .filter(({ id, hidden }) => typeof id === 'string' && hidden !== true)
    .toSorted((one, other) => Number(other.isDefault === true) - Number(one.isDefault === true))
    .map((entry) => {
      // Each effort is wrapped in an object, and `effortParameter` expects the bare names.
      const efforts = Array.isArray(entry.supportedReasoningEfforts)
        ? entry.supportedReasoningEfforts.map((effort) => recordOf(effort).reasoningEffort)
        : [];
      return {
        id: String(entry.id),
        label: textOf(entry.displayName) ?? String(entry.id),
        contextWindow: windows.get(entry.id),
        capabilities: { tools: true },
        parameters: effortParameter(efforts, entry.defaultReasoningEffort),
      };
    });
}

/**
 * 10,080 minutes are seven days, so the week has to be tested before the whole days. 2,880 gives
 * "2 days", and 300 gives "5 hours".
 */
function windowLabel(minutes: unknown): string {
  if (typeof minutes !== 'number') return 'Limit';
  if (minutes === 10_080) return 'Week';
  return minutes % 1440 === 0 ? `${minutes / 1440} days` : `${Math.round(minutes / 60)} hours`;
}

/**
 * Percent becomes a fraction, 25 to 0.25, and the reset time is multiplied by 1000 to get from
 * seconds to milliseconds. A limit without a numeric percentage is skipped.
 */
function codexQuota({ rateLimits }: Message): QuotaInfo {
  const limits = recordOf(rateLimits);
  const windows = ['primary', 'secondary'].flatMap((id): QuotaWindow[] => {
    const { usedPercent, windowDurationMins, resetsAt } = recordOf(limits[id]);
    if (typeof usedPercent !== 'number') return [];
    const reset = typeof resetsAt === 'number' ? { resetsAt: resetsAt * 1000 } : {};
    return [
      { id, label: windowLabel(windowDurationMins), utilization: usedPercent / 100, ...reset },
    ];
  });
  // An answer without a usable limit is an error here, so it is not shown as an empty quota.
  if (windows.length === 0) throw new Error('Codex told no usage.');
  return { windows };
}

export function codexProvider(stateDir: string): Provider {
  // A function and not a value, so that a change of the key shows at the next call.
  const key = () => providerKey(stateDir, ID);
  return {
    id: ID,
    label: 'Codex',
    program: 'codex',
    signInArguments: ['login'],
    authMethod: () => ({
      kind: 'oauth-browser',
      consoleUrl: 'https://platform.openai.com/api-keys',
      // The key is removed where it was entered.
      ...(key() && { canSignOut: false, note: 'Connected with an API key.' }),
    }),
    async status() {
      if (!(await findProgram('codex'))) return { connected: false, installed: false };
      if (key()) return { connected: true, installed: true, plan: 'API key' };
      // The cause of a failure is dropped. Whatever went wrong, the status becomes the general
      // message below and does not throw.
      const told = await askCodex('account/read').catch(() => undefined);
      if (!told) {
        const error = 'Codex did not answer. It may need an update.';
        return { connected: false, installed: true, error };
      }
      const { type, planType } = recordOf(told.account);
      // A named plan wins. Without one, an account of the type "apiKey" gets its own label, and
      // for others the empty text leaves the plan out.
      const plan = textOf(planType) ?? (type === 'apiKey' ? 'API key' : '');
      return {
        connected: told.account !== null && told.account !== undefined,
        installed: true,
        ...(plan && { plan: plan[0]?.toUpperCase() + plan.slice(1) }),
      };
    },
    async models() {
      // The two reads are separate processes and do not depend on each other, so they run side by
      // side. Unreadable sizes do not cost the list.
      const [list, windows] = await Promise.all([askCodex('model/list'), readWindows()]);
      return codexModels(list.data, windows);
    },
    async quota() {
      if (key()) return { windows: [], note: 'An API key has no quota.' };
      return codexQuota(await askCodex('account/rateLimits/read'));
    },
    async connectKey(apiKey) {
      const headers = { authorization: `Bearer ${apiKey}` };
      const checked = await checkKey('OpenAI', OPENAI_MODELS_URL, headers);
      // A key that failed the check is never written.
      if (checked.success) storeProviderKey(stateDir, ID, apiKey);
      return checked;
    },
    async disconnect() {
      // Without a stored key, the program itself is signed out. Otherwise only the stored key
      // goes.
      if (!key()) return signOutOf('codex', ['logout']);
      removeProviderKey(stateDir, ID);
      return { success: true };
    },
  };
}
