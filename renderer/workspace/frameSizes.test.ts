/*
 * Checks `fitFrame` by writing each layout as a short text, so that a row of the table reads like
 * the window from left to right. The assistant's width is not printed: while docked, it shows in
 * what is left for the main area.
 */
import { expect, test } from 'vitest';
import { fitFrame } from './frameSizes';

const SIDEBAR = 265;

/** "main 627 | panel 400", and in brackets what lies over the others. */
function arranged(windowWidth: number, sidebarWidth: number, open: string, wanted = 400) {
  const has = (part: string) => open.includes(part);
  const fitted = fitFrame({
    windowWidth,
    sidebarWidth,
    panelWidth: has('panel') ? 0.32 * windowWidth : undefined,
    hasFiles: has('files'),
    assistantWidth: has('assistant') ? wanted : undefined,
  });
  const { panelWidth, isPanelOver, assistantWidth, isAssistantOver } = fitted;
  // Only docked parts take room from the main area; one that lies over the others counts as 0.
  const docked =
    (has('panel') && !isPanelOver ? panelWidth : 0) +
    (has('assistant') && !isAssistantOver ? assistantWidth : 0);
  const main = `main ${windowWidth - sidebarWidth - docked}`;
  const panel = has('panel') && `panel ${panelWidth}`;
  const assistant = has('assistant') && 'assistant';
  return [main, isPanelOver ? `(${panel})` : panel, isAssistantOver ? `(${assistant})` : assistant]
    .filter(Boolean)
    .join(' | ');
}

// At 1200 px, 1200 − 265 − 360 leaves 575 beside the main area. Less 300 for the panel that is
// 275, under the assistant's least 320, so it goes on top.
test.each([
  [1920, SIDEBAR, 'panel files assistant', 'main 641 | panel 614 | assistant'],
  [1392, SIDEBAR, 'panel', 'main 682 | panel 445'],
  [1392, SIDEBAR, 'panel files', 'main 637 | panel 490'],
  [1392, SIDEBAR, 'panel files assistant', 'main 360 | panel 367 | assistant'],
  [1280, SIDEBAR, 'panel assistant', 'main 360 | panel 300 | assistant'],
  [1200, SIDEBAR, 'panel assistant', 'main 551 | panel 384 | (assistant)'],
  [1100, SIDEBAR, 'assistant', 'main 435 | assistant'],
  [1100, SIDEBAR, 'panel files', 'main 360 | panel 475'],
  [900, SIDEBAR, 'panel', 'main 635 | (panel 300)'],
  [700, SIDEBAR, 'panel files', 'main 435 | (panel 300)'],
])('%i px with a sidebar of %i and the %s', (windowWidth, sidebarWidth, open, expected) =>
  expect(arranged(windowWidth, sidebarWidth, open)).toBe(expected),
);

// 767 px lie beside the main area. The panel keeps 300, and the assistant shrinks from 680 to 467.
test('a wide assistant gives way before it lies over its neighbour', () =>
  expect(arranged(1392, SIDEBAR, 'panel assistant', 680)).toBe('main 360 | panel 300 | assistant'));
