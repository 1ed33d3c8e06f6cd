/*
 * Checks how a stored tab state of any form becomes one consistent state. The cases cover missing
 * data, the older path lists, two entries for one file and the choice of the active tab.
 */
import { expect, test, vi } from 'vitest';
import { normalizeEditorTabState } from './editor-tabs';

test('without a stored state there is no tab, and none is active', () => {
  const nothing = {
    editorTabs: [],
    activeEditorTabId: null,
    openTabs: [],
    activeTab: null,
    modifiedTabs: [],
  };
  expect(normalizeEditorTabState()).toEqual(nothing);
  // An entry needs a path: the id `x` alone does not make a tab.
  expect(normalizeEditorTabState({ openTabs: [''], editorTabs: [{ id: 'x' }] })).toEqual(nothing);
});

test('the plain path lists of an older state become tabs', () => {
  // The older lists hold no access times, so new tabs take the current time. The clock has to
  // stand still before the call for both tabs to get 7.
  vi.useFakeTimers({ now: 7 });
  const state = normalizeEditorTabState({
    openTabs: ['/p/a', '/p/b'],
    activeTab: '/p/b',
    modifiedTabs: ['/p/a'],
  });
  vi.useRealTimers();

  const plain = { pinned: false, preview: false, lastAccessed: 7 };
  expect(state).toEqual({
    editorTabs: [
      { id: 'tab:/p/a', filePath: '/p/a', dirty: true, ...plain },
      { id: 'tab:/p/b', filePath: '/p/b', dirty: false, ...plain },
    ],
    activeEditorTabId: 'tab:/p/b',
    openTabs: ['/p/a', '/p/b'],
    activeTab: '/p/b',
    modifiedTabs: ['/p/a'],
  });
});

test('two stored tabs of one file become one, at the first position, with the latest values', () => {
  const { editorTabs, modifiedTabs } = normalizeEditorTabState({
    editorTabs: [
      { id: 'own', filePath: '/a', pinned: true, dirty: false, lastAccessed: 9 },
      { filePath: '/b', dirty: false, lastAccessed: 1 },
      { id: '', filePath: '/a', preview: true, lastAccessed: 5 },
    ],
    openTabs: ['/a'],
    // Only a path that `openTabs` repeats is marked as unsaved through this list.
    modifiedTabs: ['/a', '/b'],
  });
  // The first entry for `/a` says `dirty: false`, but the second says nothing, so `modifiedTabs`
  // decides and the tab becomes dirty. It stays pinned for the same reason, and the later access
  // time, 9 rather than 5, is kept.
  expect(editorTabs).toEqual([
    { id: 'own', filePath: '/a', pinned: true, dirty: true, preview: true, lastAccessed: 9 },
    { id: 'tab:/b', filePath: '/b', pinned: false, dirty: false, preview: false, lastAccessed: 1 },
  ]);
  expect(modifiedTabs).toEqual(['/a']);
});

// The rows follow the order of preference: the stored id, then the stored path, then the last tab.
test.each([
  [{ activeEditorTabId: 'tab:/a', activeTab: '/b' }, '/a'],
  [{ activeEditorTabId: 'gone', activeTab: '/b' }, '/b'],
  [{ activeEditorTabId: 'gone', activeTab: '/gone' }, '/c'],
])('with %j stored, "%s" is active', (stored, activeTab) => {
  const state = normalizeEditorTabState({ openTabs: ['/a', '/b', '/c'], ...stored });
  expect(state).toMatchObject({ activeTab, activeEditorTabId: `tab:${activeTab}` });
});
