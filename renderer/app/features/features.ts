import type { Feature } from './feature';

/** Each feature's own list. It is small: the components in it are fetched when they are first shown. */
const features = Object.values(
  import.meta.glob<{ default?: Feature }>('../../*/feature.tsx', { eager: true }),
);

type Ordered = { readonly order?: number };
export const byOrder = ({ order: one = 100 }: Ordered, { order: other = 100 }: Ordered) =>
  one - other;

export const PANEL_PAGES = features
  .flatMap(({ default: feature }) => feature?.panelPages ?? [])
  .toSorted(byOrder);

export const panelPageOf = (kind: string) => PANEL_PAGES.find((page) => page.kind === kind);
