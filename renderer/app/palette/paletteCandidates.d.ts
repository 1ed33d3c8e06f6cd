import type { OpenProjectTab } from '@brenvik/shared-types';
import type { PaletteCandidate } from './paletteMatch';
export declare const PANE_ID_PREFIX = 'pane:';
export declare const TAB_ID_PREFIX = 'tab:';
/** The commands that make sense now; user-changed shortcuts are not shown. */
export declare function commandCandidates(): PaletteCandidate[];
export declare const settingsCandidates: () => PaletteCandidate[];
/** The other projects of this window. */
export declare const openTabCandidates: (
  tabs: readonly OpenProjectTab[],
  activePath: string | undefined,
) => PaletteCandidate[];
