/**
 * Works out seven open rings around one centre when the module loads, and draws them as arcs with
 * small circles on them. The centre, 650, is half of the 1300 wide view box.
 */
const CENTRE = 650;
const RINGS = 7;
const GAP_DEGREES = 52;

/**
 * The y axis of SVG points down, so larger angles go clockwise. `pointAt(275, 0)` is [925, 650].
 */
function pointAt(radius: number, degrees: number): readonly [x: number, y: number] {
  const angle = (degrees * Math.PI) / 180;
  return [
    Math.round(CENTRE + radius * Math.cos(angle)),
    Math.round(CENTRE + radius * Math.sin(angle)),
  ];
}

/** Large open rings around the card, each with three lights, like the ring of the logo. */
const rings = Array.from({ length: RINGS }, (_, index) => {
  // Grows from 275 to 683, so the outermost ring reaches past the view box.
  const radius = 275 + 68 * index;
  const start = index * 137.5 - 14;
  const from = pointAt(radius, start);
  // The arc runs clockwise from `from` to here, 308 degrees, and leaves the gap of 52 open.
  const to = pointAt(radius, start - GAP_DEGREES);
  return {
    radius,
    opacity: 0.17 - 0.022 * index,
    arc: `M${from}A${radius} ${radius} 0 1 1 ${to}`,
    lights: [from, to, pointAt(radius, start + 112)],
  };
});

export const SignInRings = () => (
  <svg className="sign-in-rings" viewBox="0 0 1300 1300" aria-hidden>
    {rings.map(({ radius, opacity, arc, lights }) => (
      <g key={radius} opacity={opacity}>
        <path d={arc} />
        {lights.map(([x, y]) => (
          <circle key={`${x} ${y}`} cx={x} cy={y} r={3} />
        ))}
      </g>
    ))}
  </svg>
);
