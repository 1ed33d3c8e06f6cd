import { afterEach, beforeEach, expect, test } from 'vitest';
import { renderPortrait } from './portraits';

/** The page of the tests lies in a folder of its own. The models lie at the root. */
const base = Object.assign(document.createElement('base'), { href: '/' });
beforeEach(() => document.head.append(base));
afterEach(() => base.remove());

/** The colour at a place of the picture, both sides from 0 to 1. */
async function colourAt(address: string, x: number, y: number) {
  const picture = Object.assign(new Image(), { src: address });
  await picture.decode();
  const context = document.createElement('canvas').getContext('2d');
  if (!context) throw new Error('There is no canvas.');
  Object.assign(context.canvas, { width: picture.width, height: picture.height });
  context.drawImage(picture, 0, 0);
  return [...context.getImageData(picture.width * x, picture.height * y, 1, 1).data];
}

test('a portrait shows the chosen colours on a clear ground, and each look is drawn once', async () => {
  const own = renderPortrait({ character: 'm1' });
  expect(renderPortrait({ character: 'm1', colors: {}, accessory: 'none' })).toBe(own);
  const red = await renderPortrait({ character: 'm1', colors: { hair: '#a8442e' } });
  const grey = await renderPortrait({ character: 'm1', colors: { hair: '#9a9ea6' } });

  const [[redR = 0, , redB = 0], [greyR = 0, , greyB = 0]] = [
    await colourAt(red, 0.5, 0.2),
    await colourAt(grey, 0.5, 0.2),
  ];
  expect(redR - redB).toBeGreaterThan(50);
  expect(Math.abs(greyR - greyB)).toBeLessThan(30);
  expect(await colourAt(await own, 0.02, 0.02)).toEqual([0, 0, 0, 0]);
});
