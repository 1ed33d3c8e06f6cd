/*
 * Runs the memory screens in a real browser against a fake bridge, with the list and the surface
 * side by side as two separate trees that meet only in the shared project memory. Each test has a
 * project path of its own, because drafts, and whatever else is kept per project, live outside the
 * components and would leak from one test into the next. The tests check what the user sees and
 * which calls reached the bridge.
 */
import '../app/look/index.css';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '../app/testing/fakeBridge';
import { ThemeProvider } from '../app/theme';
import { MemoryRail } from './MemoryRail';
import { MemorySurface } from './MemorySurface';

/**
 * Shared by all the notes here. A test overrides the title where it has to tell two notes apart.
 */
const frontmatter = {
  ...{ title: 'Water early', type: 'gotcha', tags: ['garden'], sourceAgent: 'codex' },
  updatedAt: '2026-05-02T10:00:00Z',
};
const props = { projects: [], visible: true };

test('a note is chosen in the list, read beside the graph, and archived', async () => {
  // The second note is superseded, so the list also has to draw one that is struck through.
  const fake = installFakeBridge({
    'memory.list': [
      { slug: 'water-early', ...frontmatter },
      { slug: 'mulch', ...frontmatter, title: 'Mulch', supersededBy: 'water-early' },
    ],
    'memory.graph': { nodes: [], edges: [] },
    'memory.read': { slug: 'water-early', filePath: '/n.md', body: 'At **dawn**.', frontmatter },
    'memory.archive': { success: true },
  });
  const page = await render(
    <ThemeProvider>
      <MemoryRail projectPath="/garden" {...props} />
      <MemorySurface projectPath="/garden" {...props} />
    </ThemeProvider>,
  );
  // The click lands in the rail, while the text awaited next is drawn by the surface: the
  // selection has to travel between the two.
  await page.getByRole('button', { name: 'Water early' }).click();
  await expect.element(page.getByText('dawn')).toBeVisible();
  await page.getByRole('button', { name: 'Archive' }).click();
  // The fake list still holds the note after archiving, so it is the closing of the inspector that
  // takes the text away.
  await expect.element(page.getByText('dawn')).not.toBeInTheDocument();
  // Archiving takes a list of slugs, even for a single note.
  expect(fake.callsOf('memory.archive')).toEqual([['/garden', ['water-early']]]);
});

test('a wiki link leads to its note, and what was typed meanwhile waits for the return', async () => {
  const notes = [
    { slug: 'water-early', ...frontmatter },
    { slug: 'mulch', ...frontmatter, title: 'Mulch' },
  ];
  // The read is answered by a function, since two notes are opened and each needs its own title.
  // Both have the same body.
  const fake = installFakeBridge({
    'memory.list': notes,
    'memory.graph': { nodes: [], edges: [] },
    'memory.read': (_project: string, slug: string) => ({
      ...{ slug, filePath: `/${slug}.md`, body: 'See [[mulch]].' },
      frontmatter: notes.find((note) => note.slug === slug),
    }),
    'memory.write': { success: true, slug: 'water-early' },
  });
  const page = await render(
    <ThemeProvider>
      <MemoryRail projectPath="/beds" {...props} />
      <MemorySurface projectPath="/beds" {...props} />
    </ThemeProvider>,
  );
  await page.getByRole('button', { name: 'Water early' }).click();
  await page.getByRole('button', { name: 'Edit' }).click();
  // The first change puts the draft into the store that outlives the editor; pressing Edit alone
  // does not.
  await page.getByLabelText('Note title').fill('Water at dawn');
  // Choosing another note unmounts the editor without Save or Cancel.
  await page.getByRole('button', { name: 'Mulch' }).click();
  await page.getByRole('link', { name: 'mulch' }).click();
  await expect.element(page.getByRole('heading', { name: 'Mulch' })).toBeVisible();
  // The editor comes straight back with the draft, which is why Save can be pressed without Edit.
  await page.getByRole('button', { name: 'Water early' }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  // The Edit button exists only in the reading view, so this waits until the save has been
  // answered.
  await expect.element(page.getByRole('button', { name: 'Edit' })).toBeVisible();
  // The title is the typed one, and basedOn is the body as it was when editing began. The match is
  // partial, so tags, type and the rest may be there too.
  expect(fake.callsOf('memory.write')).toMatchObject([
    ['/beds', { slug: 'water-early', title: 'Water at dawn', basedOn: 'See [[mulch]].' }],
  ]);
});

test('an empty memory offers to learn, and says why it could not', async () => {
  // No notes are given, so the surface is expected to show its empty screen, and learning fails
  // with a text that must reach the user.
  installFakeBridge({ 'memory.learn': { success: false, error: 'No model is connected.' } });
  const page = await render(<MemorySurface projectPath="/empty" {...props} />);
  await page.getByRole('button', { name: 'Learn this project now' }).click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('No model is connected.');
});

test('notes that change while nobody looks are read when they are shown again', async () => {
  // The only note has the slug mulch but the shared title, so "Water early" is the old name
  // awaited below.
  const fake = installFakeBridge({ 'memory.list': [{ slug: 'mulch', ...frontmatter }] });
  const rail = <MemoryRail projectPath="/away" {...props} />;
  const page = await render(rail);
  await expect.element(page.getByRole('button', { name: 'Water early' })).toBeVisible();
  await page.unmount();
  // The change is announced while no component is mounted.
  fake.emit('memory.onChanged', '/away');
  fake.answer('memory.list', [{ slug: 'mulch', ...frontmatter, title: 'Mulch in May' }]);
  // Still the one read from the first render: the change alone must not cause another.
  expect(fake.callsOf('memory.list')).toHaveLength(1);
  // Mounting again has to fetch the list, or the old title would come back.
  const again = await render(rail);
  await expect.element(again.getByRole('button', { name: 'Mulch in May' })).toBeVisible();
});
