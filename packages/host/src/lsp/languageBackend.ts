import type { Stop } from '@brenvik/shared-types';
import { type ServerProgram, startServerProcess } from './serverProcess';

/** As an editor shows it now, saved or not. */
export interface OpenDocument {
  readonly uri: string;
  readonly languageId: string;
  readonly version: number;
  readonly text: string;
}
export interface FileChange {
  readonly uri: string;
  /** The protocol's numbers: created or changed, deleted. */
  readonly type: 1 | 3;
}

export interface BackendEvents {
  readonly log: (line: string) => void;
  readonly problems: (uri: string, problems: readonly unknown[]) => void;
  readonly ended: (reason: string) => void;
}

/** What answers for the languages of a folder: one server, or several that work together. */
export interface LanguageBackend {
  readonly open: (document: OpenDocument) => void;
  readonly change: (document: OpenDocument) => void;
  readonly close: (uri: string) => void;
  readonly filesChanged: (changes: readonly FileChange[]) => void;
  readonly request: (method: string, params: unknown) => Promise<unknown>;
  readonly stop: Stop;
}

export type StartBackend = (folder: string, events: BackendEvents) => Promise<LanguageBackend>;

/** Types for packages that have none would be fetched from the network as soon as a file opens. */
const SETTINGS = {
  disableAutomaticTypeAcquisition: true,
  tsserver: { automaticTypeAcquisition: { enabled: false } },
};
const SECTIONS_WITH_SETTINGS = new Set(['typescript', 'javascript', 'js/ts']);

const PULL_MS = 200;

const isSameFile = (one: string, other: string) =>
  one === other || decodeURIComponent(one) === decodeURIComponent(other);

interface BackendOptions {
  /** Hears what the server tells before anybody else; true: it was meant for this listener alone. */
  readonly hear?: (method: string, params: unknown) => boolean;
}

/** One server program as a backend. */
export async function startProgram(
  program: ServerProgram,
  folder: string,
  events: BackendEvents,
  { hear }: BackendOptions = {},
): Promise<LanguageBackend & { readonly notify: (method: string, params: unknown) => void }> {
  const documents = new Map<string, OpenDocument>();
  /** Documents whose problems have to be asked for, in that order. */
  let stale: readonly string[] = [];
  let pause: NodeJS.Timeout | undefined;

  function tell(method: string, params: unknown): unknown {
    if (hear?.(method, params)) return null;
    switch (method) {
      case 'workspace/configuration': {
        const { items } = params as { items: readonly { section?: string }[] };
        return items.map(({ section = '' }) =>
          SECTIONS_WITH_SETTINGS.has(section) ? SETTINGS : null,
        );
      }
      case 'workspace/applyEdit':
        return { applied: false };
      case 'workspace/diagnostic/refresh':
        pullSoon();
        return null;
      case 'window/logMessage':
      case 'window/showMessage':
        events.log((params as { message: string }).message);
        return null;
      case 'textDocument/publishDiagnostics': {
        const { uri, diagnostics } = params as { uri: string; diagnostics: readonly unknown[] };
        // Servers write "@" and ":" in an address in other ways than editors do.
        const known = [...documents.keys()].find((open) => isSameFile(open, uri));
        if (known) events.problems(known, diagnostics);
        return null;
      }
      default:
        return null;
    }
  }
  const server = await startServerProcess(program, folder, { ...events, tell });

  /** Newer servers tell no problems by themselves. A change in one file may bring some to every other. */
  function pullSoon(first?: string) {
    if (!server.capabilities.diagnosticProvider) return;
    stale = [...new Set([...(first ? [first] : []), ...stale, ...documents.keys()])];
    clearTimeout(pause);
    pause = setTimeout(() => void pull(), PULL_MS);
  }
  async function pull() {
    const asked = pause;
    for (const uri of stale) {
      const document = documents.get(uri);
      if (!document) continue;
      const answer = await server
        .request('textDocument/diagnostic', { textDocument: { uri } })
        .catch(() => undefined);
      // A newer change has begun another round, and this answer may be about an older text.
      if (pause !== asked) return;
      stale = stale.filter((other) => other !== uri);
      const { items } = (answer ?? {}) as { items?: readonly unknown[] };
      if (items) events.problems(uri, items);
    }
  }

  return {
    open(document) {
      documents.set(document.uri, document);
      server.notify('textDocument/didOpen', { textDocument: document });
      pullSoon(document.uri);
    },
    change(document) {
      documents.set(document.uri, document);
      const { uri, version, text } = document;
      server.notify('textDocument/didChange', {
        textDocument: { uri, version },
        contentChanges: [{ text }],
      });
      pullSoon(uri);
    },
    close(uri) {
      if (documents.delete(uri)) server.notify('textDocument/didClose', { textDocument: { uri } });
    },
    filesChanged(changes) {
      server.notify('workspace/didChangeWatchedFiles', { changes });
      pullSoon();
    },
    request: server.request,
    notify: server.notify,
    stop() {
      clearTimeout(pause);
      server.stop();
    },
  };
}
