/*
 * Feeds texts to the growing reader bit by bit and holds the result against one read of the whole.
 * visibleText turns blocks into a plain string, so most checks compare what a user would see; one
 * compares the block objects themselves. A reader carries state from one read to the next, so each
 * test that needs one makes its own and gives it ever longer beginnings of the same text.
 */
import { expect, test } from 'vitest';
import { createGrowingMarkdown, type MarkdownBlocks } from './growingMarkdown';
import { type MarkedToken, readMarkdown } from './readMarkdown';

/** With all that markdown has, and with signs that only look like it. */
const REPLY = `# The *tide* chart

It asked the network **first and kept** nothing: \`src/tides.ts\` (see [the guide](docs/guide.md "Guide") or
<https://example.com/a>). It costs 2 * 3 = 6, a[0] and snake_case_name, ~~gone~~, ***both***.

- one
- two with \`code\`

  and more
- three
  1. deep
  2. deeper

1. first
2. second

10. tenth

> A quote
> of two lines

| Station | High |
|:--|--:|
| Ystad | **1.2** |
| Visby | 0.9 |

\`\`\`typescript title=x
const a = '**';
// \`\` and
- no list
\`\`\`

---

- [x] done
- [ ] open

~~~
plain
~~~

The end ![pic](a.png) of [it][ref].
`;

function visibleText(tokens: readonly MarkedToken[]): string {
  return tokens
    .map((token): string => {
      if (token.type === 'space' || token.type === 'def' || token.type === 'hr') return '';
      // The language stands in closed brackets, so a block shown too early as "[ty]" could not be
      // a beginning of "[typescript…".
      if (token.type === 'code') return `[${token.lang ?? ''}]${token.text}`;
      // The dot makes the borders of items count: an item that is split in two changes the string.
      if (token.type === 'list')
        return token.items.map((item) => `•${visibleText(item.tokens as MarkedToken[])}`).join('');
      if (token.type === 'table')
        return [token.header, ...token.rows]
          .flat()
          .map((cell) => visibleText(cell.tokens as MarkedToken[]))
          .join('');
      // Children go before `text`, which in a paragraph still has the marks, as in "**first**".
      if ('tokens' in token && token.tokens) return visibleText(token.tokens as MarkedToken[]);
      return 'text' in token ? token.text : '';
    })
    .join('');
}

/**
 * closeMarks trims the end before it closes a mark, so spaces may come and go without harm.
 */
const withoutSpace = (blocks: MarkdownBlocks) => visibleText(blocks).replace(/\s/g, '');

test('nothing that was shown is taken back while a reply arrives', () => {
  const growing = createGrowingMarkdown();
  const whole = withoutSpace(readMarkdown(REPLY).tokens);
  // Counts characters but slices by UTF-16 units. The two agree as long as REPLY has no sign
  // beyond the basic plane, such as an emoji.
  const takenBack = [...REPLY].flatMap((_character, index) => {
    const arrived = REPLY.slice(0, index + 1);
    const shown = withoutSpace(growing.read(arrived, true));
    // Text that is held back passes, as an empty string begins every other. Only what was shown
    // and then changed is collected.
    return whole.startsWith(shown)
      ? []
      : [{ arrived: arrived.slice(-40), shown: shown.slice(-40) }];
  });
  expect(takenBack).toEqual([]);
});

/**
 * 400 rows make the list and the table longer than 2000 characters, where the reader starts to
 * settle single rows.
 */
const ROWS = Array.from({ length: 400 }, (_, index) => index);
test.each([
  ['all of markdown', REPLY],
  ['a long list', `Intro\n\n${ROWS.map((row) => `${row}. item **${row}**\n`).join('')}\nEnd`],
  ['a long table', `| a | b |\n|---|---|\n${ROWS.map((row) => `| ${row} | x |\n`).join('')}\nEnd`],
  ['lines that end as on Windows', 'one\r\n\r\n- two\r\n- three\r\n'],
  ['a target below its link', 'See [the guide][guide].\n\nMore.\n\n[guide]: docs/guide.md\n'],
])('a reply that has arrived in pieces reads as one that came whole: %s', (_name, text) => {
  const growing = createGrowingMarkdown();
  for (let length = 0; length < text.length; length += 7) growing.read(text.slice(0, length), true);
  const grown = growing.read(text, false);
  // The growing reader drops these blocks itself, while readMarkdown keeps them.
  const isSeen = ({ type }: MarkedToken) => type !== 'space' && type !== 'def';
  const whole = readMarkdown(text).tokens.filter(isSeen);
  // A list that fell into two lists would have the same visible text, and a rule has none, so the
  // types are compared too.
  expect(grown.map(({ type }) => type)).toEqual(whole.map(({ type }) => type));
  expect(visibleText(grown)).toBe(visibleText(whole));
});

test('a block that has ended is not read again', () => {
  const growing = createGrowingMarkdown();
  const [first] = growing.read('One.\n\nTwo.\n', true);
  // `toBe` asks for the same object, not an equal one.
  expect(growing.read('One.\n\nTwo.\nThree', true)[0]).toBe(first);
  expect(growing.read('One.\n\nTwo.\nThree.', false)[0]).toBe(first);
});

test('signs that a careless lexer would compare for seconds take no time', () => {
  const start = performance.now();
  readMarkdown('**a* '.repeat(20_000));
  readMarkdown('>'.repeat(20_000));
  expect(performance.now() - start).toBeLessThan(2000);
});
