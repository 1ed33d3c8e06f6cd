/*
 * Dispatches made-up pointer events on a canvas and checks which callbacks bindPointer makes. The
 * canvas is never attached to the page, so its rectangle is all zeros and client coordinates equal
 * canvas coordinates.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { View } from './officeCamera';
import { bindPointer } from './pointerInput';

const START: View = { span: 6, cx: 4, cz: 4 };
const canvas = document.createElement('canvas');
// Only a real pointer can be captured.
canvas.setPointerCapture = () => {};
const point = (name: string, clientX: number) =>
  canvas.dispatchEvent(new PointerEvent(name, { clientX, clientY: 0, button: 0 }));

function bind() {
  const acts = {
    ...{ kick: vi.fn(), hover: vi.fn(), zoom: vi.fn(), onPick: vi.fn(), pan: vi.fn() },
    ...{ pick: () => ({ kind: 'none' }) as const, start: () => START },
  };
  return { acts, pointer: bindPointer(canvas, acts) };
}
afterEach(() => vi.restoreAllMocks());

// 5 px stays within the 6 px that count as still, 10 px in 200 ms is a pan but quick enough to
// pick too, 300 ms is over the 250 ms limit, and 20 px is over the 14 px limit.
test.each([
  { way: 5, ms: 900, does: 'picks' },
  { way: 10, ms: 200, does: 'pans and picks' },
  { way: 10, ms: 300, does: 'pans' },
  { way: 20, ms: 200, does: 'pans' },
])('a press that moves by $way px within $ms ms $does', ({ way, ms, does }) => {
  const { acts, pointer } = bind();
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1000);
  point('pointerdown', 0);
  point('pointermove', way);
  clock.mockReturnValue(1000 + ms);
  point('pointerup', way);
  const done = [acts.pan.mock.calls.length && 'pans', acts.onPick.mock.calls.length && 'picks'];
  expect(done.filter(Boolean).join(' and ')).toBe(does);
  pointer.stop();
});

test('a drag goes on from where it began when the rooms move meanwhile', () => {
  const { acts, pointer } = bind();
  point('pointerdown', 0);
  point('pointermove', 50);
  // The start shifts from cx 4 to 6, while the distance is still measured from the press: 60, not
  // 10.
  pointer.moveStart((view) => ({ ...view, cx: view.cx + 2 }));
  point('pointermove', 60);
  expect(acts.pan).toHaveBeenLastCalledWith({ ...START, cx: 6 }, 60, 0);
  pointer.stop();
});
