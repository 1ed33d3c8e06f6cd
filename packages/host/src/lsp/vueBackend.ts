/*
 * Makes two language servers look like one backend for a project with Vue components. Scripts go
 * to the TypeScript server alone, components to both, and the answers are merged. Vue's server
 * also sends questions of its own, which are passed to the TypeScript server and answered by
 * notification. The two live and die together: when one ends, both are stopped.
 */
import {
  type BackendEvents,
  type LanguageBackend,
  type OpenDocument,
  startProgram,
} from './languageBackend';
import { vueProgram, vueTypeScriptProgram } from './programs';

const isVue = ({ uri }: { readonly uri: string }) => uri.endsWith('.vue');

interface Completion {
  readonly isIncomplete?: boolean;
  readonly items: readonly CompletionItem[];
}
interface CompletionItem {
  readonly data?: unknown;
}
const asCompletion = (answer: unknown): Completion =>
  Array.isArray(answer) ? { items: answer } : ((answer as Completion | null) ?? { items: [] });
const asList = (answer: unknown) => (Array.isArray(answer) ? answer : answer ? [answer] : []);

/**
 * Vue's server knows templates and styles, and asks a TypeScript server for everything else. That one also answers for
 * the scripts of a component, and for the project's other files, which import components.
 */
export async function startVueBackend(
  folder: string,
  { log, problems, ended }: BackendEvents,
): Promise<LanguageBackend> {
  // Problems by file and then by server. A server reports its whole list for a file, so it
  // replaces only its own, and the two lists are joined before they are passed on.
  const found = new Map<string, Map<string, readonly unknown[]>>();
  const eventsOf = (name: string): BackendEvents => ({
    log: (line) => log(`${name}: ${line}`),
    problems(uri, list) {
      const ofFile = found.get(uri) ?? new Map<string, readonly unknown[]>();
      found.set(uri, ofFile.set(name, list));
      problems(uri, [...ofFile.values()].flat());
    },
    // Neither is of use alone.
    ended(reason) {
      stop();
      ended(reason);
    },
  });
  // Grows with the start: first it does nothing, then it stops the scripts' server, at last both.
  // An end during the start thus stops what is already there.
  let stop = () => {};

  // This one comes first, because the Vue server can ask for it as soon as it runs.
  const scripts = await startProgram(vueTypeScriptProgram(), folder, eventsOf('TypeScript'));
  stop = scripts.stop;
  const templates = await startProgram(vueProgram(), folder, eventsOf('Vue'), {
    hear(method, params) {
      if (method !== 'tsserver/request') return false;
      const [[id, command, args]] = params as [[number, string, unknown]];
      scripts
        .request('workspace/executeCommand', {
          command: 'typescript.tsserverRequest',
          arguments: [command, args],
        })
        .catch(() => undefined)
        .then((answer) => {
          // A failed command arrives here as undefined. The response is still sent under the same
          // id, with no body, so that the question does not stay open.
          const { body } = (answer ?? {}) as { body?: unknown };
          templates.notify('tsserver/response', [id, body]);
        });
      return true;
    },
  });
  stop = () => {
    templates.stop();
    scripts.stop();
  };

  const both = [scripts, templates] as const;
  const serversOf = (document: { readonly uri: string }) => (isVue(document) ? both : [scripts]);

  async function request(method: string, params: unknown): Promise<unknown> {
    if (method === 'completionItem/resolve') {
      // Undoes the wrapping done for completions: "from" picks the server, and the item gets its
      // own data back before it is sent there.
      const { data, ...item } = params as { data: { from: 0 | 1; data: unknown } };
      return both[data.from].request(method, { ...item, data: data.data });
    }
    const { textDocument } = params as { textDocument: { uri: string } };
    // A server that fails counts as null, so the other's answer still gets through. The order
    // stays that of "both", and so the index of an answer is also the index of its server.
    const answers = await Promise.all(
      serversOf(textDocument).map((server) => server.request(method, params).catch(() => null)),
    );
    if (method === 'textDocument/completion') {
      const lists = answers.map(asCompletion);
      return {
        isIncomplete: lists.some(({ isIncomplete }) => isIncomplete),
        // Only the server that named an item can say more about it.
        items: lists.flatMap(({ items }, from) =>
          items.map((item) => ({ ...item, data: { from, data: item.data } })),
        ),
      };
    }
    if (method === 'textDocument/definition') return answers.flatMap(asList);
    // Other answers cannot be merged, so the first that is not null wins, and the TypeScript
    // server is asked first.
    return answers.find((answer) => answer !== null) ?? null;
  }

  function each(act: (server: LanguageBackend) => void, document: { readonly uri: string }) {
    for (const server of serversOf(document)) act(server);
  }
  return {
    open: (document: OpenDocument) => each((server) => server.open(document), document),
    change: (document: OpenDocument) => each((server) => server.change(document), document),
    close(uri) {
      found.delete(uri);
      each((server) => server.close(uri), { uri });
    },
    filesChanged(changes) {
      for (const server of both) server.filesChanged(changes);
    },
    request,
    stop: () => stop(),
  };
}
