/*
 * Keeps a language server going for one folder while editors come and go. The open documents are
 * held here and not only in the server, so a new server can be given all of them after a crash, an
 * idle stop or an installation. Calls reach it through #use, which starts one when there is none,
 * and each way of ending it goes through #leave. The end or failure of a start counts only while
 * that start is still the current #backend.
 */
import { access } from 'node:fs/promises';
import { pathToFileURL } from 'node:url';
import { done, failure, type LspServerStatus, messageOf, type Result } from '@brenvik/shared-types';
import { watchFolder } from '../files/watchFolder';
import type { FileChange, LanguageBackend, OpenDocument, StartBackend } from './languageBackend';

interface HeldDocument extends OpenDocument {
  /** The clients that show it. */
  readonly holders: ReadonlySet<string>;
}

export interface LanguageServerEvents {
  readonly status: (status: LspServerStatus) => void;
  readonly problems: (document: HeldDocument, problems: readonly unknown[]) => void;
}

/** A server that nobody asks anything holds much memory for nothing. The next key or question starts it again. */
const IDLE_MS = 10 * 60_000;
const UNUSED_MS = 60_000;

/** A crash is no news to the user as long as the next start helps. */
const MOST_CRASHES = 3;
/**
 * The count has to exceed MOST_CRASHES within this time. Crashes at minutes 0, 1, 2 and 3 fail the
 * server; with the last at 5.5 the first has dropped out, three remain, and it is not given up.
 */
const CRASHES_MS = 5 * 60_000;

const KEPT_LINES = 1000;
const LONGEST_LINE = 2000;
const MOST_PROBLEMS = 1000;

/** An installation changes packages, and nobody watches those. */
const INSTALLATION =
  /(^|\/)(package-lock\.json|npm-shrinkwrap\.json|yarn\.lock|pnpm-lock\.yaml|bun\.lockb?)$/;

/** The language server of a folder, through its crashes and pauses: what editors have open, it knows after each start. */
export class LanguageServer {
  status: LspServerStatus;
  readonly #events: LanguageServerEvents;
  readonly #startBackend: StartBackend;
  readonly #documents = new Map<string, HeldDocument>();
  readonly #lines: string[] = [];
  /**
   * Holds the start as a promise, so calls made during a start share it, and comparing it tells
   * whether an event is about the current one.
   */
  #backend: Promise<LanguageBackend> | undefined;
  #idle: NodeJS.Timeout | undefined;
  #stopWatching = () => {};
  #crashes: number[] = [];

  constructor(
    identity: Pick<LspServerStatus, 'key' | 'projectPath' | 'languageId'>,
    startBackend: StartBackend,
    events: LanguageServerEvents,
  ) {
    this.status = { ...identity, state: 'stopped' };
    this.#startBackend = startBackend;
    this.#events = events;
  }

