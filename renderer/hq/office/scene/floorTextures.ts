/*
 * Provides the textures of all floors. Each pair of kind and colour is drawn once and kept in
 * `drawn`; every call then gets a clone with a repeat of its own, so the pattern has the same
 * scale in small and large rooms. What looks random in wood and concrete comes from a fixed
 * sequence that starts afresh for each picture.
 */
import { RepeatWrapping, type Texture } from 'three';
import { drawnTexture, lighter } from './drawnTexture';

type FloorKind = 'wood' | 'concrete' | 'tiles';

const SIZE = 1024;
/** One picture covers 2 m. */
const PICTURE_SIZE = 2;

/** The same numbers for every floor, so that a floor always looks the same. */
function steadyNumbers(): () => number {
  let state = 11;
  return () => {
    // A Lehmer generator. The modulus is prime and the start is not 0, so the state never becomes
    // 0, and the product stays small enough to be exact in a double. The first state is 11 * 16807
    // = 184877.
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  };
}
type Draw = (context: CanvasRenderingContext2D, colour: string) => void;

const drawWood: Draw = (context, colour) => {
  const draw = steadyNumbers();
  const plank = SIZE / 20;
  // A plank is 51.2 px wide, so 20 fill the picture. The limit is 1 px short because the added
  // fractions may end just below `SIZE` and would start another plank.
  for (let x = 0; x < SIZE - 1; x += plank) {
    const start = draw() * SIZE;
    for (let y = start; y < start + SIZE; ) {
      const length = 260 + draw() * 380;
      const shade = lighter(colour, (draw() - 0.5) * 0.035);
      // Drawn a second time one picture higher, so that what runs out at the bottom comes back at
      // the top. A board from 900 to 1200 also covers -124 to 176, and the repeated picture shows
      // no cut.
      for (const top of [y, y - SIZE]) {
        context.fillStyle = shade;
        context.fillRect(x, top, plank, length);
        context.fillStyle = lighter(colour, -0.06);
        context.fillRect(x, top, plank, 2);
      }
      y += length;
    }
    context.fillStyle = lighter(colour, -0.05);
    context.fillRect(x, 0, 2, SIZE);
  }
};

const drawConcrete: Draw = (context, colour) => {
  const draw = steadyNumbers();
  context.globalAlpha = 0.18;
  for (let blotch = 0; blotch < 90; blotch += 1) {
    const shade = lighter(colour, (draw() - 0.5) * 0.05);
    const [x, y, radius] = [draw() * SIZE, draw() * SIZE, 30 + draw() * 120];
    const soft = context.createRadialGradient(x, y, 0, x, y, radius);
    soft.addColorStop(0, shade);
    // `lighter` answers with six hex digits, so two more zeros give the same colour without
    // opacity.
    soft.addColorStop(1, `${shade}00`);
    context.fillStyle = soft;
    context.fillRect(x - radius, y - radius, 2 * radius, 2 * radius);
  }
  context.globalAlpha = 0.5;
  for (let speck = 0; speck < 5000; speck += 1) {
    context.fillStyle = lighter(colour, (draw() - 0.5) * 0.12);
    context.fillRect(draw() * SIZE, draw() * SIZE, 2, 2);
  }
  context.globalAlpha = 1;
  context.fillStyle = lighter(colour, -0.09);
  // Joints at 0 and 512 px make slabs of 1 m.
  for (const at of [0, SIZE / 2]) {
    context.fillRect(at, 0, 2, SIZE);
    context.fillRect(0, at, SIZE, 2);
  }
};

const drawTiles: Draw = (context, colour) => {
  const tile = SIZE / 4;
  for (let column = 0; column < 4; column += 1) {
    for (let row = 0; row < 4; row += 1) {
      const isOdd = (column + row) % 2 === 1;
      const [x, y] = [column * tile, row * tile];
      context.globalAlpha = 1;
      context.fillStyle = lighter(colour, isOdd ? -0.006 : 0.004);
      context.fillRect(x, y, tile, tile);
      context.globalAlpha = 0.18;
      context.fillStyle = lighter(colour, -0.02);
      // The stripes change direction from tile to tile. The last begins at 246 and stays within
      // the 256 px.
      for (let at = 6; at < tile; at += 10) {
        if (isOdd) context.fillRect(x + at, y, 2, tile);
        else context.fillRect(x, y + at, tile, 2);
      }
    }
  }
};
const DRAWINGS: Readonly<Record<FloorKind, Draw>> = {
  wood: drawWood,
  concrete: drawConcrete,
  tiles: drawTiles,
};

const drawn = new Map<string, Texture>();

/** Floors of one kind and colour share their picture. */
export function floorTexture(
  kind: FloorKind,
  colour: string,
  width: number,
  depth: number,
): Texture {
  const name = `${kind} ${colour}`;
  const picture =
    drawn.get(name) ??
    drawnTexture(SIZE, SIZE, (context) => {
      context.fillStyle = colour;
      context.fillRect(0, 0, SIZE, SIZE);
      DRAWINGS[kind](context, colour);
    });
  drawn.set(name, picture);
  const texture = picture.clone();
  texture.wrapS = RepeatWrapping;
  texture.wrapT = RepeatWrapping;
  // A floor of 6 by 4 m shows the picture 3 by 2 times.
  texture.repeat.set(width / PICTURE_SIZE, depth / PICTURE_SIZE);
  return texture;
}
