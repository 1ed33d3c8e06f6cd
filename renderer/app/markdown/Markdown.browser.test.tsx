/*
 * Renders Markdown in a real browser against a fake bridge, whose recorded calls show what the
 * page asked of its host. The tests cover what hostile text may produce, where links lead, and how
 * long code folds. They also check that elements survive while text streams in, that wide content
 * stays in its column, and what the Tab key reaches.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../look/index.css';
import { installFakeBridge } from '../testing/fakeBridge';
import { onEvent } from '../windowEvents';
import { Markdown } from './Markdown';

/**
 * The same script address comes as a plain link, an autolink, a reference and with an encoded tab,
 * which browsers drop from an address once it is decoded.
 */
const HOSTILE = `<script>window.stolen = 1</script>

<img src=x onerror="window.stolen = 1"> <a href="javascript:window.stolen = 1">a</a>

[click](javascript:window.stolen=1) [tab](java&Tab;script:window.stolen=1) <javascript:window.stolen=1>

![](https://evil.example/secret) ![x](data:image/svg+xml,x) ![shot](shot.png)

[x]: javascript:window.stolen=1
[ref][x]
`;

test('nothing that a model writes runs, or loads from elsewhere', async () => {
  const host = installFakeBridge({
    'fs.readFileAsDataUrl': {
      success: true,
      dataUrl: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=',
    },
  });
  const page = await render(<Markdown content={HOSTILE} root="/garden" />);
  // The picture is read asynchronously, so the checks below wait until it is there.
  await expect.element(page.getByRole('img', { name: 'shot' })).toBeInTheDocument();

  const { container } = page;
  const found = [...container.querySelectorAll('script, img, iframe, style, form, [onerror]')];
  expect(found.map((element) => element.getAttribute('alt'))).toEqual(['shot']);
  // The remote picture becomes a link that loads nothing until it is clicked. Its text is empty,
  // so the address is shown instead.
  expect([...container.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
    'https://evil.example/secret',
  ]);
  expect(host.callsOf('fs.readFileAsDataUrl')).toEqual([['/garden/shot.png']]);
  expect('stolen' in window).toBe(false);
});

test('a link opens a file of the project or the browser, and never leaves the page', async () => {
  const host = installFakeBridge();
  const opened: string[] = [];
  const stop = onEvent('brenvik:file-open', ({ path }) => opened.push(path));
  const links = '[file](src/a.ts#L4) [site](https://example.com/x) [top](#top) [host](//evil)';
  const content = `${links}\n\n\`\`\`ts title="src/b.ts"\ncode\n\`\`\``;
  const page = await render(<Markdown content={content} root="/garden" />);
  for (const name of ['file', 'site', 'top', 'host'])
    await page.getByRole('link', { name }).click();
  await page.getByRole('button', { name: 'src/b.ts' }).click();
  stop();
  // The line mark #L4 is not part of the path that is opened.
  expect(opened).toEqual(['/garden/src/a.ts', '/garden/src/b.ts']);
  // The links to #top and //evil reach neither the editor nor the browser: without onAnchor, the
  // first does nothing.
  expect(host.callsOf('shell.openExternal')).toEqual([['https://example.com/x']]);
});

/**
 * With 23 lines the block is over the 10 that are always shown, so it folds, yet under the 24 that
 * get colours while folded.
 */
const LINES = Array.from({ length: 23 }, (_, line) => `const tide${line} = ${line};`).join('\n');

test('long code is folded, coloured and copied whole', async () => {
  const host = installFakeBridge();
  const page = await render(<Markdown content={`\`\`\`TS\n${LINES}\n\`\`\``} />);
  await vi.waitFor(() =>
    expect(page.container.querySelector('.magenta')?.textContent).toBe('const'),
  );
  // Folding hides lines but leaves them in the document, so the text is whole before it is
  // expanded.
  expect(page.container.querySelector('pre')?.textContent).toBe(LINES);
  const height = () => page.container.querySelector('pre')?.offsetHeight ?? 0;
  expect(height()).toBeLessThan(240);
  await page.getByRole('button', { name: 'Show all 23 lines' }).click();
  expect(height()).toBeGreaterThan(440);
  await page.getByRole('button', { name: 'Copy code' }).click();
  await expect
    .element(page.getByRole('button', { name: 'Code copied' }))
    .toHaveTextContent('Copied');
  expect(host.callsOf('clipboard.writeText')).toEqual([[LINES]]);
});

test('what has arrived stays as it is while more follows', async () => {
  const rows = Array.from({ length: 200 }, (_, row) => `- row ${row} with **bold** text\n`).join(
    '',
  );
  // The code fence stays open, so the block counts as still arriving.
  const text = `First.\n\n${rows}\n\`\`\`ts\nconst a = 1;\nconst b`;
  const page = await render(<Markdown content={text.slice(0, 40)} streaming />);
  const first = page.container.querySelector('p');
  // Steps of 90 characters cut rows and bold marks at varying places, so half-written syntax is
  // rendered on the way.
  for (let length = 40; length < text.length; length += 90)
    await page.rerender(<Markdown content={text.slice(0, length)} streaming />);
  await page.rerender(<Markdown content={text} streaming />);
  await vi.waitFor(() =>
    expect(page.container.querySelector('pre')?.textContent).toContain('const b'),
  );
  // Compares the element itself, not its text: a remounted paragraph would fail here.
  expect(page.container.querySelector('p')).toBe(first);
  const items = [...page.container.querySelectorAll('li')];
  expect(items.map((item) => item.textContent)).toEqual(
    Array.from({ length: 200 }, (_, row) => `row ${row} with bold text`),
  );
  const code = page.container.querySelector('pre');
  // Closing the fence and ending the stream lets colours in, but the pre and the list items must
  // remain the same elements.
  await page.rerender(<Markdown content={`${text} = 2;\n\`\`\`\n`} />);
  expect(page.container.querySelector('pre')).toBe(code);
  expect([...page.container.querySelectorAll('li')]).toEqual(items);
});

test('nothing is wider than its column', async () => {
  const wide = `| ${'column | '.repeat(40)}\n|${'---|'.repeat(40)}\n| ${'value | '.repeat(40)}`;
  // Unbroken runs of characters offer no place to wrap, in prose, in a code block and in a code
  // span.
  const content = `${'x'.repeat(10_000)}\n\n${wide}\n\n\`\`\`\n${'y'.repeat(10_000)}\n\`\`\`\n\n\`${'z'.repeat(900)}\``;
  const page = await render(
    <div style={{ width: 320 }}>
      <Markdown content={content} />
    </div>,
  );
  const prose = page.container.querySelector('.prose');
  // scrollWidth grows past the 320 pixels of the column as soon as something inside overflows it.
  expect(prose?.scrollWidth).toBe(320);
});

test('the keyboard reaches links and buttons, and code only when it scrolls', async () => {
  const code = (text: string) => `\`\`\`\n${text}\n\`\`\`\n\n`;
  const content = `[a link](https://example.com)\n\n${code('short')}${code('long '.repeat(400))}`;
  const page = await render(<Markdown content={content} />);
  const reached: (string | undefined)[] = [];
  for (let stop = 0; stop < 4; stop += 1) {
    await userEvent.keyboard('{Tab}');
    reached.push(document.activeElement?.tagName);
  }
  // The link, the copy buttons of both blocks, then the long block's pre. The short pre is
  // skipped, and neither block has a button to expand it, since each is a single line.
  expect(reached).toEqual(['A', 'BUTTON', 'BUTTON', 'PRE']);
  expect(page.container.contains(document.activeElement)).toBe(true);
});
