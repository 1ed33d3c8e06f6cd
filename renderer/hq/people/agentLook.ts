import type { AgentAppearance, StaffAgent } from '@brenvik/shared-types';

/** The part of a look that a colour row changes. */
export type LookColor = 'hair' | 'skin' | 'top';

export interface CharacterPreset {
  readonly id: string;
  /** The name of its 3D model. Older looks have it in place of the id. */
  readonly base: string;
  /** What the figure wears and looks like as long as the user has chosen no colour. */
  readonly colors: Readonly<Record<LookColor, string>>;
  readonly face: {
    readonly eyes: string;
    /** How far the corners of the mouth rise. */
    readonly smile: number;
    /** Heavier lashes, finer brows and lips of their own colour. */
    readonly isFemale?: boolean;
    readonly hasBeard?: boolean;
  };
}

export const CHARACTER_PRESETS: readonly CharacterPreset[] = [
  {
    ...{ id: 'f1', base: 'female-d', colors: { hair: '#3b2a21', skin: '#e8b892', top: '#34507a' } },
    face: { eyes: '#5a3a22', smile: 0.6, isFemale: true },
  },
  {
    ...{ id: 'f2', base: 'female-f', colors: { hair: '#5a2e22', skin: '#f3d2b7', top: '#5f7466' } },
    face: { eyes: '#4f6b4a', smile: 0.4, isFemale: true },
  },
  {
    ...{ id: 'f3', base: 'female-e', colors: { hair: '#1f1c1b', skin: '#b97a52', top: '#7a3a40' } },
    face: { eyes: '#3a2618', smile: 0.7, isFemale: true },
  },
  {
    ...{ id: 'f4', base: 'female-b', colors: { hair: '#b8925c', skin: '#f3d2b7', top: '#a8873f' } },
    face: { eyes: '#4a6a8a', smile: 0.5, isFemale: true },
  },
  {
    ...{ id: 'm1', base: 'male-d', colors: { hair: '#5e3b26', skin: '#e8b892', top: '#3a3d42' } },
    face: { eyes: '#4a3020', smile: 0.3 },
  },
  {
    ...{ id: 'm2', base: 'male-a', colors: { hair: '#1f1c1b', skin: '#8d5a3b', top: '#3d6b5a' } },
    face: { eyes: '#2e1f16', smile: 0.5 },
  },
  {
    ...{ id: 'm3', base: 'male-b', colors: { hair: '#6b4a35', skin: '#d49a72', top: '#8f4e3a' } },
    face: { eyes: '#4a3020', smile: 0.4, hasBeard: true },
  },
  {
    ...{ id: 'm4', base: 'male-f', colors: { hair: '#5e3b26', skin: '#f0caa8', top: '#34507a' } },
    face: { eyes: '#4a6a8a', smile: 0.5 },
  },
];

export const CHARACTER_IDS = CHARACTER_PRESETS.map(({ id }) => id);

export const HAIR_COLORS = '#1f1c1b #3b2a21 #5e3b26 #8a5a34 #c49a62 #a8442e #9a9ea6 #e2ddd5'.split(
  ' ',
);
export const SKIN_COLORS = '#f3d2b7 #e8b892 #d49a72 #b97a52 #8d5a3b #5e3a26'.split(' ');
export const TOP_COLORS =
  '#2f3e5c #4a6382 #3a3d42 #8a8f96 #2f5d62 #5b6347 #6e2f3a #a07a52 #d9d6cf'.split(' ');

export const ACCESSORY_LABELS = {
  none: 'None',
  glasses: 'Glasses',
  sunglasses: 'Sunglasses',
  headphones: 'Headphones',
  beanie: 'Beanie',
  cap: 'Cap',
  hearing: 'Hearing aid',
} as const;

export type Accessory = keyof typeof ACCESSORY_LABELS;
export const ACCESSORIES = Object.keys(ACCESSORY_LABELS) as readonly Accessory[];

export function characterPreset(character: string | undefined): CharacterPreset | undefined {
  return (
    CHARACTER_PRESETS.find(({ id }) => id === character) ??
    CHARACTER_PRESETS.find(({ base }) => base === character)
  );
}

/** The whole look of an agent. Who has none yet always gets the same figure, by the id. */
export function figureLook({
  id,
  appearance,
}: Pick<StaffAgent, 'id' | 'appearance'>): AgentAppearance {
  let hash = 0;
  for (const letter of id) hash = (hash * 31 + letter.charCodeAt(0)) >>> 0;
  const character =
    characterPreset(appearance?.character)?.id ?? CHARACTER_IDS[hash % CHARACTER_IDS.length] ?? '';
  const chosen = Object.entries(appearance?.colors ?? {}).filter(([, color]) => color);
  return {
    character,
    colors: Object.fromEntries(chosen),
    accessory: appearance?.accessory ?? 'none',
  };
}

/** An empty colour gives the figure its own one back. */
export function withColor(look: AgentAppearance, part: LookColor, color: string): AgentAppearance {
  const { [part]: _old, ...others } = look.colors ?? {};
  return { ...look, colors: color ? { ...others, [part]: color } : others };
}

const oneOf = <T>(choices: readonly T[], random: () => number) =>
  choices[Math.floor(random() * choices.length)] as T;

/** A random look that differs from the current one. */
export function surpriseLook(current: AgentAppearance, random = Math.random): AgentAppearance {
  const maybe = (part: LookColor, colors: readonly string[], chance: number) =>
    random() < chance ? { [part]: oneOf(colors, random) } : {};
  for (;;) {
    const colors = {
      ...maybe('hair', HAIR_COLORS, 0.6),
      ...maybe('skin', SKIN_COLORS, 0.5),
      ...maybe('top', TOP_COLORS, 0.7),
    };
    const character = oneOf(CHARACTER_IDS, random);
    const accessory = random() < 0.35 ? 'none' : oneOf(ACCESSORIES.slice(1), random);
    const look = { ...current, character, colors, accessory };
    if (!isSameLook(look, current)) return look;
  }
}

const isSameLook = (one: AgentAppearance, other: AgentAppearance) =>
  characterPreset(one.character) === characterPreset(other.character) &&
  (one.accessory ?? 'none') === (other.accessory ?? 'none') &&
  (['hair', 'skin', 'top'] as const).every((part) => one.colors?.[part] === other.colors?.[part]);
