/*
 * Types for mounting the palette: the open tabs and the active path go in, a chosen path and the
 * request to close come out through callbacks.
 */
import type { OpenProjectTab } from '@brenvik/shared-types';
export declare const PALETTE_GROUP_ORDER: string[];
interface CommandPaletteProps {
  /** The active project, which is not offered. */
  projectPath: string | undefined;
  tabs: readonly OpenProjectTab[];
  onSelectTab: (path: string) => void;
  onClose: () => void;
}
export declare function CommandPalette({
  projectPath,
  tabs,
  onSelectTab,
  onClose,
}: CommandPaletteProps): import('react').JSX.Element;
