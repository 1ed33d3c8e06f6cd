/*
 * Checks the steps that change the workspace view, as chains from a wide or a narrow start. Each
 * row lists steps, and seen turns the final view into a short text, so a row reads as a rule with
 * its visible result. The text is built with isSidebarShown and isPanelShown, so these are tested
 * along with the steps.
 */
import { expect, test } from 'vitest';
import {
  closeFullScreen,
  hidePanel,
  isPanelShown,
  isSidebarShown,
  onScreen,
  openFullScreen,
  openingView,
  showPanel,
  showSurface,
  toggleSidebar,
  type WorkspaceView,
} from './workspaceView';

const wide = openingView({ hasSidebar: true, hasPanel: false }, false);
/**
 * The stored panel is open here, but a narrow screen starts with the surface alone. The stored
 * choice is not lost: the row that widens the view ends with the panel beside the surface.
 */
const phone = openingView({ hasSidebar: true, hasPanel: true }, true);

/** What the user sees, and in brackets what is open behind it. */
function seen(view: WorkspaceView): string {
  const hidden = view.views.filter((open) => open !== view.front).map((open) => `(${open})`);
  // A view without a front shows the surface. When the panel is in front, isPanelShown names it,
  // and without the check on the front it would appear twice.
  const parts = [
    isSidebarShown(view) && 'sidebar',
    view.front !== 'panel' && (view.front ?? 'surface'),
    isPanelShown(view) && 'panel',
    ...hidden,
  ];
  return parts.filter(Boolean).join(' ');
}

type Step = (view: WorkspaceView) => WorkspaceView;
/**
 * These wrappers fix the second argument, so that they fit in one list with steps such as
 * showPanel that need only the view.
 */
const files: Step = (view) => openFullScreen(view, 'files');
const review: Step = (view) => openFullScreen(view, 'review');
const closeFiles: Step = (view) => closeFullScreen(view, 'files');
const closeReview: Step = (view) => closeFullScreen(view, 'review');
const narrow: Step = (view) => onScreen(view, true);
const widen: Step = (view) => onScreen(view, false);

// For files and then showSurface, the files first cover everything and then move behind the
// surface, which gives 'sidebar surface (files)'. On a narrow screen, closed files stay in
// brackets, while a closed review leaves the text.
test.each<[string, WorkspaceView, Step[], string]>([
  ['a wide screen shows the parts side by side', wide, [showPanel], 'sidebar surface panel'],
  ['and hides them one by one', wide, [showPanel, toggleSidebar, hidePanel], 'surface'],
  ['files cover everything', wide, [showPanel, files], 'files'],
  [
    'closed, they leave it as it was',
    wide,
    [showPanel, files, closeFiles],
    'sidebar surface panel',
  ],
  [
    'a chosen surface comes before the files',
    wide,
    [files, showSurface],
    'sidebar surface (files)',
  ],
  ['and they are still there', wide, [files, showSurface, files], 'files'],
  [
    'a file from the review shows in the panel',
    wide,
    [review, showPanel],
    'sidebar surface panel (review)',
  ],
  [
    'a covered sidebar is shown, not hidden',
    wide,
    [files, toggleSidebar],
    'sidebar surface (files)',
  ],
  ['a phone begins with the surface alone', phone, [], 'surface (files)'],
  ['its sidebar lies over the surface', phone, [toggleSidebar], 'sidebar surface (files)'],
  ['and goes with the choice of a surface', phone, [toggleSidebar, showSurface], 'surface (files)'],
  ['the panel takes the place of the surface', phone, [showPanel], 'panel (files)'],
  ['until it is closed', phone, [showPanel, hidePanel], 'surface (files)'],
  ['closed files can still be asked for a file', phone, [files, closeFiles], 'surface (files)'],
  ['a closed review is gone', phone, [review, closeReview], 'surface (files)'],
  [
    'a phone that is turned begins anew',
    phone,
    [review, toggleSidebar, widen],
    'sidebar surface panel',
  ],
  ['a window that gets narrow as well', wide, [showPanel, review, narrow], 'surface (files)'],
])('%s', (_rule, start, steps, expected) => {
  // Steps run from left to right, each on the result of the one before. The rows share the two
  // start views, so a step has to return a new view and leave the given one unchanged, or later
  // rows would start from a wrong state.
  expect(seen(steps.reduce((view, step) => step(view), start))).toBe(expected);
});
