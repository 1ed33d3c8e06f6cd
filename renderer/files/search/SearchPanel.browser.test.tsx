/*
 * Drives the search panel in a real browser, with a fake bridge in place of the host. The helper
 * sets the answer, renders the panel and clicks into its field, so that the tests can type at
 * once. Answers arrive asynchronously, which is why the first check after typing is one that
 * waits, and the plain ones follow it.
 */
import type { SearchFile } from '@brenvik/shared-types';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { SearchPanel } from './SearchPanel';

/**
 * One match for each line, with columns counted from one: in "  const bean = 1;" the word is at
 * index 8, so its column is 9.
 */
const found = (name: string, lines: readonly string[]): SearchFile => ({
  filePath: `/garden/src/${name}`,
  relativePath: `src/${name}`,
  matches: lines.map((lineContent, index) => ({
    ...{ line: index + 1, column: lineContent.indexOf('bean') + 1, length: 4, lineContent },
  })),
});

/**
 * The total is counted from the results unless more replaces it, as the first test does to report
 * 7 matches while only three are listed.
 */
async function search(results: readonly SearchFile[], more = {}) {
  const totalMatches = results.reduce((sum, { matches }) => sum + matches.length, 0);
  const host = installFakeBridge({
    'search.searchInProject': { success: true, results, totalMatches, truncated: false, ...more },
  });
  const onOpenHit = vi.fn();
  const page = { onOpenFile: vi.fn(), onOpenMerge: vi.fn(), onOpenUrl: vi.fn() };
  const screen = await render(
    <div style={{ height: 500, width: 400, display: 'flex' }}>
      <SearchPanel
        cwd="/garden"
        active
        visible
        focus={undefined}
        onExpand={undefined}
        {...{ ...page, onOpenHit }}
      />
    </div>,
  );
  await userEvent.click(screen.getByLabelText('Search in files'));
  return { screen, host, onOpenHit };
}

test('one letter is no search, and the matches of a word open by the keys of the field', async () => {
  const { screen, host, onOpenHit } = await search(
    [found('a.ts', ['  const bean = 1;']), found('b.ts', ['bean', 'beans'])],
    { truncated: true, totalMatches: 7 },
  );
  const field = screen.getByRole('combobox', { name: 'Search in files' });
  await userEvent.fill(field, 'b');
  await userEvent.fill(field, 'bean');
  await expect
    .element(screen.getByRole('status'))
    .toHaveTextContent('7 matches in 2 files · narrow the search to see the rest');
  // The only call is the one for bean, so the single letter before it sent nothing. toEqual passes
  // over undefined values, so unset filters would still equal the empty object.
  expect(host.callsOf('search.searchInProject')).toEqual([['/garden', 'bean', {}]]);
  expect([...document.querySelectorAll('mark')].map((mark) => mark.textContent)).toEqual([
    ...['bean', 'bean', 'bean'],
  ]);

  // The rows are a.ts, its match, b.ts and its two matches. One step down from the first row
  // reaches the match in a.ts.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(onOpenHit.mock.calls).toEqual([
    [{ path: '/garden/src/a.ts', line: 1, column: 9, length: 4 }],
  ]);
  // Up from the first row leads to the last.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{Enter}');
  expect(onOpenHit).toHaveBeenLastCalledWith(expect.objectContaining({ line: 2 }));
  // Down from the last row leads round to a.ts, where Enter folds the file instead of opening
  // anything, so four of the five rows remain.
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await expect.poll(() => screen.getByRole('option').elements()).toHaveLength(4);

  await userEvent.click(screen.getByRole('button', { name: 'Match case' }));
  await expect
    .poll(() => host.callsOf('search.searchInProject').at(-1))
    .toEqual(['/garden', 'bean', { caseSensitive: true }]);
});

test('of many rows the next ones come when they are asked for', async () => {
  // The file has a row of its own, so 449 matches make 450 rows: 200 are shown and 250 left, then
  // 400 and 50.
  const { screen } = await search([found('a.ts', Array(449).fill('bean'))]);
  await userEvent.fill(screen.getByRole('combobox').first(), 'bean');
  await expect.element(screen.getByText('250 left')).toBeVisible();
  await userEvent.click(screen.getByRole('button', { name: 'Show 200 more' }));
  await userEvent.click(screen.getByRole('button', { name: 'Show 50 more' }));
  await expect.element(screen.getByText('left')).not.toBeInTheDocument();
});

test('a refused search says why, and another one begins anew', async () => {
  const { screen, host } = await search([]);
  host.answer('search.searchInProject', { success: false, error: 'Unterminated group' });
  await userEvent.keyboard('(bean');
  await expect.element(screen.getByRole('alert')).toHaveTextContent('Unterminated group');
  host.answer('search.searchInProject', { success: true, results: [], totalMatches: 0 });
  // The field still holds "(bean", so this one key completes the expression and starts a new
  // search.
  await userEvent.keyboard(')');
  await expect.element(screen.getByRole('status')).toHaveTextContent('No results');
});
