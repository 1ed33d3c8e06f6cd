/*
 * Tests the keyboard picker in a browser: how the choice moves, and how one picker gives way to
 * the next. A small palette filters three rows and writes each choice and each closing to a shared
 * log, which the tests then read.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../look/index.css';
import { QuickPick } from './QuickPick';

/**
 * Both tests write here, so each empties it first.
 */
const log: string[] = [];

function Palette({ name }: { name: string }) {
  const [query, setQuery] = useState('');
  const rows = ['Pull', 'Push', 'Stage'].map((title) => ({ id: title, title, group: 'Git' }));
  return (
    <QuickPick
      label={name}
      rows={rows.filter(({ title }) => title.toLowerCase().includes(query))}
      query={query}
      onQueryChange={setQuery}
      emptyLabel="Nothing"
      countLabel=""
      onSelect={(id) => log.push(id)}
      onClose={() => log.push(`${name} closed`)}
    />
  );
}

test('the arrows go round, another query starts at its first row, and Enter chooses it', async () => {
  log.length = 0;
  const screen = await render(<Palette name="Commands" />);
  const chosen = () => screen.getByRole('option', { selected: true });

  await expect.element(screen.getByRole('combobox', { name: 'Commands' })).toHaveFocus();
  // Up from the first of three rows wraps round to the last, index 2.
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(chosen()).toHaveTextContent('Stage');
  // Pull and Push remain, and the choice falls back to index 0.
  await userEvent.keyboard('pu');
  await expect.element(chosen()).toHaveTextContent('Pull');
  await userEvent.keyboard('{ArrowDown}{Enter}');
  // The choice is reported before the closing.
  expect(log).toEqual(['Push', 'Commands closed']);
});

test('a picker that opens closes the one before', async () => {
  log.length = 0;
  const screen = await render(<Palette name="Commands" />);
  await screen.rerender(
    <>
      <Palette name="Commands" />
      <Palette name="Files" />
    </>,
  );
  // Closing only writes to the log here, so the first palette stays mounted.
  expect(log).toContain('Commands closed');
  expect(log).not.toContain('Files closed');
});
