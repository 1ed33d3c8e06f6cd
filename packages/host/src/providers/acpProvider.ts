/*
 * Builds a provider for each agent program in a table, whose optional fields decide how one signs
 * in, signs out and is asked for its status. A stored API key goes first: with one, the status
 * does not ask the program, and disconnecting just removes the key. Otherwise the account tells
 * whether the program is signed in. Models come from the account too, and Gemini's get their
 * context sizes from its web service when there is a key.
 */
import { failure, GEMINI_MODELS_URL, type ProviderAuthMethod, textOf } from '@brenvik/shared-types';
import { ACP_PROGRAMS } from '../agents/acp/acpPrograms';
import { findProgram } from '../agents/program/findProgram';
import { listOf } from '../agents/told';
import { askAcp, readAcpAccount } from './askAcp';
import { askApi, checkKey } from './askApi';
import { ACCOUNT_FRESH_MS, createProgramAccount } from './programAccount';
import { runCommandOf, signOutOf } from './programs';
import type { Provider } from './provider';
import { providerKey, removeProviderKey, storeProviderKey } from './providerKeys';

/**
 * With `signInArguments` or `howToSignIn`, a provider counts as one with a browser sign-in. With
 * neither, as for Gemini, it is connected by a pasted key or through the program itself.
 */
interface AcpAccount {
  readonly id: string;
  readonly label: string;
  readonly signInArguments?: readonly string[];
  /** Without them, the program is asked to sign out. */
  readonly signOutArguments?: readonly string[];
  /** A command that tells whether the program is signed in, where it cannot be asked without a sign-in. */
  readonly statusArguments?: readonly string[];
  /**
   * Laid over the computed `kind`, but under the notes and `canSignOut`, which are spread after
   * it.
   */
  readonly authMethod?: Partial<ProviderAuthMethod>;
  /** How to sign in where we cannot start it. */
  readonly howToSignIn?: string;
}

const ACCOUNTS: readonly AcpAccount[] = [
  {
    id: 'cursor',
    label: 'Cursor',
    signInArguments: ['login'],
    signOutArguments: ['logout'],
    statusArguments: ['status'],
  },
  { id: 'copilot', label: 'Copilot', signInArguments: ['login'] },
  {
    id: 'gemini',
    label: 'Gemini',
    authMethod: { consoleUrl: 'https://aistudio.google.com/apikey' },
  },
  {
    id: 'grok',
    label: 'Grok',
    signInArguments: ['login'],
    signOutArguments: ['logout'],
    authMethod: { alternativeProviderId: 'xai' },
  },
  {
    id: 'kimi',
    label: 'Kimi',
    signInArguments: ['login'],
    authMethod: { alternativeProviderId: 'kimi-platform' },
  },
  {
    id: 'qwen',
    label: 'Qwen',
    howToSignIn: 'Run "qwen" in a terminal and type "/auth". Then sign in here.',
  },
];

/** A program can say so with a good end. */
const SIGNED_OUT =
  /\bnot (logged|signed) in\b|not authenticated|"(isAuthenticated|loggedIn)":\s*false/i;

/**
 * Maps the id of a model to its input limit. The service writes ids as `models/abc` while the
 * lookup uses `abc`, so the prefix goes. The limits stay unchecked here; the caller takes only
 * numbers.
 */
