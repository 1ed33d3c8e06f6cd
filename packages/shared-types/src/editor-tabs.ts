/**
 * Turns a project's stored editor tabs, in the current form, the older one or both, into one state
 * in which both forms agree. Entries are merged by file path, so a file has at most one tab. The
 * lists of the older form are then derived from the merged tabs and not copied from the stored
 * state.
 */
export interface EditorTab {
  readonly id: string;
  readonly filePath: string;
  readonly pinned: boolean;
  readonly dirty: boolean;
  readonly preview: boolean;
  /** Milliseconds since the Unix epoch. */
  readonly lastAccessed: number;
}

/** `openTabs`, `activeTab` and `modifiedTabs` repeat the list in its older form. */
export interface EditorTabState {
  readonly editorTabs: readonly EditorTab[];
  readonly activeEditorTabId: string | null;
  readonly openTabs: readonly string[];
  readonly activeTab: string | null;
  readonly modifiedTabs: readonly string[];
}

/** A project's stored state may use the current form, the older one, or both. */
export type StoredEditorTabState = Partial<Omit<EditorTabState, 'editorTabs'>> & {
  readonly editorTabs?: readonly Partial<EditorTab>[];
};

export function buildEditorTabId(filePath: string): string {
  return `tab:${filePath}`;
}

/**
 * Fills the gaps of a partly known tab. The path comes from the argument, even if `known` has
 * another one.
 */
export function createEditorTab(filePath: string, known: Partial<EditorTab> = {}): EditorTab {
  return {
    id: known.id || buildEditorTabId(filePath),
    filePath,
    pinned: Boolean(known.pinned),
    dirty: Boolean(known.dirty),
    preview: known.preview ?? false,
    lastAccessed: known.lastAccessed ?? Date.now(),
  };
}

export function normalizeEditorTabState(stored?: StoredEditorTabState | null): EditorTabState {
  const modified = new Set(stored?.modifiedTabs);
  const byPath = new Map<string, EditorTab>();

  function put(filePath: string | undefined, known: Partial<EditorTab> = {}) {
    if (!filePath) return;
    const tab = byPath.get(filePath);
    // An explicit `dirty: false` wins over `modifiedTabs`; only an entry without the value falls
    // back to the tab so far and to that list.
    const news = { ...known, dirty: known.dirty ?? (tab?.dirty || modified.has(filePath)) };
    // A map keeps the position of a key that is set again.
    byPath.set(filePath, tab ? mergeTab(tab, news) : createEditorTab(filePath, news));
  }
  // The full tabs go first, so they set the order, and `openTabs` only appends paths that are
  // still unknown.
  for (const tab of stored?.editorTabs ?? []) put(tab.filePath, tab);
  for (const filePath of stored?.openTabs ?? []) put(filePath);

  const editorTabs = [...byPath.values()];
  // A stored id or path may belong to a tab that is gone. The last tab then takes over, so the
  // result is null only without tabs.
  const active =
    editorTabs.find((tab) => tab.id === stored?.activeEditorTabId) ??
    byPath.get(stored?.activeTab ?? '') ??
    editorTabs.at(-1);
  return {
    editorTabs,
    activeEditorTabId: active?.id ?? null,
    openTabs: editorTabs.map((tab) => tab.filePath),
    activeTab: active?.filePath ?? null,
    modifiedTabs: editorTabs.filter((tab) => tab.dirty).map((tab) => tab.filePath),
  };
}

/**
 * Later values win where they are given, except that the access time never goes back.
 */
function mergeTab(tab: EditorTab, news: Partial<EditorTab>): EditorTab {
  return createEditorTab(tab.filePath, {
    id: news.id || tab.id,
    pinned: news.pinned ?? tab.pinned,
    dirty: news.dirty,
    preview: news.preview ?? tab.preview,
    lastAccessed: Math.max(news.lastAccessed ?? 0, tab.lastAccessed) || tab.lastAccessed,
  });
}
