/** How the 3D office can look. Its scene, and every view that marks a project with the colour of its room, read this. */

/** In metres per second. */
export const WALK_SPEEDS = {
  slow: 0.6,
  normal: 0.95,
  brisk: 1.35,
  fast: 1.9,
  /** People are placed at once. */
  instant: Number.POSITIVE_INFINITY,
} as const;
export type WalkPace = keyof typeof WALK_SPEEDS;

interface Light {
  /** Colours and strength of the light from above and below. */
  readonly sky: string;
  readonly ground: string;
  readonly hemi: number;
  readonly sun: string;
  readonly sunPower: number;
  readonly fill: number;
  /** How strongly the surroundings are mirrored. */
  readonly env: number;
  readonly background: string;
}
const light = (
  [sky, ground, sun, background]: readonly [string, string, string, string],
  [hemi, sunPower, fill, env]: readonly [number, number, number, number],
): Light => ({ sky, ground, hemi, sun, sunPower, fill, env, background });

export const LIGHTING_PRESETS = {
  day: light(['#fdfdfc', '#c9c5bd', '#fffaf2', '#24232d'], [1.05, 1.35, 0.35, 0.55]),
  evening: light(['#ffe4c8', '#9a8576', '#ffb27a', '#2a2230'], [0.78, 1.05, 0.22, 0.42]),
  night: light(['#b8c4f2', '#4a4757', '#a9b8ff', '#121219'], [0.5, 0.4, 0.16, 0.3]),
} as const;
export type OfficeLighting = keyof typeof LIGHTING_PRESETS;

export const FINISHES = {
  light: { floor: '#e6dac6', floorKind: 'wood', palette: 'light' },
  studio: { floor: '#aca69c', floorKind: 'concrete', palette: 'studio' },
  night: { floor: '#5a5d63', floorKind: 'tiles', palette: 'night' },
} as const;
export type FinishName = keyof typeof FINISHES;

/** The finish behind a stored name. "loft" is what the studio was called before. */
export function finishName(name: unknown): FinishName {
  if (name === 'loft') return 'studio';
  return typeof name === 'string' && Object.hasOwn(FINISHES, name) ? (name as FinishName) : 'light';
}

/** The colours of the furniture's materials, by finish. */
export const FURNITURE_PALETTES = {
  light: {
    wood: '#efe8dc',
    woodDark: '#cdbb9f',
    metal: '#f4f3f0',
    metalMedium: '#c4c7ca',
    metalDark: '#3b3e43',
    metalLight: '#f8f7f4',
    carpet: '#a9b3a5',
    carpetBlue: '#b7c4c8',
    carpetDarker: '#e2dbcf',
    carpetWhite: '#f6f3ee',
    plant: '#6a9160',
    lamp: '#fff6e8',
    glass: '#e6ecee',
    fur: '#c2b49f',
  },
  studio: {
    wood: '#9b7659',
    woodDark: '#6c503c',
    metal: '#2f3134',
    metalMedium: '#6b6e72',
    metalDark: '#1f2023',
    metalLight: '#e3e0db',
    carpet: '#c98b63',
    carpetBlue: '#80907f',
    carpetDarker: '#b5ac9f',
    carpetWhite: '#ece7df',
    plant: '#5f8655',
    lamp: '#fbecd2',
    glass: '#dbe1e2',
    fur: '#94785f',
  },
  night: {
    wood: '#5d6168',
    woodDark: '#3e4148',
    metal: '#30333a',
    metalMedium: '#676b72',
    metalDark: '#1c1e22',
    metalLight: '#d6d4cf',
    carpet: '#5b6f8e',
    carpetBlue: '#71839b',
    carpetDarker: '#474b54',
    carpetWhite: '#dcd9d3',
    plant: '#5d855a',
    lamp: '#ffe4b3',
    glass: '#cdd6db',
    fur: '#7a6d60',
  },
} as const satisfies Record<FinishName, Record<string, string>>;

export const MATERIAL_PRESETS = {
  wood: { roughness: 0.62, metalness: 0 },
  metal: { roughness: 0.42, metalness: 0.35 },
  carpet: { roughness: 1, metalness: 0 },
  plant: { roughness: 0.75, metalness: 0 },
  glass: { roughness: 0.08, metalness: 0.1 },
  lamp: { roughness: 0.5, metalness: 0 },
} as const;
type MaterialFamily = keyof typeof MATERIAL_PRESETS;

/** "carpetDarker" is a carpet. "fur" belongs to no family and keeps its own surface. */
export function materialFamily(material: string): MaterialFamily | undefined {
  const family = material.replace(/(Dark|Medium|Light|Darker|Blue|White)$/, '');
  return Object.hasOwn(MATERIAL_PRESETS, family) ? (family as MaterialFamily) : undefined;
}

const ROOM_COLORS = [
  '#7a6fc9',
  '#3f9e8f',
  '#d2a03f',
  '#cc6b62',
  '#5c86c4',
  '#86ad57',
  '#b57aa8',
  '#8a8f98',
] as const;

/** The colour of the n-th project room, in the order in which the projects were granted. */
export const roomColor = (index: number): string =>
  ROOM_COLORS[index % ROOM_COLORS.length] ?? ROOM_COLORS[0];
