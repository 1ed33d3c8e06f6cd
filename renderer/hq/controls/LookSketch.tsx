/*
 * Draws a head and shoulders as a small SVG from a look's character, colours and accessory. The
 * character's preset selects the hair and the base colours, and the look's own colours go over
 * them. All shapes share one 64 by 64 grid and are placed by fixed coordinates, so moving the head
 * means moving hair, beard and accessories too.
 */
import type { AgentAppearance } from '@brenvik/shared-types';
import type { ReactNode } from 'react';
import { characterPreset } from '../people/agentLook';

/** Hair on a head that reaches from (18, 12) to (46, 44). `back` lies behind the head. */
const HAIR: Record<string, { readonly back?: string; readonly front: string }> = {
  f1: {
    back: 'M14 26C14 12 22 7 32 7s18 5 18 19v16q-4 4-8 3H22q-4 1-8-3z',
    front: 'M17 28C16 14 24 9 32 9s16 5 15 19q-2-8-8-10-12 4-22 10z',
  },
  f2: {
    back: 'M44 30q8 4 7 12 3 5-1 11-5 1-6-4-4-6-2-12z',
    front: 'M17 27C16 13 24 8 32 8s16 5 15 19q-4-9-15-9t-15 9z',
  },
  f3: {
    back: 'M13 24q-3-6 3-9 2-7 9-7 7-4 14 0 7 0 9 7 6 4 3 10 3 6-3 10-2 5-7 4H23q-6 1-7-4-6-5-3-11z',
    front: 'M17 27C16 13 24 9 32 9s16 4 15 18q-3-6-8-5-7-4-14 0-5-1-8 5z',
  },
  f4: {
    back: 'M13 27C13 12 22 7 32 7s19 5 19 20v24q-5 4-10 2H23q-6 2-10-2z',
    front: 'M17 28C16 14 24 9 32 9s16 5 15 19q-5-3-6-8-12 1-18-1-2 6-6 9z',
  },
  m1: { front: 'M17 25q-2-11 6-14 12-7 21-1 5 4 3 15-3-3-4-7-10 1-20-1-4 3-6 8z' },
  m2: { front: 'M17 25q-4-5 1-9 0-6 6-6 4-4 8-2 5-2 8 2 6 0 6 6 5 4 1 9-2-6-6-7H23q-4 2-6 7z' },
  m3: { front: 'M17 25l-1-9 4-1 1-5 5 1 4-4 4 3 5-2 2 4 5 1 1 6v6q-2-6-6-7H23q-4 2-6 7z' },
  m4: { front: 'M16 28q-3-13 5-17 11-7 21 0 8 5 6 17l-4-7-3 4-3-5-4 4-3-5-5 5-2-4-4 5z' },
};

/**
 * The second shape lies inside the first. With the `evenodd` rule it stays open, and the skin
 * shows through.
 */
const BEARD = 'M18 31q3 4 7 3 7-3 14 0 4 1 7-3 1 15-14 15T18 31zM28 38h8q-4 4-8 0z';

const DARK = '#26282d';
/**
 * The centres of both lenses. With a radius of 4.6 the rings end at 30.1 and 33.9, which the
 * bridge from 30 to 34 just joins. Another centre or radius needs new lines for bridge and arms.
 */
const LENSES = [25.5, 38.5];

/**
 * The keys are the values of `look.accessory`. One that is not listed here, such as "none", draws
 * nothing. The hats have colours of their own, which the look does not change.
 */
const ACCESSORIES: Record<string, ReactNode> = {
  glasses: (
    <g fill="none" stroke={DARK} strokeWidth="1.4">
      {LENSES.map((x) => (
        <circle key={x} cx={x} cy="29" r="4.6" />
      ))}
      <path d="M30 29h4M18 28h3M43 28h3" />
    </g>
  ),
  sunglasses: (
    <g fill={DARK}>
      {LENSES.map((x) => (
        <rect key={x} x={x - 5} y="25.5" width="10" height="7.5" rx="3" />
      ))}
      <path d="M18 27h28v1.6H18z" />
    </g>
  ),
  headphones: (
    <g fill={DARK}>
      <path d="M14 28C13 2 51 2 50 28h-3C48 6 16 6 17 28z" />
      <rect x="12" y="24" width="7" height="13" rx="3.5" />
      <rect x="45" y="24" width="7" height="13" rx="3.5" />
    </g>
  ),
  beanie: (
    <>
      <path fill="#b5523c" d="M15 19C15 8 23 4 32 4s17 4 17 15z" />
      <rect fill="#8c3a2a" x="14" y="17" width="36" height="6" rx="3" />
    </>
  ),
  cap: (
    <>
      <path fill="#3b64a0" d="M15 20C15 9 23 5 32 5s17 4 17 15z" />
      <path fill="#2c4c7c" d="M14 18h40q4 4-2 5H14z" />
    </>
  ),
  hearing: <path fill="#dfe5ee" stroke={DARK} strokeWidth=".8" d="M46 24q5 0 4 5-1 4-4 4z" />,
};

/** A flat drawing of a look: enough to choose by where no 3D figure can stand. */
export function LookSketch({ look }: { look: AgentAppearance }) {
  const preset = characterPreset(look.character);
  // Without a known preset there is no hair, and the colours come from the look alone.
  const hair = HAIR[preset?.id ?? ''];
  // The later spread wins, so a look that sets only `hair` keeps the preset's `skin` and `top`.
  const color = { ...preset?.colors, ...look.colors };
  // SVG paints in the order of the elements, so this order is the depth: back hair, body, face,
  // beard, front hair, accessory. Front hair before the head would vanish behind it. A style
  // without `back` leaves the first path empty.
  return (
    <svg viewBox="0 0 64 64" aria-hidden="true">
      <path fill={color.hair} d={hair?.back} />
      <path fill={color.top} d="M9 64c0-12 10-15 23-15s23 3 23 15z" />
      <path fill={color.skin} d="M27 40h10v10q-5 5-10 0z" />
      <rect fill={color.skin} x="18" y="12" width="28" height="33" rx="13" />
      <g fill={DARK}>
        <circle cx="26" cy="29" r="1.7" />
        <circle cx="38" cy="29" r="1.7" />
      </g>
      <path fill="none" stroke={DARK} strokeLinecap="round" d="M28.5 37q3.5 2.5 7 0" />
      {preset?.id === 'm3' && <path fill={color.hair} fillRule="evenodd" d={BEARD} />}
      <path fill={color.hair} d={hair?.front} />
      {ACCESSORIES[look.accessory ?? 'none']}
    </svg>
  );
}
