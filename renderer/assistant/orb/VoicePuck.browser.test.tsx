/*
 * Drives the orb's page with made-up pointer events in a real browser and checks what it sends to
 * the shell. openPuck sets a square viewport, puts the fake bridge in place before it renders, and
 * returns helpers to send events and to read the recorded puck calls. The tests cover the click
 * threshold, pulling the rim, and the muted orb.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { VoicePuck } from './VoicePuck';

const SIDE = 147;

async function openPuck() {
  await page.viewport(SIDE, SIDE);
  const fake = installFakeBridge();
  await render(<VoicePuck />);
  const orb = page.getByRole('button').element();
  const pointer = (kind: string, x: number, y = 0, movementX = 0) => {
    const place = { clientX: SIDE / 2 + x, clientY: SIDE / 2 + y };
    const screen = { screenX: 500 + place.clientX, screenY: 300 + place.clientY };
    const more = { movementX, pointerId: 1, bubbles: true, cancelable: true };
    return orb.dispatchEvent(new PointerEvent(kind, { ...place, ...screen, ...more }));
  };
  // The made-up pointer cannot be captured.
  orb.setPointerCapture = () => undefined;
  // Cuts the 14 characters of 'assistant.puck', so 'assistant.puckMove' reads 'Move'.
  const sent = () =>
    fake.calls.flatMap(([method, ...args]) =>
      method.startsWith('assistant.puck') ? [[method.slice(14), ...args]] : [],
    );
  return { fake, pointer, sent };
}

test.each([
  [3, true],
  [4, false],
])('a press that moves %d px is a click: %s', async (way, isClick) => {
  // The first Through comes from mounting, the second from the press. The press is at 73.5 in the
  // page and 573.5 on the screen, so a move by 3 puts the window at 576.5 - 73.5 = 503.
  const { pointer, sent } = await openPuck();
  pointer('pointerdown', 0);
  pointer('pointermove', way, 0, way);
  pointer('pointerup', way);
  expect(sent()).toEqual([
    ['Through', true],
    ['Through', false],
    ['Move', { x: 500 + way, y: 300 }],
    ['Dropped'],
    ...(isClick ? [['Command', 'mic']] : []),
  ]);
});

test('the edge of the sphere follows the pointer that pulls it, and a press beside it is for others', async () => {
  const { pointer, sent } = await openPuck();
  // Not consumed: the press is for what lies beneath.
  expect(pointer('pointerdown', 49)).toBe(true);
  // False means that preventDefault was called: this press took hold of the rim.
  expect(pointer('pointerdown', 35)).toBe(false);
  pointer('pointermove', 60, 0, 25);
  pointer('pointermove', 100, 0, 40);
  await expect.poll(() => sent().at(-1)).toEqual(['Resize', 100 / 0.42]);
  pointer('pointerup', 100);
  expect(sent().slice(-2)).toEqual([['Dropped'], ['Through', true]]);
  // Both moves came before the next animation frame, so only the latest side was sent.
  expect(sent().filter(([name]) => name === 'Resize')).toHaveLength(1);
});

test('the orb says what a press does, draws on while levels arrive, and can be pulled at its rim when it is muted', async () => {
  const { fake, pointer, sent } = await openPuck();
  const canvas = document.querySelector('canvas');
  await expect.poll(() => Number(canvas?.dataset.outline)).toBeGreaterThan(34);
  const meter = { level: 0, speechLevel: 0, bands: [], muted: false };
  fake.emit('assistant.onVoiceMeter', { ...meter, micMuted: true });
  await expect.element(page.getByRole('button', { name: 'Unmute microphone' })).toBeVisible();
  // Muted, the sphere is a fifth smaller.
  await expect.poll(() => Number(canvas?.dataset.outline)).toBeLessThan(29);
  expect(document.querySelector('canvas')).toBe(canvas);

  // On a sphere of full size this is 27 / 0.8 = 33.75 from the centre, which is still on the rim.
  pointer('pointerdown', 27);
  pointer('pointermove', 40, 0, 13);
  await expect.poll(() => sent().at(-1)).toEqual(['Resize', 40 / 0.8 / 0.42]);
  pointer('pointerup', 40);
});
