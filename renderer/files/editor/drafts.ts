import { writeStorage } from '../../app/storage';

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
const LEAVING = 'brenvik-draft:';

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
async function openDatabase(): Promise<IDBDatabase> {
  opening ??= (async () => {
    const request = indexedDB.open('brenvik-drafts', 1);
    request.onupgradeneeded = () =>
      request.result.createObjectStore(STORE, { keyPath: ['path', 'page'] });
    return answered(request);
  })();
  return opening;
}
async function change(act: (store: IDBObjectStore) => void): Promise<void> {
  try {
    act((await openDatabase()).transaction(STORE, 'readwrite').objectStore(STORE));
  } catch {
    // Without storage (a private window, a full disk) drafts last as long as the page.
  }
}

const lastKeyOf = (path: string, page: string = PAGE) => `${LEAVING}${page}:${path}`;
const own = new Map<string, Draft>();
const stored = (path: string, draft: Draft): StoredDraft => ({
  ...draft,
  path,
  page: PAGE,
  keptAt: Date.now(),
});

export function keepDraft(path: string, draft: Draft): void {
  own.set(path, draft);
  void change((store) => store.put(stored(path, draft)));
}

/** The database no longer takes what a page hands it while it leaves. This storage does, up to a few megabytes. */
export function keepLastDraft(path: string, draft: Draft): void {
  own.set(path, draft);
  try {
    localStorage.setItem(lastKeyOf(path), JSON.stringify(stored(path, draft)));
  } catch {
    // Of a text as long as that, what was typed since the last pause is lost.
  }
}

export function forgetDraft(path: string): void {
  if (!own.delete(path)) return;
  void change((store) => store.delete([path, PAGE]));
  writeStorage(lastKeyOf(path), undefined);
}

function lastDraftsOf(path: string): StoredDraft[] {
  const keys = Object.keys(localStorage).filter(
    (key) => key.startsWith(LEAVING) && key.endsWith(`:${path}`),
  );
  return keys.map((key) => JSON.parse(localStorage.getItem(key) ?? ''));
}

/** This page's draft of the file, or the last one of a page that is gone. */
export async function findDraft(path: string): Promise<Draft | undefined> {
  const known = own.get(path);
  if (known) return known;
  try {
    const alive = await pagesAlive();
    const store = (await openDatabase()).transaction(STORE).objectStore(STORE);
    const ofPath = IDBKeyRange.bound([path], [path, []]);
    const kept: readonly StoredDraft[] = await answered(store.getAll(ofPath));
    const newest = [...kept, ...lastDraftsOf(path)]
      .filter((draft) => draft.path === path && !alive.has(lockOf(draft.page)))
      .toSorted((one, other) => one.keptAt - other.keptAt)
      .at(-1);
    if (!newest) return undefined;
    // From now on it is this page's. What another window left of the same file waits for the next one.
    keepDraft(path, newest);
    void change((all) => all.delete([path, newest.page]));
    writeStorage(lastKeyOf(path, newest.page), undefined);
    return newest;
  } catch {
    // Storage that cannot be read holds nothing that could be shown.
    return undefined;
  }
}
