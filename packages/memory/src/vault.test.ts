/*
 * Tests the vault on real files in temporary folders. A helper makes an empty vault and can open
 * further ones on the same folders, which stand for other processes. The tests write through the
 * vault or put files beside it as a foreign program would, then refresh and compare notes, files,
 * links and log. A refresh is needed only after changes from outside, as the vault indexes its own
 * writes at once.
 */
import { mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test } from 'vitest';
import { openVault } from './vault';

/**
 * Gives the members of a first open vault, and with open another one on the same files. Each vault
 * is closed when its test finishes.
 */
function newVault() {
  const data = temporaryFolder();
  const notes = join(data, 'notes');
  mkdirSync(notes);
  const open = () => {
    const vault = openVault({ notes, data });
    onTestFinished(vault.close);
    return vault;
  };
  return { ...open(), open, data, notes, file: (name: string) => join(notes, name) };
}
const insight = (title: string, body: string) => ({ title, type: 'insight', body }) as const;
const slugs = (notes: readonly { readonly slug: string }[]) => notes.map(({ slug }) => slug);

test('two agents and the user write one note at the same moment, and no line is lost', () => {
  const vault = newVault();
  const slug = vault.write(insight('Beans', 'Sow in May.\nWater daily.\nPick in August.'));
  const basedOn = vault.read(slug)?.body;
  // Claude adds a last line. Codex rewrites the first line and adds another one. Both start from
  // the same three lines.
  const bodies = {
    claude: 'Sow in May.\nWater daily.\nPick in August.\nFreeze what is left.',
    codex: 'Sow in May, under glass.\nWater daily.\nPick in August.\nShare with the snails.',
  };
  for (const [agent, body] of Object.entries(bodies)) {
    vault.open().write({ slug, basedOn, ...insight('Beans', body) }, agent);
  }
  // The user drops "Water daily." and still has the old first line. That line is in the base, so
  // it does not count as new, and the rewritten one of codex stays alone.
  vault.write({ slug, basedOn, ...insight('Beans', 'Sow in May.\nPick in August.') });

  expect(vault.read(slug)?.body).toBe(
    'Sow in May, under glass.\nPick in August.\nFreeze what is left.\nShare with the snails.',
  );
});

test('what an agent adds to a note that it has not read is a paragraph of its own', () => {
  const vault = newVault();
  // Without a blank line, Markdown would take the added text for one more row of the table. No
  // basedOn is given, so the whole text counts as an addition.
  const slug = vault.write(insight('Beans', '| Bed | Beans |\n| - | - |\n| 1 | 20 |'));
  vault.write({ slug, ...insight('Beans', 'Water daily.') }, 'codex');
  expect(vault.read(slug)?.body).toMatch(/\| 1 \| 20 \|\n\nWater daily\.$/);
});

test('a vault that other programs have changed is read as it is', async () => {
  const vault = newVault();
  const secret = join(temporaryFolder(), 'secret.md');
  writeFileSync(secret, 'beans');
  // A link that leads out of the folder must not bring a foreign file into the notes.
  symlinkSync(secret, vault.file('link.md'));
  writeFileSync(vault.file('plain.md'), '# Beans\r\nThey climb [[Snails are slow]].\r\n');
  // The list is never closed, so this front matter cannot be parsed and the whole file becomes the
  // body. The note is still listed and found.
  writeFileSync(vault.file('half.md'), '---\ntitle: [beans\n<<<<<<< HEAD\n---\nbeans');
  // These bytes are not valid UTF-8. The file is left out of the list, and the last line of this
  // test checks that it still has its four bytes.
  writeFileSync(vault.file('broken.md'), Buffer.from([0xff, 0xfe, 0, 1]));
  writeFileSync(vault.file('.hidden.md'), 'beans');
  mkdirSync(vault.file('garden'));
  writeFileSync(
    vault.file('garden/snails.md'),
    '---\ntitle: Snails are slow\ntype: gotcha\nmood: good # mine\ntags: beans, night\n---\nVery.',
  );
  await vault.refresh();

  expect(slugs(vault.list()).sort()).toEqual(['garden/snails', 'half', 'plain']);
  // Case does not count and a part of a word is enough. The note about snails is found by its tag,
  // as neither its title nor its body has the word.
  expect(slugs(vault.search('BEAN')).sort()).toEqual(['garden/snails', 'half', 'plain']);
  // The link gives the title of the other note, and the graph leads it to the slug.
  expect(vault.graph().edges).toEqual([{ source: 'plain', target: 'garden/snails' }]);

  // No tags are given, so the line with them stays as the person wrote it, and so does the unknown
  // field with its comment.
  vault.write({ slug: 'garden/snails', title: 'Snails', type: 'gotcha', body: 'Very.' });
  expect(readFileSync(vault.file('garden/snails.md'), 'utf8')).toMatch(
    /^---\ntitle: Snails\ntype: gotcha\nmood: good # mine\ntags: beans, night\n[\s\S]*\n---\n\nVery\.\n$/,
  );
  // Deleted behind the back of the vault, so only a full refresh can notice that the note is gone.
  rmSync(vault.file('garden'), { recursive: true });
  await vault.refresh();
  expect(slugs(vault.list()).sort()).toEqual(['half', 'plain']);
  expect(readFileSync(vault.file('broken.md'))).toHaveLength(4);
});

