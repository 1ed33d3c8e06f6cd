import type { OpenProjectTab } from '@brenvik/shared-types';
import type { FunctionComponent } from 'react';
import type { IconKind } from '../controls/Icon';
import type { RevealRequest } from '../windowEvents';

/** A changed file that the review is to show. `at` tells a second request for the same file from the first. */
export interface ReviewFocus {
  readonly path: string;
  readonly at: number;
}

/** What the side panel gives to every page. A page declares only what it needs. */
export interface PanelPageProps {
  /** The project's folder, or the copy of it in which a chat works. */
  cwd: string;
  /** The page is on screen. */
  active: boolean;
  /** The page is on screen and no menu lies over it. An embedded site would cover the menu. */
  visible: boolean;
  onOpenFile: (path: string) => void;
  /** Opens a file in conflict, by its path in the folder. */
  onOpenMerge: (path: string) => void;
  onOpenHit: (hit: RevealRequest) => void;
  onOpenUrl: (url: string) => void;
  /** Each new object asks the page on screen to take the keyboard's focus. */
  focusRequest?: object;
  /** The changed file that was asked for last. */
  focus: ReviewFocus | undefined;
  /** Opens the review of changes over the whole window. */
  onExpand: (() => void) | undefined;
}

/** A page of the side panel that is open at most once. */
export interface PanelPage {
  /** Also the id of its tab, which is stored. The command `panel.<kind>` shows the page. */
  readonly kind: string;
  readonly title: string;
  readonly icon: IconKind;
  /** "Mod+Shift+O" */
  readonly keys?: string;
  /** Its position in the "New tab" menu. Pages without one come last. */
  readonly order?: number;
  readonly component: FunctionComponent<PanelPageProps>;
}

/** What a surface gives to its list in the sidebar and to its part of the main area. */
export interface SurfaceProps {
  projectPath: string;
  projects: readonly OpenProjectTab[];
  visible: boolean;
}

/** What the main area can show, with a list of its own in the sidebar. */
export interface Surface {
  /** Each project remembers the id of its surface. The command `view.<id>` shows the surface. */
  readonly id: string;
  readonly title: string;
  readonly icon: IconKind;
  /** "Mod+Shift+M" */
  readonly keys?: string;
  readonly order?: number;
  /** Where the user chooses it. One that is chosen as the mode of the window has no side panel. */
  readonly chosenIn: 'sidebar' | 'top bar' | 'mode switch';
  /** What the button of the small screen calls the sidebar. */
  readonly listTitle?: string;
  readonly sidebar: FunctionComponent<SurfaceProps>;
  readonly main: FunctionComponent<SurfaceProps>;
  /** It stays in the page, hidden, while another surface is shown. */
  readonly stays?: boolean;
  /** Goes to an item of the surface, or to a file, by its name. */
  readonly picker?: FunctionComponent<{ projectPath: string; onClose: () => void }>;
}

/** What the `feature.tsx` of a feature's folder exports by default. */
export interface Feature {
  readonly panelPages?: readonly PanelPage[];
  readonly surfaces?: readonly Surface[];
}
