/*
 * Drives the split surface in a browser and compares what is on screen with one line of text. A
 * small owner component holds the layout and the selected id, answers the surface's callbacks with
 * the functions of paneLayout, and passes the result back as props. Keys, clicks and hand-made
 * pointer and drag events go in; names, widths and the selection are read back from the DOM. That
 * line is polled, since React may render the new state later. The area is 800 pixels wide, so a
 * share of 0.5 reads as 400.
 */
import '../../app/look/index.css';
import { useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import {
  type PaneLayout,
  paneIds,
  paneLeaf,
  removePane,
  replacePane,
  resizeSplit,
  splitPane,
  swapPanes,
} from './paneLayout';
import { SplitSurface } from './SplitSurface';

const TYPE = 'application/x-note';
/**
 * Titles equal ids, so that a label such as "beans pane" can be found by id.
 */
const ITEMS = ['beans', 'peas', 'kale', 'leek'].map((id) => ({ id, title: id }));

/** Owns the layout, as the workspace does, and carries out what the surface reports. */
function Garden({ shown }: { shown: readonly string[] }) {
  // The index counts from the second id, so `shown[index]` is the one before `id`, and each pane
  // splits its left neighbour. Two ids give two halves.
  const [layout, setLayout] = useState<PaneLayout | undefined>(() =>
    shown
      .slice(1)
      .reduce<PaneLayout | undefined>(
        (tree, id, index) => splitPane(tree, shown[index] ?? '', id, 'right'),
        shown[0] ? paneLeaf(shown[0]) : undefined,
      ),
  );
  const [activeId, setActiveId] = useState(shown[0]);
  const put = (next: PaneLayout | undefined, id: string) => {
    setLayout(next);
    setActiveId(id);
  };
  return (
    <div style={{ display: 'flex', width: 800, height: 400 }}>
      <SplitSurface
        {...{ layout, activeId }}
        items={ITEMS}
        dragType={TYPE}
        emptyHint={<p>Nothing grows here.</p>}
        onSelect={(id) =>
          paneIds(layout).includes(id)
            ? setActiveId(id)
            : put(replacePane(layout, activeId ?? '', id), id)
        }
        onSplit={(id, direction) => put(splitPane(layout, id, 'leek', direction), 'leek')}
        onClosePane={(id) => setLayout(removePane(layout, id))}
        onResize={(...step) => setLayout((now) => resizeSplit(now, ...step))}
        onDrop={(id, target, direction) => {
          // Without a target only the selection changes. Without a direction, an id already in the
          // layout trades places with the target, and any other replaces it.
          if (!target) setActiveId(id);
          else if (direction) put(splitPane(layout, target, id, direction), id);
          else if (paneIds(layout).includes(id)) put(swapPanes(layout, target, id), id);
          else put(replacePane(layout, target, id), id);
        }}
        renderPane={(id) => <input aria-label={`Notes on ${id}`} />}
      />
    </div>
  );
}

/** The panes on screen from left to right, the selected one in brackets. */
const garden = () =>
  [...document.querySelectorAll<HTMLElement>('.split-pane:not([hidden])')]
    .map((pane) => {
      const { left, top, width } = pane.getBoundingClientRect();
      const name = pane.ariaLabel?.replace(' pane', '') ?? '';
      return {
        left,
        top,
        text: `${pane.dataset.active ? `[${name}]` : name} ${Math.round(width)}`,
      };
    })
    .sort((one, other) => one.left - other.left || one.top - other.top)
    .map(({ text }) => text)
    .join(' | ');
const notes = (id: string) => page.getByLabelText(`Notes on ${id}`);

/**
 * The point is given in shares of the target's box. The event must bubble to reach the surface
 * around the pane, and be cancelable for `defaultPrevented` to mean anything.
 */
function drag(type: string, target: Element, share: [number, number], data: DataTransfer) {
  const { left, top, width, height } = target.getBoundingClientRect();
  const event = new DragEvent(type, {
    bubbles: true,
    cancelable: true,
    dataTransfer: data,
    clientX: left + width * share[0],
    clientY: top + height * share[1],
  });
  target.dispatchEvent(event);
  return event;
}
const pane = (id: string) => {
  const found = document.querySelector(`[aria-label="${id} pane"]`);
  if (!found) throw new Error(`No pane shows ${id}.`);
  return found;
};

beforeEach(() => page.viewport(1000, 700));

test('the keys split, move between panes, fill the surface and close', async () => {
  await render(<Garden shown={['beans', 'peas']} />);
  await notes('beans').click();
  await userEvent.keyboard('{Control>}d{/Control}');
  // The new pane halves the 400 pixels of beans; peas keeps its own.
  await expect.poll(garden).toBe('beans 200 | [leek] 200 | peas 400');
  await userEvent.keyboard('{Control>}{Alt>}{ArrowRight}{/Alt}{/Control}');
  await expect.poll(garden).toBe('beans 200 | leek 200 | [peas] 400');
  await userEvent.keyboard('{Control>}{Shift>}{Enter}{/Shift}{/Control}');
  await expect.poll(garden).toBe('[peas] 800');
  expect(document.querySelectorAll('[role="separator"]')).toHaveLength(0);
  // Enter ends the fill, then w closes peas. The two quarters that remain are scaled up to halves.
  // No name is in brackets, because closing leaves the selected id at peas.
  await userEvent.keyboard('{Control>}{Shift>}{Enter}w{/Shift}{/Control}');
  await expect.poll(garden).toBe('beans 400 | leek 400');
});

test('a pane that was taken out comes back with what was typed into it', async () => {
  await render(<Garden shown={['beans', 'peas']} />);
  await notes('peas').fill('pinch the tips');
  await page.getByRole('button', { name: 'Close the peas pane' }).click();
  await expect.poll(garden).toBe('beans 800');
  await notes('beans').click();
  await userEvent.keyboard('{Control>}{Alt>}{ArrowRight}{/Alt}{/Control}');
  // The input is uncontrolled, so the text lives only in its DOM element. It survives because the
  // pane was hidden, not unmounted.
  await expect.element(notes('peas')).toHaveValue('pinch the tips');
});

test('a line between panes moves with the arrows and with the pointer, and stops at a tenth', async () => {
  await render(<Garden shown={['beans', 'peas']} />);
  const line = page.getByRole('separator', { name: 'Resize panes' });
  (line.element() as HTMLElement).focus();
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}{ArrowUp}');
  await expect.poll(garden).toBe('[beans] 440 | peas 360');

  const element = line.element();
  // The real method throws for a pointer id that is not active, and a hand-made event has no
  // active pointer.
  element.setPointerCapture = () => {};
  const point = (type: string, clientX: number) =>
    element.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, button: 0 }));
  point('pointerdown', 440);
  point('pointermove', 2000);
  point('pointermove', 1960);
  point('lostpointercapture', 1960);
  // The move to 2000 stops at 0.9, which is 720 pixels. The step back of 40 counts from there and
  // gives 680. Measured from the pointerdown, the line would still be at 720.
  await expect.poll(garden).toBe('[beans] 680 | peas 120');
  expect(document.documentElement.dataset.resizing).toBeUndefined();
});

