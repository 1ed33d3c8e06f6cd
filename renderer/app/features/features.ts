import type { Feature } from './feature';

/** Each feature's own list. It is small: the components in it are fetched when they are first shown. */
const features = Object.values(
  import.meta.glob<{ default?: Feature }>('../../*/feature.tsx', { eager: true }),
).flatMap(({ default: feature }) => feature ?? []);

type Ordered = { readonly order?: number };
export const byOrder = ({ order: one = 100 }: Ordered, { order: other = 100 }: Ordered) =>
  one - other;

export const PANEL_PAGES = features.flatMap(({ panelPages = [] }) => panelPages).toSorted(byOrder);
export const panelPageOf = (kind: string) => PANEL_PAGES.find((page) => page.kind === kind);

/** The terminals are missing here: they belong to the workspace itself. */
export const FEATURE_SURFACES = features.flatMap(({ surfaces = [] }) => surfaces);

/** Commands that come with the records, for the keys. */
export const FEATURE_COMMANDS = [
  ...PANEL_PAGES.map(({ kind, title, keys }) => ({ id: `panel.${kind}`, label: title, keys })),
  ...FEATURE_SURFACES.map(({ id, title, keys }) => ({ id: `view.${id}`, label: title, keys })),
];
