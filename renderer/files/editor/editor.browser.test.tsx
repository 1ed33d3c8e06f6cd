/*
 * Mounts the editors in a real browser and checks what shows only there: shared text, cleanup,
 * theme colours and the layout of a diff. The hosts load their components on first use, so the
 * tests wait or poll for elements before they touch them. The theme is put back after each test,
 * because one of them walks through all themes.
 */
import '../../app/look/index.css';
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { applyTheme, COLOR_THEMES, themeColor } from '../../app/look/theme';
import { DiffEditorHost, EditorHost } from './EditorHost';

const PATH = '/garden/tides.ts';
const frame = (children: React.ReactNode) => (
  <div style={{ display: 'flex', width: 900, height: 300 }}>{children}</div>
);
/**
 * Monaco draws spaces as non-breaking ones; they are turned back so that lines compare with
 * ordinary strings.
 */
const linesOf = (editor: Element) =>
  [...editor.querySelectorAll('.view-line')].map((line) =>
    line.textContent?.replaceAll('\u00a0', ' '),
  );

/** The text box lies behind the lines, where no click reaches it. */
async function focusOn(name: string) {
  const box = page.getByRole('textbox', { name });
  await expect.element(box).toBeInTheDocument();
  (box.element() as HTMLElement).focus();
}

afterEach(() => applyTheme('dark', 'midnight'));

test('editors of one path share its text, and nothing of them is left when they go', async () => {
  const screen = await render(
    frame(
      <>
        <EditorHost path={PATH} text="one" label="Left" />
        <EditorHost path={PATH} text="never read" label="Right" />
      </>,
    ),
  );
  await focusOn('Left');
  await userEvent.keyboard('{End} two');
  // The second text is ignored because the path already has one, and what is typed on the left
  // appears on the right.
  await expect
    .poll(() => [...document.querySelectorAll('.editor-host')].map(linesOf))
    .toEqual([['one two'], ['one two']]);

  await screen.unmount();
  // This import gives the same module instance that the editors loaded, so its lists would still
  // hold a model or an editor that was not disposed.
  const { monaco } = await import('./monaco');
  expect([monaco.editor.getModels(), monaco.editor.getEditors()]).toEqual([[], []]);
});

test('an editor has the colours of the app in each of its themes, also in one chosen later', async () => {
  await render(frame(<EditorHost path={PATH} text="const tide = 'low';" label="Tides" />));
  const lines = () => document.querySelector('.monaco-editor .view-lines');
  await expect.poll(lines).toBeTruthy();
  for (const appearance of ['dark', 'light'] as const) {
    for (const { value } of COLOR_THEMES) {
      applyTheme(appearance, value);
      // The browser rewrites a colour that is set on a style, such as #ff0000 to rgb(255, 0, 0).
      // That is the form in which getComputedStyle answers, so the two can be compared as strings.
      const probe = document.createElement('i');
      probe.style.color = themeColor('--term-magenta');
      const keyword = probe.style.color;
      await expect
        .poll(
          () => getComputedStyle(document.querySelector('.view-line span span') as Element).color,
        )
        .toBe(keyword);
    }
  }
});

test('an editable diff marks what is typed, and shows both versions in one column when asked', async () => {
  const diff = (inline: boolean) =>
    frame(
      <DiffEditorHost
        path={PATH}
        original={'low\nhigh\n'}
        modified={'low\nhigh\n'}
        label="Tides"
        editable
        inline={inline}
      />,
    );
  const screen = await render(diff(false));
  await focusOn('Tides, after');
  await userEvent.keyboard('{Control>}{Home}{/Control}s');
  // The typed "s" turns "low" into "slow" in the new text alone: one line deleted and one inserted
  // make two.
  await expect.poll(() => document.querySelectorAll('.line-insert, .line-delete').length).toBe(2);

  await screen.rerender(diff(true));
  await expect.poll(() => document.querySelector('.side-by-side')).toBeNull();
});
