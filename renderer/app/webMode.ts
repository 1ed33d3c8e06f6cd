/** The page runs in an ordinary browser, far from its host. */
export const isWebMode = () => globalThis.__brenvikWeb === true;
