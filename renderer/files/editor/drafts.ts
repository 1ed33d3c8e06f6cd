/**
 * What was typed and never saved. It outlives its editor, the page and the app, and comes back when the file is opened
 * again.
 */
export interface Draft {
  /** With its byte order mark, like everything here. */
  readonly text: string;
  /** What the disk held when it was begun. */
  readonly baseline: string;
}
interface StoredDraft extends Draft {
  readonly page: string;
  readonly path: string;
  readonly keptAt: number;
}

const STORE = 'drafts';

/** Two windows may edit one file, and each has drafts of its own. */
const PAGE = crypto.randomUUID();
const lockOf = (page: string) => `brenvik-page:${page}`;
/** The browser lets go of it when the page ends, however it ends. Without locks every draft counts as left behind. */
navigator.locks?.request(lockOf(PAGE), () => new Promise(() => {})).catch(() => undefined);

async function pagesAlive(): Promise<ReadonlySet<string | undefined>> {
  const locks = await navigator.locks?.query();
  return new Set(locks?.held?.map(({ name }) => name));
}

const answered = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

let opening: Promise<IDBDatabase> | undefined;
let database: IDBDatabase | undefined;
async function openDatabase(): Promise<IDBDatabase> {
  opening ??= (async () => {
    const request = indexedDB.open('brenvik-drafts', 1);
    request.onupgradeneeded = () =>
      request.result.createObjectStore(STORE, { keyPath: ['path', 'page'] });
    database = await answered(request);
    return database;
  })();
  return opening;
}

/** In one go with the call where the database is open: a page that is leaving gets no second turn. */
function change(act: (store: IDBObjectStore) => void): void {
  const run = (opened: IDBDatabase) => {
    const transaction = opened.transaction(STORE, 'readwrite');
    act(transaction.objectStore(STORE));
    transaction.commit();
  };
  // Without storage (a private window, a full disk) drafts last as long as the page.
  if (database) run(database);
  else openDatabase().then(run, () => undefined);
}

const own = new Map<string, Draft>();

export function keepDraft(path: string, draft: Draft): void {
  own.set(path, draft);
  const stored: StoredDraft = { ...draft, path, page: PAGE, keptAt: Date.now() };
  change((store) => store.put(stored));
}

export function forgetDraft(path: string): void {
  if (own.delete(path)) change((store) => store.delete([path, PAGE]));
}

/** This page's draft of the file, or the last one of a page that is gone. */
export async function findDraft(path: string): Promise<Draft | undefined> {
  const known = own.get(path);
  if (known) return known;
  try {
    const store = (await openDatabase()).transaction(STORE).objectStore(STORE);
    const ofPath = IDBKeyRange.bound([path], [path, []]);
    const stored: readonly StoredDraft[] = await answered(store.getAll(ofPath));
    if (stored.length === 0) return undefined;
    const alive = await pagesAlive();
    const left = stored
      .filter(({ page }) => !alive.has(lockOf(page)))
      .toSorted((one, other) => other.keptAt - one.keptAt);
    const [newest] = left;
    if (!newest) return undefined;
    // From now on it is this page's.
    keepDraft(path, newest);
    change((all) => {
      for (const { page } of left) all.delete([path, page]);
    });
    return newest;
  } catch {
    // Storage that cannot be read holds nothing that could be shown.
    return undefined;
  }
}
