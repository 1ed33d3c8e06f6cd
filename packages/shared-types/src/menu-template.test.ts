/*
 * Checks menu building as plain data, without a window: when commands are enabled, the order of
 * the File menu, and which shortcuts are shown.
 */
import { expect, test } from 'vitest';
import { buildGroupItems, buildTemplate, DEFAULT_SNAPSHOT, type MenuEntry } from './menu-template';
import { DEFAULT_SHORTCUTS } from './shortcuts';

/**
 * Revision 1 counts as sent by a page. With 0, buildTemplate would disable the commands of all
 * groups.
 */
const published = { shortcuts: DEFAULT_SHORTCUTS, context: {}, recent: [], revision: 1 };
const fileMenu = (recent: string[], platform = 'linux') =>
  buildTemplate({ ...published, recent }, platform)[0]?.items ?? [];
const labels = (items: readonly MenuEntry[]) =>
  items.map((item) => (item.kind === 'separator' ? '-' : item.label));

test('commands wait for the page, and then for the conditions they name', () => {
  const enabled = (items: readonly MenuEntry[]) =>
    items.filter((item) => item.kind === 'command' && item.enabled).length;
  // Index 3 is the Go menu. The snapshot has revision 0, so its commands stay disabled even if
  // they name no condition.
  expect(enabled(buildTemplate(DEFAULT_SNAPSHOT, 'linux')[3]?.items ?? [])).toBe(0);

  // The values come from a page, so only a real `true` counts.
  const context = { hasProject: 'true' as unknown as boolean, hasOpenProjects: true };
  // buildGroupItems does not look at the revision, so here only the conditions decide.
  const items = buildGroupItems('go', { shortcuts: {}, context, platform: 'linux' });
  expect(items.map(({ enabled }) => enabled)).toEqual([true, true]);
  const view = buildGroupItems('view', { shortcuts: {}, context, platform: 'linux' });
  expect(view.find(({ id }) => id === 'view.chat')?.enabled).toBe(false);
});

test('the File menu lists its commands in order, and recent projects when there are some', () => {
  expect(labels(fileMenu([]))).toEqual([
    'New Window',
    '-',
    'Open Project…',
    'Add Project…',
    'All Projects…',
    '-',
    'Command Palette…',
    '-',
    'Save',
    'Close Tab',
    '-',
    'Settings…',
    '-',
    'Exit',
  ]);
  // On macOS the File menu has no Exit entry, so Open Recent comes last. `loose` contains no slash
  // and is shown whole.
  expect(fileMenu(['/home/a/garden', 'loose'], 'darwin').at(-1)).toMatchObject({
    label: 'Open Recent',
    items: [
      { id: 'openRecent::/home/a/garden', label: 'garden' },
      { id: 'openRecent::loose', label: 'loose' },
    ],
  });
});

test('a key shows only for commands that may take it from the page', () => {
  const byId = (id: string) =>
    buildGroupItems('file', { ...published, platform: 'linux' }).find((item) => item.id === id);
  expect(byId('project.commandPalette')?.accelerator).toBe('CmdOrCtrl+Shift+P');
  expect(byId('editor.save')?.accelerator).toBeUndefined();
});
