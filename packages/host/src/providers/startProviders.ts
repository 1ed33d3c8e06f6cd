/*
 * Answers what pages ask about providers: sign-in, installation, models, parameters, quotas and
 * rate limits. Each provider has one mutable record in `all`, which the functions and handlers
 * below share. Requests that span the providers first pass through `connected`, which picks the
 * ones to ask; a failed model list or quota then becomes part of that provider's answer, so the
 * others still count. Connecting and disconnecting drop what was remembered before they emit
 * `providerModels.changed`, so that pages asking again do not get the old state. The returned stop
 * also ends running sign-ins and installations.
 */
import { setTimeout as wait } from 'node:timers/promises';
import {
  type ConnectedModel,
  failure,
  IPC,
  type ProviderInfo,
  type ProviderModels,
  type ProviderStatus,
  type QuotaInfo,
  type RateLimit,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { acpProviders } from './acpProvider';
import { moonshotProvider, openRouterProvider, xaiProvider } from './apiProviders';
import { claudeProvider } from './claudeProvider';
import { codexProvider } from './codexProvider';
import { INSTALLERS, installCommand, installProgram } from './installProgram';
import { localProvider } from './localServers';
import { createModelLists } from './modelLists';
import { clearModelParameters, modelParameters, setModelParameter } from './modelParameters';
import { runCommandOf } from './programs';
import type { ConnectAnswer, Provider } from './provider';
import { recently } from './recently';
import { type SignIn, startSignIn } from './startSignIn';
import { zaiProvider } from './zaiProvider';

/** Several windows ask every minute, and each answer starts a program. */
const STATUS_MS = 10_000;
const QUOTA_MS = 20_000;
/**
 * The least time that `connected` gives to providers it does not know yet, unless all of them
 * answer sooner.
 */
const PATIENCE_MS = 1000;
/** A program that hangs does not hold up the others. */
const SLOW_MS = 3000;
const UNKNOWN = failure('This provider is not known.');
/**
 * Printable ASCII without the space, 8 to 512 characters. It is tested after trimming, so a line
 * break pasted at the end does no harm, while one in the middle is refused.
 */
const API_KEY = /^[!-~]{8,512}$/;

/**
 * `status` and `quota` are short-lived readings. `lastStatus` and `lastQuota` outlive them and
 * stand in when a provider is slow or fails, until `forget` clears them.
 */
interface KnownProvider {
  readonly provider: Provider;
  readonly status: ReturnType<typeof recently<ProviderStatus>>;
  readonly quota: ReturnType<typeof recently<QuotaInfo>>;
  lastStatus?: ProviderStatus;
  /** Its program has kept others waiting, and has still not answered. */
  isLate?: boolean;
  lastQuota?: QuotaInfo;
  /**
   * Set only while a sign-in runs, so that a second request, a cancel and a submitted code all
   * reach the same program.
   */
  signIn?: Promise<SignIn>;
  installing?: Promise<Result>;
}

/** The accounts and servers whose models can be used, with their sign-in, models and limits. */
export function startProviders({ router, events, stateDir }: HostCore): Stop {
  // A Map keeps the order of insertion, so this is also the order in which pages get the providers
  // and their models.
  const all = new Map(
    [
      ...[claudeProvider, codexProvider, ...acpProviders, zaiProvider],
      ...[openRouterProvider, localProvider, xaiProvider, moonshotProvider],
    ].map((create) => {
      const provider = create(stateDir);
      const known: KnownProvider = {
        provider,
        // Without a program, looking again costs nothing, and the user may have just started a server.
        status: recently(provider.program ? STATUS_MS : 1000, provider.status),
        quota: recently(QUOTA_MS, provider.quota),
      };
      return [provider.id, known] as const;
    }),
  );
  const lists = createModelLists(stateDir, (id) => events.emit(IPC.providerModels.changed, id));
  const life = new AbortController();

  // Needed whenever an account changes. It emits nothing itself: with `lastStatus` gone, `learn`
  // has nothing to compare with either, so the callers have to emit the change.
  function forget(known: KnownProvider): void {
    known.quota.forget();
    known.lastQuota = undefined;
    known.provider.forget?.();
    lists.forget(known.provider);
    // A program can serve two providers.
    for (const one of all.values()) {
      one.status.forget();
      if (one.provider.program === known.provider.program) one.lastStatus = undefined;
    }
  }
  /** Pages that were told something else hear of it. */
  function learn(known: KnownProvider, status: ProviderStatus): void {
    // The first status of a provider is only stored, as no page was told anything different. Going
    // from connected to not connected, or getting another error text, is a change.
    const before = known.lastStatus;
    known.lastStatus = status;
    if (before && (before.connected !== status.connected || before.error !== status.error))
      events.emit(IPC.providerModels.changed, known.provider.id);
  }
  /** Its key can have been revoked, or its server can have ended. Programs are not started again for it. */
  async function lookAgain(known: KnownProvider): Promise<void> {
    const { provider, status, lastStatus } = known;
    // Runs in the background after a failed request for models or usage. Only a provider that
    // counted as connected can have lost something worth telling.
    if (provider.program || !lastStatus?.connected) return;
    status.forget();
    learn(known, await status.get());
  }
  /** The last known status when the program is slow. */
  async function statusSoon(known: KnownProvider): Promise<ProviderStatus> {
    const reading = known.status.get();
    // The timer resolves with undefined, so `now` is set only when the reading wins. For a program
    // already known to be late the wait is 0: a reading that is finished by now still wins, and
    // otherwise the page gets its answer at once.
    const now = await Promise.race([reading, wait(known.isLate ? 0 : SLOW_MS)]);
    if (now) {
      learn(known, now);
      return now;
    }
    const error = `${known.provider.label} has not answered yet.`;
    // Nothing is known yet, so the page gets "not connected" with a reason. Storing this as the
    // last status matters: the real one, when it comes without that error, then differs from it,
    // and `learn` tells the pages.
    const before = known.lastStatus ?? { connected: false, installed: true, error };
    known.lastStatus = before;
    // `follow` sets `isLate` before its first await, so further requests during the wait do not
    // add a second follower.
    if (!known.isLate) void follow();
    return before;

    async function follow(): Promise<void> {
      known.isLate = true;
      // A failed reading counts as the status from before, so the failure itself is not announced
      // as news.
      const status = await reading.catch(() => before);
      known.isLate = false;
      learn(known, status);
    }
  }
  // The list handler runs this for all providers at once, so several hanging programs together
  // cost about 3 seconds, not 3 seconds each.
  async function describe(known: KnownProvider): Promise<ProviderInfo> {
    const { id, label, program } = known.provider;
    const install = program && {
      installCommand: installCommand(program),
      installUrl: INSTALLERS[program].page,
    };
    const state = await statusSoon(known);
    return {
      ...{ id, label, beta: false, installable: install?.installCommand !== undefined },
      authMethod: { ...install, ...known.provider.authMethod(state) },
      status: state,
    };
  }
  /**
   * Some programs need seconds to tell about an account that we do not know yet. When others can already be used, these
   * follow with a notice. One that was connected before counts as connected until it tells otherwise.
   */
  async function connected(): Promise<readonly KnownProvider[]> {
    const isKnown = ({ provider }: KnownProvider) => lists.isKnown(provider);
    const known = [...all.values()].filter(isKnown);
    const others = [...all.values()].filter((one) => !known.includes(one));
    // Starts with the providers known from before. `look` then corrects the set as the answers
    // come in.
    const found = new Set(known);
    let isAnswered = false;
    let tellFirst = () => {};
    const first = new Promise<void>((resolve) => {
      tellFirst = resolve;
    });
    // Until the caller has its list, an answer just corrects `found`. After that, an answer that
    // contradicts the list is announced, so that pages ask again. The comparison has to come
    // before `found` is updated, or there would be no difference left to see.
    async function look(one: KnownProvider): Promise<void> {
      const { connected: isConnected } = await one.status.get();
      if (isAnswered && isConnected !== found.has(one))
        events.emit(IPC.providerModels.changed, one.provider.id);
      if (isConnected) tellFirst();
      if (isConnected) found.add(one);
      else found.delete(one);
    }
    // The unknown ones start before the wait for the known ones, so that both waits overlap.
    const looking = others.map(look);
    await Promise.race([Promise.all(known.map(look)), wait(SLOW_MS)]);
    // Without any, the page asks the user to connect one. That is worth a longer wait.
    const enough = [Promise.all([first, wait(PATIENCE_MS)]), wait(2 * SLOW_MS)];
    // Ends when all unknown ones have answered, when one provider is connected and 1 second has
    // passed, or after 6 seconds. If a known provider answers as connected after 200 ms and an
    // unknown one hangs, the list is ready after about 1.2 seconds. With nothing connected and a
    // hanging program it takes the full 6.
    await Promise.race([Promise.all(looking), ...enough]);
    isAnswered = true;
    // Filtering `all` gives the order of the providers, where `found` has them in the order of
    // their answers.
    return [...all.values()].filter((one) => found.has(one));
  }

  async function quota(known: KnownProvider): Promise<QuotaInfo> {
    try {
      const answer = await known.quota.get();
      // The answer is spread last, so a `fetchedAt` of its own would win over the present time.
      known.lastQuota = { fetchedAt: Date.now(), ...answer };
      return known.lastQuota;
    } catch {
      void lookAgain(known);
      const note = `${known.provider.label} did not tell its usage`;
      // The order of the spreads matters: the last good windows replace the empty list if there
      // are any, and `stale` and `note` replace whatever that older answer said.
      return { windows: [], ...known.lastQuota, stale: true, note };
    }
  }

  async function signIn(known: KnownProvider): Promise<ConnectAnswer> {
    const { provider } = known;
    if (provider.findSignIn) return provider.findSignIn();
    if (!provider.signInArguments) return failure(`${provider.label} is connected with a key.`);
    // A second window joins the sign-in that is under way, as does a user who comes back to the settings.
    void known.signIn?.then(({ tellAgain }) => tellAgain());
    known.signIn ??= startSignIn(provider, (prompt) =>
      events.emit(IPC.providers.loginPrompt, prompt),
    );
    // Kept for the comparison below. Several callers can wait for one sign-in, and the first to
    // finish clears the field. A later one must not clear a new sign-in that has begun in the
    // meantime.
    const current = known.signIn;
    try {
      return await (await current).ended;
    } finally {
      if (known.signIn === current) known.signIn = undefined;
    }
  }
  async function connect(
    known: KnownProvider,
    input: { readonly apiKey?: unknown; readonly url?: unknown } = {},
  ): Promise<ConnectAnswer> {
    const { connectKey, removeKey, addServer } = known.provider;
    const { apiKey, url } = input;
    let answer: ConnectAnswer;
    // An empty key means removal, but only where the provider can remove one. Elsewhere it goes on
    // to the check below and fails there as too short.
    if (apiKey === '' && removeKey) answer = await removeKey();
    else if (typeof apiKey === 'string') {
      const isKey = API_KEY.test(apiKey.trim());
      if (!isKey) return failure('Enter a valid API key without spaces or control characters.');
      answer = (await connectKey?.(apiKey.trim())) ?? failure('This provider takes no key.');
    } else if (typeof url === 'string') {
      answer = (await addServer?.(url)) ?? failure('This provider has an address of its own.');
    } else answer = await signIn(known);
    if (answer.success) {
      // This clears `lastStatus`, so it has to come before the line that sets it. A slow program
      // then shows as connected, not as one that has not answered. After a removal nothing is
      // presumed, and the next reading decides.
      forget(known);
      if (apiKey !== '') known.lastStatus = { connected: true, installed: true };
      // Other windows can use it, too.
      events.emit(IPC.providerModels.changed, known.provider.id);
    }
    return answer;
  }

  async function install({ provider: { id: providerId, program } }: KnownProvider) {
    if (!program) return failure('There is nothing to install for this provider.');
    const tell = (progress: object) =>
      events.emit(IPC.providers.installProgress, { providerId, ...progress });
    const answer = await installProgram(program, tell, life.signal);
    // One program can serve several providers, so all of them are read again, also after a failed
    // installation.
    for (const { status } of all.values()) status.forget();
    return answer;
  }

  // A failed list becomes an empty one with an error. If it threw, the `Promise.all` in
  // `allModels` would lose the models of all other providers too.
  async function modelsOf(known: KnownProvider, isFresh: boolean): Promise<ProviderModels> {
    const { provider } = known;
    try {
      const models = await (isFresh ? lists.refresh(provider) : lists.list(provider));
      return { providerId: provider.id, models };
    } catch {
      void lookAgain(known);
      const error = `${provider.label} did not tell its models.`;
      return { providerId: provider.id, models: [], error };
    }
  }
  const allModels = async (isFresh: boolean) =>
    Promise.all((await connected()).map((known) => modelsOf(known, isFresh)));
  // Flattening leaves out the errors: a provider whose list failed just adds no models here.
  const catalog = async (isFresh: boolean) =>
    (await allModels(isFresh)).flatMap(({ models }) => models);

  async function connectedModels(): Promise<readonly ConnectedModel[]> {
    const found = await allModels(false);
    return found.flatMap(({ providerId, models }) =>
      models.map((model) => {
        const providerLabel = all.get(providerId)?.provider.label ?? providerId;
        return { providerId, providerLabel, model };
      }),
    );
  }
  async function rateLimits(): Promise<readonly RateLimit[]> {
    const known = await connected();
    return Promise.all(
      known.map(async (one) => {
        const { windows } = await quota(one);
        // Utilization is a fraction, so 1 is a window used up. A window that does not tell it
        // counts as unused.
        const full = windows.filter(({ utilization = 0 }) => utilization >= 1);
        const resets = full.flatMap(({ resetsAt }) => resetsAt ?? []);
        // The latest reset counts, since the provider stays limited until its last full window is
        // free. With full windows that reset at 1000 and 5000, this gives 5000. Without any reset
        // time the field is left out.
        return {
          providerId: one.provider.id,
          limited: full.length > 0,
          ...(resets.length > 0 && { resetsAt: Math.max(...resets) }),
        };
      }),
    );
  }

  return stopAll([
    () => {
      life.abort();
      // `then` also reaches a sign-in whose program is just being started: it is cancelled as soon
      // as it can be.
      for (const { signIn: current } of all.values()) void current?.then(({ cancel }) => cancel());
    },
    router.register(IPC.providers.list, () => Promise.all([...all.values()].map(describe))),
    router.register(
      IPC.providers.status,
      async (_, id) => all.get(id)?.status.get() ?? { connected: false, error: UNKNOWN.error },
    ),
    router.register(IPC.providers.connect, async (_, id, input) => {
      const known = all.get(id);
      return known ? connect(known, input) : UNKNOWN;
    }),
    router.register(IPC.providers.cancelConnect, async (_, id) => {
      // The `connect` request that waits for this sign-in gets its answer from the cancelled
      // program, so nothing needs to be told here.
      (await all.get(id)?.signIn)?.cancel();
    }),
    router.register(IPC.providers.submitLoginCode, async (_, id, code) => {
      const current = await all.get(id)?.signIn;
      return current?.submit(code) ?? failure('No sign-in is waiting for a code.');
    }),
    router.register(IPC.providers.disconnect, async (_, id) => {
      const known = all.get(id);
      if (!known) return UNKNOWN;
      const answer = await known.provider.disconnect();
      // Comes before the event, because pages that hear it ask again at once and would otherwise
      // find the old status.
      forget(known);
      events.emit(IPC.providerModels.changed, id);
      return answer;
    }),
    router.register(IPC.providers.install, async (_, id) => {
      const known = all.get(id);
      if (!known) return UNKNOWN;
      // Requests that come in during an installation share its promise and its answer. Clearing it
      // at the end, also after a failure, lets the next request start anew.
      known.installing ??= install(known).finally(() => {
        known.installing = undefined;
      });
      return known.installing;
    }),
    router.register(IPC.providers.quota, async (_, id) => {
      const known = all.get(id);
      return known ? quota(known) : { windows: [] };
    }),

    router.register(IPC.providers.listConnectedModels, connectedModels),
    router.register(IPC.providers.listModels, async (_, id) => {
      const known = all.get(id);
      return known ? (await modelsOf(known, false)).models : [];
    }),
    router.register(IPC.providers.refreshModels, async (_, id) => {
      const known = all.get(id);
      return known ? (await modelsOf(known, true)).models : [];
    }),
    router.register(IPC.providers.getModelParameters, (_, id, modelId) =>
      modelParameters(stateDir, id, modelId),
    ),
    router.register(IPC.providers.setModelParameter, async (_, id, modelId, key, value) => {
      const known = all.get(id);
      const models = known ? (await modelsOf(known, false)).models : [];
      // Stays undefined when the provider is unknown, its list failed or the list lacks this id.
      // `setModelParameter` gets it like that.
      const model = models.find((one) => one.id === modelId);
      return setModelParameter(stateDir, id, model, key, value);
    }),
    router.register(IPC.providers.clearModelParameters, (_, id, modelId) =>
      clearModelParameters(stateDir, id, modelId),
    ),

    router.register(IPC.models.getAll, () => allModels(false)),
    router.register(IPC.models.refreshAll, () => allModels(true)),
    router.register(IPC.models.refreshProvider, async (_, id) => {
      const known = all.get(id);
      return known ? modelsOf(known, true) : { providerId: id, models: [], error: UNKNOWN.error };
    }),
    router.register(IPC.models.getCatalog, () => catalog(false)),
    router.register(IPC.models.refreshCatalog, () => catalog(true)),
    router.register(IPC.models.getRateLimits, rateLimits),
    router.register(IPC.models.checkRateLimits, () => {
      // Without this, the limits could come from a quota read up to 20 seconds ago.
      for (const known of all.values()) known.quota.forget();
      return rateLimits();
    }),
    router.register(IPC.claudeCode.check, async () => {
      const { code, stdout } = await runCommandOf('claude', ['--version']);
      // Takes the digits and dots at the start: "1.2.3 (name)" gives "1.2.3". Output that starts
      // otherwise gives no version, and `available` depends on the exit code alone.
      const version = /^[\d.]+/.exec(stdout.trim())?.[0];
      return { available: code === 0, ...(version && { version }) };
    }),
  ]);
}
