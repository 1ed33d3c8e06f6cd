/*
 * Runs the real 3D floor in a browser and checks it from outside: through the list of people, the
 * notices, the shared state and the number of live graphics contexts. Each test starts from an
 * example company that is cut down to one project and three people, and the state is reset
 * afterwards. Tests that count contexts must begin watching before the floor is shown, since only
 * pictures made later are seen.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import type { OfficeScene } from '../office/scene/officeScene';
import { hqActions } from '../store/hqActions';
import { getHqState, initialHqState, setHq } from '../store/hqState';
import { startExampleCompany } from '../testing/exampleCompany';
import { HqFloorView } from './HqFloorView';

const SOFTWARE_3D = 'brenvik-hq-software-3d';
const UNCOVERED = { left: 0, bottom: 0 };

const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Waits until the loading text is gone, which is when the scene counts as built.
 */
const isOpen = () => expect.element(page.getByText('Opening the floor…')).not.toBeInTheDocument();
/**
 * The box has a fixed size, so the picture has an area to fill.
 */
const show = () =>
  render(
    <div style={{ position: 'relative', width: 400, height: 300 }}>
      <HqFloorView isVisible covered={UNCOVERED} />
    </div>,
  );
/** The live contexts of the pictures that were made since. */
function watchContexts() {
  // A set, because asking a canvas for its context again returns the same one, which must count
  // once.
  const contexts = new Set<WebGL2RenderingContext>();
  // Taken before the spy is in place. Read later, it would be the spy itself and call itself
  // without end.
  const { getContext } = HTMLCanvasElement.prototype;
  const spy = vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (
    this: HTMLCanvasElement,
    ...args: unknown[]
  ) {
    // Passes the canvas on as "this", which the browser's own method requires.
    const context = Reflect.apply(getContext, this, args);
    if (context instanceof WebGL2RenderingContext) contexts.add(context);
    return context;
  } as typeof getContext);
  return {
    // A context that was given up still exists as an object, so only those not marked as lost
    // count.
    live: () => [...contexts].filter((context) => !context.isContextLost()),
    stop: () => spy.mockRestore(),
  };
}

beforeAll(() => localStorage.setItem(SOFTWARE_3D, '1'));
afterAll(() => localStorage.removeItem(SOFTWARE_3D));
beforeEach(async () => {
  await startExampleCompany();
  // Software drawing is slow, so the office is small.
  const { company, roster } = getHqState();
  // Comes after the example company has started, because it narrows down what that has put into
  // the state.
  setHq({
    company: { ...company, grants: company.grants.slice(0, 1) },
    roster: roster.filter(({ id }) => ['selin', 'kai', 'maya'].includes(id)),
  });
});
afterEach(() => setHq(initialHqState()));

test('the keyboard finds the people of the picture in their rooms, with what they do', async () => {
  await show();
  await isOpen();
  const list = page.getByRole('list', { name: 'People on the floor' });
  const lines = () =>
    list
      .getByRole('button')
      .elements()
      .map((row) => row.textContent);
  // Other lines and their order don't matter here. Each pattern does fix the order within a line:
  // name, text, then state.
  expect(lines()).toEqual(
    expect.arrayContaining([
      expect.stringContaining('tidebook'),
      expect.stringMatching(/Kai.*src\/tides\.ts.*Editing · 10 min/),
      expect.stringMatching(/Maya.*Which size should the widget have.*Needs you/),
    ]),
  );
  // The list shows itself only while it has the focus, so this has to come before the check that
  // it is visible.
  list.getByRole('button', { name: /Kai/ }).element().focus();
  await expect.element(list).toBeVisible();
  await userEvent.keyboard('{Enter}');
  expect(getHqState().selectedAgent).toBe('kai');
});

test('when the graphics card takes the view back, the floor says so and opens again', async () => {
  const contexts = watchContexts();
  await show();
  await isOpen();
  const [context] = contexts.live();
  // The browser's own extension for losing a context on purpose, which stands in for a real loss.
  context?.getExtension('WEBGL_lose_context')?.loseContext();
  await expect.element(page.getByRole('status')).toHaveTextContent('The 3D floor stopped');
  await button('Open the board').click();
  expect(getHqState().stage).toBe('board');

  await button('Try again').click();
  await isOpen();
  // Exactly one: the lost context no longer counts, and the new attempt has made its own.
  await expect.poll(() => contexts.live()).toHaveLength(1);
  contexts.stop();
});

test('a floor that opens again and again holds one graphics context, and none once it is closed', async () => {
  const contexts = watchContexts();
  for (let visit = 0; visit < 4; visit++) {
    const floor = await show();
    await expect.element(button('Whole floor')).toBeVisible();
    // A context left over from the visit before would make this 2 on the second round.
    expect(contexts.live()).toHaveLength(1);
    await floor.unmount();
  }
  expect(contexts.live()).toEqual([]);
  contexts.stop();
});

test('a room that is asked for while the board is shown is framed as soon as the floor stands', async () => {
  // Asked for before any scene exists, so the wish has to be kept until the floor can carry it
  // out.
  hqActions.focusRoom('lounge');
  await show();
  await isOpen();
  const { __hqWorld: world } = window as unknown as { __hqWorld: OfficeScene };
  await expect.poll(() => world.debug('lounge')?.lastFocus).toBe('lounge');
  await button('Whole floor').click();
  // Showing the whole floor must also drop the room that was framed last.
  expect(world.debug('lounge')?.lastFocus).toBeUndefined();
});