async function geminiWindows(apiKey: string): Promise<ReadonlyMap<unknown, unknown>> {
  const headers = { 'x-goog-api-key': apiKey };
  const { body } = await askApi(`${GEMINI_MODELS_URL}?pageSize=1000`, { headers });
  return new Map(
    listOf(body.models).map(({ name, inputTokenLimit }) => [
      textOf(name)?.replace(/^models\//, ''),
      inputTokenLimit,
    ]),
  );
}

function acpProvider(definition: AcpAccount, stateDir: string): Provider {
  const { id, label, signInArguments, signOutArguments, statusArguments, howToSignIn } = definition;
  const program = ACP_PROGRAMS[id]?.command ?? 'gemini';
  // Looked up at each use, so a key that was just stored or removed counts at once.
  const key = () => providerKey(stateDir, id);

  const account = createProgramAccount(stateDir, id, async () => {
    // With a key, the program's own sign-in does not matter, so the status command is skipped.
    if (statusArguments && !key()) {
      const { code, stdout, stderr } = await runCommandOf(program, statusArguments);
      // Both outputs are searched, since the words can stand in either. A match ends the reading
      // here, before the program is asked for its account.
      if (code !== 0 || SIGNED_OUT.test(stdout + stderr)) return { isSignedIn: false, models: [] };
    }
    return readAcpAccount(stateDir, id, key());
  });

  return {
    id,
    label,
    program,
    signInArguments,
    freshMs: ACCOUNT_FRESH_MS,
    forget: account.forget,
    // Later spreads win over earlier ones, so their order matters. The two notes about signing in
    // by hand and about a missing CLI cannot meet, as one needs the program installed and the
    // other needs it absent.
    authMethod({ connected, installed }) {
      const hasKey = key() !== undefined;
      // Gemini without a key and not connected gives `api-key-paste`. Once it is signed in by its
      // own means, still without a key, it gives `program`.
      const takesKey = id === 'gemini' && installed && (hasKey || !connected);
      return {
        kind:
          signInArguments || howToSignIn ? 'oauth-browser' : takesKey ? 'api-key-paste' : 'program',
        ...definition.authMethod,
        ...((hasKey || !signInArguments) && { canSignOut: false }),
        ...(hasKey && signInArguments && { note: 'Connected with an API key.' }),
        ...(howToSignIn && installed && !connected && { note: howToSignIn }),
        ...(!signInArguments && !installed && { note: 'Its CLI is not installed yet.' }),
      };
    },
    async status() {
      // Comes before the key: without its program, a provider is not connected even if a key is
      // stored.
      if (!(await findProgram(program))) return { connected: false, installed: false };
      if (key()) return { connected: true, installed: true, plan: 'API key' };
      const { isSignedIn, isSilent } = await account.known();
      const error = `${label} did not answer. It may need an update.`;
      // A silent program only adds the error; whether it is connected still follows from the
      // account.
      return { connected: isSignedIn, installed: true, ...(isSilent && { error }) };
    },
    async models() {
      const { models } = await account.fresh();
      const apiKey = key();
      if (id !== 'gemini' || !apiKey) return models;
      // The sizes are an extra. When the request fails, the map is empty and the models go out as
      // the program told them.
      const windows = await geminiWindows(apiKey).catch(() => new Map());
      return models.map((model) => {
        const size = windows.get(model.id);
        return { ...model, ...(typeof size === 'number' && { contextWindow: size }) };
      });
    },
    ...(howToSignIn && {
      async findSignIn() {
        // The user signs in from a terminal, so nothing is started here and only the account is
        // read.
        const { isSignedIn } = await account.read();
        return isSignedIn ? { success: true } : failure(`${label} is not signed in yet.`);
      },
    }),
    quota: async () => ({ windows: [], note: 'Tells no usage.' }),
    ...(id === 'gemini' && {
      async connectKey(apiKey) {
        const headers = { 'x-goog-api-key': apiKey };
        const checked = await checkKey('Google', GEMINI_MODELS_URL, headers);
        // Stored only after the check, so a refused key leaves an earlier one in place.
        if (checked.success) storeProviderKey(stateDir, id, apiKey);
        return checked;
      },
    }),
    ...(id === 'cursor' && {
      async connectKey(apiKey) {
        // The key is handed over directly, because it is not stored yet. A call that fails gives
        // `undefined`, which keeps "could not be checked" apart from "not accepted".
        const told = await readAcpAccount(stateDir, id, apiKey).catch(() => undefined);
        if (!told) return failure('Cursor could not check the key. Try again in a moment.');
        if (!told.isSignedIn) return failure('Cursor did not accept this key.');
        storeProviderKey(stateDir, id, apiKey);
        return { success: true };
      },
      async removeKey() {
        removeProviderKey(stateDir, id);
        return { success: true };
      },
    }),
    async disconnect() {
      // Removing the key is all that happens here. A sign-in of the program itself stays, and
      // takes a second disconnect.
      if (key()) {
        removeProviderKey(stateDir, id);
        return { success: true };
      }
      if (signOutArguments) return signOutOf(program, signOutArguments);
      try {
        // Reached without a key and without a sign-out command, so the program is asked over its
        // own protocol.
        await askAcp(stateDir, id, undefined, (client) => client.request('logout', {}));
        return { success: true };
      } catch {
        return failure(`${label} could not be signed out.`);
      }
    },
  };
}

/**
 * Each entry still waits for the state folder, and makes its provider only when it is called with
 * one.
 */
export const acpProviders = ACCOUNTS.map(
  (definition) => (stateDir: string) => acpProvider(definition, stateDir),
);
