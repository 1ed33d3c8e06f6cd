/*
 * Checks that a panel's tabs come back from storage and that opening, closing, renaming and
 * deleting leave the expected row of tabs. Each state is turned into one line of text with the
 * active tab in brackets, so order and choice are compared together.
 */
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest';
import {
  BROWSER_TAB,
  closePanelBrowser,
  closePanelTab,
  deletePanelFiles,
  fileTab,
  loadPanelTabs,
  openPanelTab,
  openPanelTerminal,
  type PanelTab,
  type PanelTabs,
  panelTabTitle,
  REVIEW_TAB,
  renamePanelFiles,
  SEARCH_TAB,
} from './panelTabs';

const stored = new Map<string, string>();
// Emptied before each test, so that the case without a record does not find one from an earlier
// case. A missing key answers null, as the browser's storage does.
beforeEach(() => {
  stored.clear();
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null });
});
afterAll(() => {
  vi.unstubAllGlobals();
});

const panel = (activeId: string, ...tabs: PanelTab[]): PanelTabs => ({ tabs, activeId, terms: 0 });
/**
 * An activeId that matches no tab leaves the text without brackets, so the comparison fails on it
 * too.
 */
const shown = ({ tabs, activeId }: PanelTabs) =>
  tabs.map((tab) => (tab.id === activeId ? `[${tab.id}]` : tab.id)).join(' ');

describe('what was stored comes back', () => {
  test.each<[string, unknown, string, number]>([
    ['nothing: the review alone', undefined, '[review]', 0],
    ['no record', 'garden', '[review]', 0],
    [
      'only tabs that cannot come back',
      { tabs: [{ kind: 'subagent', id: 'subagent:1' }] },
      '[review]',
      0,
    ],
    [
      'an active tab that is gone',
      { tabs: [SEARCH_TAB, fileTab('a.ts')], activeId: 'x' },
      '[search] file:a.ts',
      0,
    ],
    [
      'shells without their count',
      {
        tabs: [{ kind: 'terminal', id: 'term:1:1', label: 'Terminal' }, BROWSER_TAB],
        activeId: 'browser',
      },
      'term:1:1 [browser]',
      1,
    ],
    [
      'a fixed tab under another id',
      { tabs: [{ kind: 'review', id: 'other' }, SEARCH_TAB], terms: 3 },
      '[search]',
      3,
    ],
  ])('%s', (_name, record, text, terms) => {
    // For undefined the key stays absent, while 'garden' is stored as valid JSON that has no tabs.
    // Both lead to the start state.
    if (record !== undefined) stored.set('brenvik-panel-tabs:/garden', JSON.stringify(record));
    const state = loadPanelTabs('/garden');
    expect([shown(state), state.terms]).toEqual([text, terms]);
  });
});

test('shells are numbered by all that were ever opened', () => {
  const first = openPanelTerminal(panel('review', REVIEW_TAB), 5);
  // Closing the first shell leaves terms at 1, so the next one counts to 2 and is called Terminal
  // 2.
  const second = openPanelTerminal(closePanelTab(first, 'term:5:1'), 6);
  expect([...first.tabs, ...second.tabs].map(panelTabTitle)).toEqual([
    'Review',
    'Terminal',
    'Review',
    'Terminal 2',
  ]);
});

/**
 * The name src-old begins with src but is another folder, so the folder cases below fail if paths
 * are compared by their first letters alone.
 */
const three = panel('file:src/a.ts', REVIEW_TAB, fileTab('src/a.ts'), fileTab('src-old/b.ts'));

test.each<[string, PanelTabs, string]>([
  [
    'an open file comes to the front',
    openPanelTab(three, fileTab('src-old/b.ts')),
    'review file:src/a.ts [file:src-old/b.ts]',
  ],
  [
    'the right neighbour follows a closed tab',
    closePanelTab(three, 'file:src/a.ts'),
    'review [file:src-old/b.ts]',
  ],
  [
    'after the last tab comes the new last one',
    closePanelTab(panel('search', REVIEW_TAB, SEARCH_TAB), 'search'),
    '[review]',
  ],
  [
    'the only tab makes room for the review',
    closePanelTab(panel('search', SEARCH_TAB), 'search'),
    '[review]',
  ],
  [
    'a deleted folder closes what lay in it, and nothing beside it',
    deletePanelFiles(three, 'src'),
    '[review] file:src-old/b.ts',
  ],
  [
    'a renamed folder takes its open files along',
    renamePanelFiles(three, 'src', 'lib').state,
    'review [file:lib/a.ts] file:src-old/b.ts',
  ],
  [
    'a browser that closed leaves the first tab',
    closePanelBrowser(panel('browser', REVIEW_TAB, BROWSER_TAB)),
    '[review]',
  ],
])('%s', (_name, state, text) => expect(shown(state)).toBe(text));
