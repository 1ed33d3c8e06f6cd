/*
 * Connects the editors' requests about code with the language servers of their projects. A request
 * is first sorted into a family, TypeScript or Vue, and then goes to the server kept for that
 * family and project, which is made when first needed. Problems and status travel the other way,
 * as events. Two maps hold the state: the servers by key, and the family found for each project.
 * Both outlive single requests, so what one client opens decides which server another one gets.
 */
import { execFile } from 'node:child_process';
import { isAbsolute } from 'node:path';
import { promisify } from 'node:util';
import { failure, IPC, type LspLocation, type Stop, stopAll } from '@brenvik/shared-types';
import { listFiles } from '../files/listFiles';
import type { HostCore, StartService } from '../hostCore';
import { type StartBackend, startProgram } from './languageBackend';
import { LanguageServer } from './languageServer';
import { typeScriptProgram } from './programs';
import { startVueBackend } from './vueBackend';

const startTypeScript: StartBackend = async (folder, events) =>
  startProgram(await typeScriptProgram(), folder, events);

type Family = 'typescript' | 'vue';
const BACKENDS: Readonly<Record<Family, StartBackend>> = {
  typescript: startTypeScript,
  vue: startVueBackend,
};

const SCRIPTS = new Set(['typescript', 'typescriptreact', 'javascript', 'javascriptreact']);

/** Questions about a text. A server can do more: run commands, write files. */
const ASKABLE = /^(textDocument\/\w+|completionItem\/resolve)$/;

/**
 * The configuration as the compiler itself resolves it. A failed run, one over 10 seconds, too
 * much output or text that is not JSON all give null. The compiler is looked up before the try, so
 * if that fails the caller gets the error instead.
 */
async function readTsConfig(folder: string): Promise<Readonly<Record<string, unknown>> | null> {
  const { command } = await typeScriptProgram();
  try {
    const answer = await promisify(execFile)(command, ['--showConfig', '-p', folder], {
      timeout: 10_000,
      maxBuffer: 64 * 1024 * 1024,
    });
    return JSON.parse(answer.stdout);
  } catch {
    // The folder has none, or one that nobody can read.
    return null;
  }
}

const hasVueFiles = async (folder: string) =>
  (await listFiles(folder)).some(({ name }) => name.endsWith('.vue'));

/**
 * A place comes either as uri and range or as targetUri and targetSelectionRange, and the target
 * form wins where both are present. The answer is wrapped in a list and flattened, so null becomes
 * an empty list, one place a list of one, and a list stays as it is.
 */
type Location = LspLocation & {
  readonly targetUri?: string;
  readonly targetSelectionRange?: LspLocation['range'];
};
/** Servers name one place or several, each in one of two forms. */
const locationsOf = (answer: unknown): readonly LspLocation[] =>
  ([answer ?? []].flat() as Location[]).map(({ uri, range, targetUri, targetSelectionRange }) => ({
    uri: targetUri ?? uri,
    range: targetSelectionRange ?? range,
  }));

/**
 * The backends are a parameter, so the routing below works with others than the two real ones in
 * BACKENDS.
 */
