/*
 * Runs the list and the tree in a real browser and steers them by keyboard alone. Each test
 * renders one control, sends keys, and reads from the focused element where the focus has landed.
 * The keys build on one another: every step starts from the row where the last one ended, so their
 * order matters.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../look/index.css';
import { List } from './List';
import { Row } from './Row';
import { Tree, type TreeNode } from './Tree';

/**
 * A row with tools has a button for its title alone, so this gives "row 2" without the word
 * "tool".
 */
const focused = () => document.activeElement?.textContent;

test('a list of 5,000 rows is one stop for Tab, and the arrows reach every row', async () => {
  const items = Array.from({ length: 5000 }, (_none, place) => `row ${place}`);
  const screen = await render(
    <div style={{ height: 280, display: 'grid' }}>
      <List
        label="Files"
        items={items}
        keyOf={(item) => item}
        selected="row 2"
        isHeading={(item) => item === 'row 3'}
        row={(item) => <Row title={item} onClick={() => {}} tools={<b>tool</b>} />}
      />
      <button type="button">After</button>
    </div>,
  );

  // Tab enters at the selected row, not at the first.
  await userEvent.keyboard('{Tab}');
  expect(focused()).toBe('row 2');
  // Row 3 is a heading, so one step down from row 2 lands on row 4.
  await userEvent.keyboard('{ArrowDown}');
  expect(focused()).toBe('row 4');
  await userEvent.keyboard('{End}');
  // The last row is not drawn until the list has scrolled to it, so the focus is polled for.
  await expect.poll(focused).toBe('row 4999');
  await expect.element(screen.getByText('row 4999')).toBeInViewport();
  // Of 5,000 items, only those near the visible 280 pixels may be in the page.
  expect(screen.getByRole('listitem').elements().length).toBeLessThan(60);
  await userEvent.keyboard('{Tab}');
  expect(focused()).toBe('After');
});

test('in a tree the arrows open a folder, step into it, and lead back out', async () => {
  const closed: TreeNode[] = [
    { id: 'src', name: 'src', depth: 0, expanded: false },
    { id: 'tests', name: 'tests', depth: 0, expanded: false },
  ];
  const opened: string[] = [];
  // Closed, it gives src and tests; open, it gives src, chart.ts, tides.ts and tests, with the two
  // files at depth 1.
  function nodesWith(isOpen: boolean): TreeNode[] {
    const [src, ...rest] = closed;
    if (!src || !isOpen) return closed;
    const inside = ['chart.ts', 'tides.ts'].map((name) => ({ id: `src/${name}`, name, depth: 1 }));
    return [{ ...src, expanded: true }, ...inside, ...rest];
  }
  let isOpen = false;
  const view = () => (
    <Tree
      label="Files"
      nodes={nodesWith(isOpen)}
      onOpen={(node) => opened.push(node.id)}
      onToggle={() => {
        // React does not watch this variable, so the tree has to be rendered again by hand.
        isOpen = !isOpen;
        void screen.rerender(view());
      }}
    />
  );
  const screen = await render(view());

  await userEvent.keyboard('{Tab}{ArrowRight}');
  await expect.element(screen.getByRole('treeitem', { name: 'tides.ts' })).toBeVisible();
  // Right steps from src to chart.ts, Down goes on to tides.ts, and Enter opens that one only.
  await userEvent.keyboard('{ArrowRight}{ArrowDown}{Enter}');
  expect(opened).toEqual(['src/tides.ts']);
  await userEvent.keyboard('{ArrowLeft}');
  expect(focused()).toBe('src');
  // The letter t alone would also fit tides.ts; the second letter decides for tests.
  await userEvent.keyboard('te');
  expect(focused()).toBe('tests');
});