// The cases stop at different places of the front matter reader. Unknown names and too many uses
// of one name fail when the values are resolved: here a list of 100 items is named 201 times. The
// other two are refused before parsing, for more than 500 brackets and for 20 or more list marks
// in a row.
test.each([
  ['a name that stands for nothing', 'title: *beans'],
  ['names that unfold to millions', `a: &a [1${',1'.repeat(99)}]\nb: [*a${',*a'.repeat(200)}]`],
  ['thousands of lists in each other', `tags: ${'['.repeat(9000)}${']'.repeat(9000)}`],
  ['thousands of items in each other', `tags:\n  ${'- '.repeat(9000)}`],
])('a note with %s is read as text, and the others as ever', async (_, yaml) => {
  const vault = newVault();
  writeFileSync(vault.file('odd.md'), `---\n${yaml}\n---\nbeans`);
  writeFileSync(vault.file('plain.md'), 'beans');
  await vault.refresh();
  expect(slugs(vault.search('beans')).sort()).toEqual(['odd', 'plain']);
  // The odd front matter counts as body, so the write puts a proper one before it.
  vault.write({ slug: 'odd', ...insight('Odd', 'More.') });
  expect(vault.read('odd')).toMatchObject({ frontmatter: { title: 'Odd' } });
});

// In order: a part that begins with a dot, twice, then the archive folder, a control character,
// and an empty first part before the slash.
test.each(['../outside', '.hidden', 'archive/old', 'a\0b', '/etc/passwd'])(
  'no note is written to "%s"',
  (slug) => {
    const vault = newVault();
    expect(() => vault.write({ slug, ...insight('A', 'B') })).toThrow('cannot name a note');
    expect(vault.read(slug)).toBeNull();
  },
);

test('notes are archived, restored, merged and reset', async () => {
  const vault = newVault();
  const [beans = '', peas = ''] = ['Beans', 'Peas'].map((name) => vault.write(insight(name, name)));
  const plan = vault.write(insight('Plan', 'First [[peas|the green ones]].'));
  vault.archive([beans]);
  // The first note is in the archive, so the name "beans" is free again. That is why the restored
  // one comes back as "beans-2".
  const newer = vault.write(insight('Beans', 'Newer.'));
  expect(await vault.archived()).toEqual([{ slug: beans, title: 'Beans' }]);
  vault.restore(beans);
  expect(slugs(vault.list()).sort()).toEqual(['beans', 'beans-2', 'peas', 'plan']);

  vault.merge([newer, peas], { title: 'Vegetables', body: 'Both.' });
  // The link leads to the kept note now, and its label is unchanged.
  expect(vault.read(plan)?.body).toBe('First [[beans|the green ones]].');
  expect(vault.read(newer)).toMatchObject({ body: 'Both.', frontmatter: { title: 'Vegetables' } });
  // "peas" was merged away. "beans" is a copy of the kept note, made because its line "Newer." is
  // not in the merged body.
  expect(slugs(await vault.archived()).sort()).toEqual(['beans', 'peas']);

  writeFileSync(vault.file('mine.txt'), 'kept');
  await vault.reset();
  expect([vault.list(), await vault.archived(), vault.activity()]).toEqual([[], [], []]);
  expect(readFileSync(vault.file('mine.txt'), 'utf8')).toBe('kept');
});

test('what agents write holds no secrets, and a damaged index is made again', async () => {
  const vault = newVault();
  vault.write(insight('Keys', 'password: hunter2hunter2'), 'codex');
  vault.close();
  // Only the index is damaged. The notes lie in their own files, from which the refresh fills a
  // new one.
  writeFileSync(join(vault.data, 'index.db'), 'nonsense'.repeat(1000));

  const again = vault.open();
  await again.refresh();
  expect(again.read('keys')).toMatchObject({
    body: 'password: <secret>',
    frontmatter: { sourceAgent: 'codex' },
  });
  expect(slugs(again.search('keys'))).toEqual(['keys']);
  // The log has its own database, so it outlives the loss of the index.
  expect(again.activity()).toMatchObject([{ agent: 'codex', kind: 'wrote', noteSlug: 'keys' }]);
});