export const languageServers =
  (backends: Readonly<Record<Family, StartBackend>>): StartService =>
  ({ router, events, clients }: HostCore): Stop => {
    const servers = new Map<string, LanguageServer>();
    /** Whether a project's scripts import components, which only Vue's servers can read. */
    const families = new Map<string, Promise<Family>>();

    // Settles which family serves a project. The path must be absolute and the language known,
    // otherwise it throws before anything is remembered.
    async function familyOf(projectPath: string, languageId: string): Promise<Family> {
      if (!isAbsolute(projectPath)) throw new Error(`"${projectPath}" is not a full path.`);
      if (languageId !== 'vue' && !SCRIPTS.has(languageId))
        throw new Error(`Brenvik has no language server for "${languageId}".`);
      // A Vue document settles the matter without listing files, and replaces an earlier
      // "typescript". From then on the project's scripts get the Vue family too.
      if (languageId === 'vue') families.set(projectPath, Promise.resolve('vue'));
      const family =
        families.get(projectPath) ??
        hasVueFiles(projectPath).then((has) => (has ? 'vue' : 'typescript'));
      // The promise is stored, not its result, so requests that arrive during the listing share it
      // instead of listing the folder again.
      families.set(projectPath, family);
      return family;
    }
    // Finds the server for a request, or makes one. A server that already holds the document comes
    // first, even if the project's family has changed since: a script opened with
    // "typescript:/work/shop" stays there after the first component has made the project "vue".
    // Starting, stopping and asking whether it runs all pass through here, so they too leave an
    // entry in the map.
    async function serverOf(projectPath: string, languageId: string, uri = '') {
      const family = await familyOf(projectPath, languageId);
      // The first component of a project may come while its scripts are open.
      const holder = [...servers.values()].find(
        (server) => server.status.projectPath === projectPath && server.holds(uri),
      );
      const key = `${family}:${projectPath}`;
      const known = holder ?? servers.get(key);
      if (known) return known;
      const server = new LanguageServer(
        { key, projectPath, languageId: family },
        backends[family],
        {
          status: (status) => events.emit(IPC.lsp.status.onUpdate, status),
          problems(document, diagnostics) {
            const found = { projectPath, languageId: document.languageId, uri: document.uri };
            // The same document can be open in several clients, and the problems go only to those
            // that hold it, not to everyone as the status does.
            for (const clientId of document.holders)
              events.emitTo(clientId, IPC.lsp.ts.diagnostics, { ...found, diagnostics });
          },
        },
      );
      // Nothing is awaited between the lookup and this line. Two requests at once can therefore
      // not make two servers for one key; an await in between would allow it.
      servers.set(key, server);
      return server;
    }

    async function start(projectPath: string, languageId: string) {
      const server = await serverOf(projectPath, languageId);
      return server.start();
    }
    async function stop(projectPath: string, languageId: string) {
      (await serverOf(projectPath, languageId)).stop();
    }
    async function isRunning(projectPath: string, languageId: string) {
      return (await serverOf(projectPath, languageId)).isRunning;
    }
    type Document = Parameters<LanguageServer['show']>[1];
    // Opening and changing a document both end here. The uri goes along so that a changed document
    // reaches the server that already holds it.
    async function show(clientId: string, projectPath: string, document: Document) {
      const server = await serverOf(projectPath, document.languageId, document.uri);
      server.show(clientId, document);
    }
    // Lets through only methods that match ASKABLE: "textDocument/hover" passes,
    // "workspace/executeCommand" is refused, and so is "textDocument/semanticTokens/full" because
    // of its second slash.
    async function ask(projectPath: string, languageId: string, method: string, params: unknown) {
      if (!ASKABLE.test(method)) throw new Error(`"${method}" cannot be asked here.`);
      // Object() turns null or undefined into an empty object, so parameters without a document,
      // as when a completion is resolved, do not throw here.
      const { textDocument } = Object(params) as { textDocument?: { uri?: string } };
      const server = await serverOf(projectPath, languageId, textDocument?.uri);
      return server.request(method, params);
    }

    const { ts, volar, status } = IPC.lsp;
    return stopAll([
      () => {
        for (const server of servers.values()) server.stop();
      },
      clients.onLeave((clientId) => {
        for (const server of servers.values()) server.closeAll(clientId);
      }),
      router.register(IPC.lsp.getTsConfig, (_, projectPath) => readTsConfig(projectPath)),
      router.register(IPC.lsp.hasVueFiles, (_, projectPath) => hasVueFiles(projectPath)),

      router.register(ts.start, (_, projectPath, languageId) => start(projectPath, languageId)),
      router.register(ts.stop, (_, projectPath, languageId) => stop(projectPath, languageId)),
      router.register(ts.isRunning, (_, projectPath, languageId) =>
        isRunning(projectPath, languageId),
      ),
      router.register(ts.request, (_, { projectPath, languageId, method, params }) =>
        ask(projectPath, languageId, method, params),
      ),
      router.register(ts.openDocument, ({ clientId }, document) =>
        show(clientId, document.projectPath, document),
      ),
      router.register(ts.changeDocument, ({ clientId }, document) =>
        show(clientId, document.projectPath, document),
      ),
      router.register(ts.closeDocument, async ({ clientId }, { projectPath, languageId, uri }) =>
        (await serverOf(projectPath, languageId, uri)).close(clientId, uri),
      ),
      router.register(ts.getDefinition, async (_, { projectPath, languageId, uri, ...position }) =>
        locationsOf(
          await ask(projectPath, languageId, 'textDocument/definition', {
            textDocument: { uri },
            position,
          }),
        ),
      ),

      router.register(volar.start, (_, projectPath) => start(projectPath, 'vue')),
      router.register(volar.stop, (_, projectPath) => stop(projectPath, 'vue')),
      router.register(volar.isRunning, (_, projectPath) => isRunning(projectPath, 'vue')),
      router.register(volar.request, (_, projectPath, method, params) =>
        ask(projectPath, 'vue', method, params),
      ),
      router.register(volar.openDocument, ({ clientId }, projectPath, uri, languageId, text) =>
        show(clientId, projectPath, { uri, languageId, text }),
      ),
      router.register(volar.changeDocument, ({ clientId }, projectPath, uri, _version, text) =>
        show(clientId, projectPath, { uri, languageId: 'vue', text }),
      ),
      router.register(volar.closeDocument, async ({ clientId }, projectPath, uri) =>
        (await serverOf(projectPath, 'vue', uri)).close(clientId, uri),
      ),

      router.register(status.list, () => [...servers.values()].map((server) => server.status)),
      router.register(status.restart, async (_, key) => {
        // Looked up by key alone, so unlike serverOf this makes no server. An unknown key gives a
        // failure here, and an empty list for the logs.
        const server = servers.get(key);
        return server ? server.restart() : failure('There is no such language server.');
      }),
      router.register(status.logs, (_, key, lines) => servers.get(key)?.logs(lines) ?? []),
    ]);
  };

/** What editors know about code: problems, completions, explanations, definitions. */
export const startLanguageServers: StartService = languageServers(BACKENDS);
