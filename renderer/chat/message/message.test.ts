/*
 * Checks the functions that turn raw replies, tool calls and patches into short texts and rows,
 * without rendering anything. Most cases sit on an edge: blank text, a missing step, a path that
 * shares a prefix, or a changed line that looks like a header.
 */
import { expect, test } from 'vitest';
import { reviewPatch } from '../../files/review/reviewPatch';
import { patchLinesByFile } from './changes';
import { editDiffRows, editDiffStats } from './editDiff';
import { subagentLabel } from './subagents';
import { relativeToRoot, resultVerdict, toolLabel } from './traceText';
import { turnStory } from './turnStory';

test('the last text of a reply is its answer, and what comes before tells how it got there', () => {
  const steps = [{ id: 's1', tool: 'Read', done: true }];
  // No step has the id "gone", so it is left out of the story without an error.
  const read = { kind: 'steps', stepIds: ['s1', 'gone'] } as const;
  const text = (words: string) => ({ kind: 'text', text: words }) as const;

  expect(turnStory([text('I look.'), read, text(' '), text('Done.')], steps, '')).toEqual({
    story: [text('I look.'), { kind: 'steps', steps }],
    answer: 'Done.',
  });
  // A reply that ends with steps has no answer yet, even though its content holds text.
  expect(turnStory([text('I look.'), read], steps, 'I look.').answer).toBe('');
  expect(turnStory([], steps, 'All of it.')).toEqual({ answer: 'All of it.' });
});

// "Check" is itself a request word, so nothing would remain and the whole task is used; a blank
// description falls back to the kind. The long label is cut at the last space within 28
// characters.
test.each([
  ['Please review the login flow in the backend', 'login flow'],
  ['Explore the codebase under the /Users/me/app folder', 'codebase'],
  ['Find all places that read settings and the stores', 'places that read settings…'],
  ['Check', 'Check'],
  ['  ', 'reviewer'],
])('the run "%s" is called "%s"', (description, label) =>
  expect(subagentLabel({ kind: 'reviewer', description })).toBe(label),
);

test('tools, paths and outputs are told in few words', () => {
  expect([toolLabel('mcp__files__read'), toolLabel('mcp__'), toolLabel('Bash')]).toEqual([
    ...['files · read', 'mcp__', 'Bash'],
  ]);
  expect(relativeToRoot('/work/app/src/a.ts', '/work/app/')).toBe('src/a.ts');
  expect(relativeToRoot('/work/app', '/work/app/')).toBe('.');
  // "/work/apple" begins with "/work/app" but does not lie in it.
  expect(relativeToRoot('/work/apple', '/work/app')).toBe('/work/apple');
  expect(resultVerdict('one\n\ntwo  \n\n')).toEqual({ line: 'two', more: 1 });
  // 161 characters are one too many: 159 stay, and the ellipsis makes 160.
  expect(resultVerdict('x'.repeat(161)).line).toBe(`${'x'.repeat(159)}…`);
});

test('an edit shows its first rows, or its last ones while it is written', () => {
  const edit = {
    path: 'a',
    after: Array.from({ length: 40 }, (_, row) => `${row + 1}`).join('\n'),
  };
  const [head, tail] = [editDiffRows(edit), editDiffRows(edit, 24, 'tail')];
  expect([head.rows[0]?.text, head.rows.at(-1)?.text, head.hidden]).toEqual(['1', '24', 16]);
  expect([tail.rows[0]?.text, tail.rows.at(-1)?.text]).toEqual(['17', '40']);
});

/**
 * The removed "-- an old remark" and the added "++i;" look like file headers once they have their
 * signs. The second file has no hunk.
 */
const PATCH = `diff --git a/a.sql b/a.sql
index 1..2 100644
--- a/a.sql
+++ b/a.sql
@@ -10,3 +10,3 @@
 one
--- an old remark
+++i;
 two
diff --git a/b.md b/b.md
similarity index 100%
`;

test('changed lines that look like the names of files are shown', () => {
  const rows = [
    { kind: 'del', text: '-- an old remark' },
    { kind: 'add', text: '++i;' },
  ];
  expect(patchLinesByFile(PATCH)).toEqual([{ path: 'a.sql', rows }]);
  expect(editDiffStats({ path: 'a.sql', diff: PATCH })).toEqual({ added: 1, removed: 1 });
});

test('a change to decide on tells how many lines it leaves out', () => {
  const line = (row: number) => ` line ${row}`;
  const many = Array.from({ length: 12 }, (_, row) => line(row)).join('\n');
  const { rows } = reviewPatch(
    `@@ -5,14 +5,15 @@\n+new\n${many}\n-old\n last\n@@ -40,1 +40,2 @@\n+x\n y\n`,
  );
  expect(rows.map(({ kind, text }) => (kind === 'hunk' ? text : kind)).join()).toBe(
    '4 unchanged lines,add,ctx,ctx,ctx,6 unchanged lines,ctx,ctx,ctx,del,ctx,21 unchanged lines,add,ctx',
  );
});
