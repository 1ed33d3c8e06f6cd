/*
 * Checks in a browser that a Splitter resizes the pane to its right, first by key and then by
 * dragging. Panes feeds every onChange back as the new value, and the test reads the size from
 * aria-valuenow.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../look/index.css';
import { Splitter } from './Splitter';

function Panes() {
  const [width, setWidth] = useState(200);
  return (
    <div style={{ display: 'flex', height: 100, width: 400 }}>
      <div style={{ flex: 1 }} />
      <Splitter label="Resize" value={width} min={100} max={300} after onChange={setWidth} />
      <div style={{ width }} />
    </div>
  );
}

test('a pane behind the splitter grows as the splitter moves away from it, within its bounds', async () => {
  const screen = await render(<Panes />);
  const splitter = screen.getByRole('separator', { name: 'Resize' });
  const size = () => splitter.element().getAttribute('aria-valuenow');

  splitter.element().focus();
  // One step is 16 pixels, and for a pane that stands after the splitter left means larger: 200 +
  // 16 = 216.
  await userEvent.keyboard('{ArrowLeft}');
  expect(size()).toBe('216');

  const drag = (type: string, clientX: number) =>
    splitter
      .element()
      .dispatchEvent(new PointerEvent(type, { clientX, pointerId: 1, bubbles: true }));
  splitter.element().setPointerCapture = () => {}; // a made-up pointer cannot be captured
  drag('pointerdown', 200);
  // A drag counts from where it began: 216 wide at 200, so 50 to the left gives 266.
  drag('pointermove', 150);
  await expect.poll(size).toBe('266');
  // 180 to the left would be 396, which the bound cuts to 300.
  drag('pointermove', 20);
  await expect.poll(size).toBe('300');
  drag('lostpointercapture', 20);
  // The drag is over, so this move must not count; otherwise the size would return to 216.
  drag('pointermove', 200);
  expect(size()).toBe('300');
});
