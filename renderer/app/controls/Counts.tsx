/** Changed lines: +61 −29, with a true minus. A side without lines is left out. */
export const Counts = ({ added, removed }: { added: number; removed: number }) => (
  <span className="counts">
    {added > 0 && <ins>+{added}</ins>}
    {removed > 0 && <del>−{removed}</del>}
  </span>
);