  get isRunning(): boolean {
    return this.status.state === 'running';
  }
  /**
   * Drops the old error first, so that of a failure does not cling to a later state.
   */
  #tell(state: LspServerStatus['state'], error?: string): void {
    const { error: _, ...identity } = this.status;
    this.status = { ...identity, state, ...(error && { error }) };
    this.#events.status(this.status);
  }
  #log(text: string): void {
    for (const line of text.split(/\r?\n/)) {
      if (line.trim()) this.#lines.push(line.slice(0, LONGEST_LINE));
    }
    if (this.#lines.length > KEPT_LINES) this.#lines.splice(0, this.#lines.length - KEPT_LINES);
  }
  logs(count = KEPT_LINES): readonly string[] {
    return this.#lines.slice(-Math.max(0, count));
  }

  /** The running one, or one that starts now. */
  #use(): Promise<LanguageBackend> {
    this.#rest();
    if (this.#backend) return this.#backend;
    const { projectPath } = this.status;
    this.#tell('starting');
    this.#log(`Starting in ${projectPath}`);
    const starting = this.#startBackend(projectPath, {
      log: (text) => this.#log(text),
      problems: (uri, problems) => {
        const document = this.#documents.get(uri);
        if (document) this.#events.problems(document, problems.slice(0, MOST_PROBLEMS));
      },
      ended: (reason) => {
        // A server that was left may still report its end, which must not bring down its
        // successor. A start that both fails and reports its end counts once, since the first
        // report already clears or replaces #backend.
        if (this.#backend === starting) this.#crashed(reason);
      },
    });
    this.#backend = starting;
    // Attached before the promise is handed out, so the documents are open and the status is told
    // before a caller's own continuation runs.
    starting.then(
      (backend) => {
        if (this.#backend !== starting) return;
        for (const document of this.#documents.values()) backend.open(document);
        this.#watch(backend);
        this.#tell('running');
      },
      (error) => {
        if (this.#backend === starting) this.#crashed(messageOf(error));
      },
    );
    return starting;
  }

  #watch(backend: LanguageBackend): void {
    const { projectPath } = this.status;
    this.#stopWatching();
    this.#stopWatching = watchFolder(projectPath, (paths) => {
      if ([...paths].some((path) => INSTALLATION.test(path))) {
        // A fresh start reads the new packages. It does not pass through #crashed, so
        // installations use up none of the allowed crashes.
        this.#leave();
        void this.#use().catch(() => {});
        return;
      }
      void existing(paths).then((changes) => backend.filesChanged(changes));
    });
  }

  #crashed(reason: string): void {
    this.#log(reason);
    this.#leave();
    const now = Date.now();
    this.#crashes = [...this.#crashes.filter((at) => at > now - CRASHES_MS), now];
    if (this.#crashes.length > MOST_CRASHES) {
      this.#tell('failed', reason);
      return;
    }
    this.#tell('stopped');
    // With nothing open, the next call starts it. A failure of this start comes back to #crashed,
    // so nothing is left to catch here.
    if (this.#documents.size > 0) void this.#use().catch(() => {});
  }

  /**
   * Clears #backend at once but stops the server when its start has finished. One that is left
   * halfway is stopped too, and #use need not wait for it.
   */
  #leave(): void {
    clearTimeout(this.#idle);
    this.#stopWatching();
    this.#stopWatching = () => {};
    const left = this.#backend;
    this.#backend = undefined;
    left?.then(
      (backend) => backend.stop(),
      () => {},
    );
  }

  /**
   * Runs on each #use, so the pause is counted from the last one. The timer ends in stop(), which
   * keeps #documents for the next start.
   */
  #rest(): void {
    clearTimeout(this.#idle);
    const waitMs = this.#documents.size > 0 ? IDLE_MS : UNUSED_MS;
    this.#idle = setTimeout(() => this.stop(), waitMs);
    this.#idle.unref();
  }

  async start(): Promise<Result> {
    if (this.status.state === 'failed') return failure(this.status.error ?? 'It keeps ending.');
    try {
      await this.#use();
      return done;
    } catch (error) {
      return failure(messageOf(error));
    }
  }

  /** On the user's word also after it has given up. */
  restart(): Promise<Result> {
    this.#crashes = [];
    // Has to come before start(), which refuses while the status is 'failed'.
    this.stop();
    return this.start();
  }

  stop(): void {
    this.#leave();
    if (this.status.state !== 'stopped') this.#tell('stopped');
  }

  #send(act: (backend: LanguageBackend) => void): void {
    // The caller has already changed #documents, so a restart hands the change over.
    if (this.status.state === 'failed') return;
    // A start that is under way brings all documents with it.
    const isKnown = this.isRunning;
    void this.#use().then(
      (backend) => isKnown && act(backend),
      () => {},
    );
  }

  holds(uri: string): boolean {
    return this.#documents.has(uri);
  }

  /** The text of an editor, when it opens and after each change: a host that was started anew knows of none. */
  show(clientId: string, { uri, languageId, text }: Omit<OpenDocument, 'version'>): void {
    const known = this.#documents.get(uri);
    // The same text from the same client neither wakes a paused server nor prolongs its stay. From
    // a second client it goes on, adding a holder and raising the version, from 1 to 2 for
    // example.
    if (known?.text === text && known.holders.has(clientId)) return;
    const holders = new Set([...(known?.holders ?? []), clientId]);
    const document = { uri, languageId, text, version: (known?.version ?? 0) + 1, holders };
    this.#documents.set(uri, document);
    this.#send((backend) => (known ? backend.change(document) : backend.open(document)));
  }

  close(clientId: string, uri: string): void {
    const known = this.#documents.get(uri);
    if (!known?.holders.has(clientId)) return;
    const holders = new Set([...known.holders].filter((holder) => holder !== clientId));
    if (holders.size > 0) {
      this.#documents.set(uri, { ...known, holders });
      return;
    }
    // Deleted before #send, so #rest picks the shorter wait when this was the last document. A
    // server that is not running needs no word: its next start opens only what is left.
    this.#documents.delete(uri);
    if (this.isRunning) this.#send((backend) => backend.close(uri));
  }

  closeAll(clientId: string): void {
    for (const uri of [...this.#documents.keys()]) this.close(clientId, uri);
  }

  async request(method: string, params: unknown): Promise<unknown> {
    // After giving up the answer is null, while a start that fails now rejects.
    if (this.status.state === 'failed') return null;
    const backend = await this.#use();
    return backend.request(method, params);
  }
}

/**
 * Asks the disk what became of each path: one that can be reached now counts as created or
 * changed, any other as deleted.
 */
async function existing(paths: ReadonlySet<string>): Promise<FileChange[]> {
  return Promise.all(
    [...paths].map(async (path) => ({
      uri: pathToFileURL(path).href,
      type: await access(path).then(
        () => 1 as const,
        () => 3 as const,
      ),
    })),
  );
}
