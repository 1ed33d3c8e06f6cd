/** Bars in the shape of what comes, each with its share of the width. */
export const Skeleton = ({ lines = [60, 100, 80] }: { lines?: readonly number[] }) => (
  <div className="skeletons" aria-hidden>
    {lines.map((width, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: bars have no identity but their place
      <i key={place} className="skeleton" style={{ width: `${width}%` }} />
    ))}
  </div>
);