test.each<[string, string, [number, number], string]>([
  ['on an edge it splits the pane there', 'kale', [0.1, 0.5], 'beans 400 | [kale] 200 | peas 200'],
  ['in the middle it takes the place of the pane', 'kale', [0.5, 0.5], 'beans 400 | [kale] 400'],
  ['from the same surface the two change places', 'beans', [0.5, 0.5], 'peas 400 | [beans] 400'],
])('something is dropped on a pane: %s', async (_name, dragged, share, after) => {
  await render(<Garden shown={['beans', 'peas']} />);
  const data = new DataTransfer();
  data.setData(TYPE, dragged);
  drag('dragover', pane('peas'), share, data);
  await expect.poll(() => document.querySelector('.split-preview')).not.toBeNull();
  drag('drop', pane('peas'), share, data);
  await expect.poll(garden).toBe(after);
  expect(document.querySelector('.split-preview')).toBeNull();
});

test('a file that is dragged over the surface is ignored', async () => {
  await render(<Garden shown={['beans', 'peas']} />);
  const data = new DataTransfer();
  data.setData('text/plain', 'kale');
  // A dragover accepts a drop by preventing the default. This point would split the pane if the
  // data had the type in `TYPE`.
  expect(drag('dragover', pane('peas'), [0.1, 0.5], data).defaultPrevented).toBe(false);
});
