/*
 * Draws the open projects as tabs that can be dragged, closed, or moved through a context menu.
 * The component keeps no list of its own: `tabs` comes from the parent, and reordering or closing
 * goes back there through callbacks. While a drag lasts, the tabs follow the provisional order of
 * `useDragReorder`; the menu works on the parent's order.
 */
import type { OpenProjectTab } from '@brenvik/shared-types';
import { bridge } from '../bridge';
import { ContextMenu } from '../controls/ContextMenu';
import { Lamp } from '../controls/Dot';
import { IconButton } from '../controls/IconButton';
import { Tabs } from '../controls/Tabs';
import { useStore } from '../store';
import { askingProjects } from './askingProjects';
import { useDragReorder } from './useDragReorder';

interface ProjectStripProps {
  tabs: readonly OpenProjectTab[];
  activePath: string | undefined;
  onSelectTab: (path: string) => void;
  onCloseTab: (path: string) => void;
  /**
   * Gets all paths in their new order, not just the one that moved.
   */
  onReorderTabs: (paths: readonly string[]) => void;
  onOpenLauncher: () => void;
}

/** The open projects. A tab that is dropped outside goes to the window there, or gets one of its own. */
export function ProjectStrip({
  tabs,
  activePath,
  onSelectTab,
  onCloseTab,
  onReorderTabs,
  onOpenLauncher,
}: ProjectStripProps) {
  const paths = tabs.map(({ path }) => path);
  const asking = useStore(askingProjects);

  async function detach(path: string) {
    // The project leaves this window only when another one has it.
    const opening = bridge.window?.newWithProject?.(path);
    // A failed opening ends here quietly and the tab stays. Without a bridge that can open
    // windows, nothing happens at all.
    if (opening) await opening.then(() => onCloseTab(path)).catch(() => undefined);
  }
  async function dropOutside(path: string, screenX: number, screenY: number) {
    const moved = await bridge.window
      ?.transferProjectToWindow?.(screenX, screenY, path)
      .catch(() => undefined);
    // A failed or unavailable transfer leaves `moved` undefined and changes nothing. Only a clear
    // answer that no window took the project leads to a new window, and the last remaining tab
    // stays where it is.
    if (moved && !moved.transferred && tabs.length > 1) await detach(path);
  }
  const { order, dragId, itemProps } = useDragReorder(paths, {
    onReorder: onReorderTabs,
    onDropOutside: dropOutside,
  });

  // Finds the tab through the `data-path` that is set on its box below; a click beside the tabs
  // gives an empty list.
  function itemsFor(target: Element) {
    const path = target.closest<HTMLElement>('[data-path]')?.dataset.path;
    const place = path === undefined ? -1 : paths.indexOf(path);
    if (path === undefined || place < 0) return [];
    // Takes the path out first, then puts it back one place on: with a, b, c, moving b right
    // leaves a, c and inserts at 2, giving a, c, b. At the left end the index would be −1, which
    // `toSpliced` counts from the end, so the item must stay disabled there.
    const move = (step: 1 | -1) => () =>
      onReorderTabs(paths.toSpliced(place, 1).toSpliced(place + step, 0, path));
    return [
      { label: 'Move Left', disabled: place === 0, onSelect: move(-1) },
      { label: 'Move Right', disabled: place === paths.length - 1, onSelect: move(1) },
      !!bridge.window?.newWithProject && {
        label: 'Move to New Window',
        disabled: paths.length === 1,
        onSelect: () => void detach(path),
      },
      'line' as const,
      { label: 'Close Project', onSelect: () => onCloseTab(path) },
    ];
  }

  // A drag holds its own copy of the order, so a path may outlast its tab for a moment; its title
  // is then empty.
  return (
    <>
      <ContextMenu items={itemsFor}>
        <div className="tabs-frame">
          <Tabs
            label="Open projects"
            selected={activePath}
            onSelect={onSelectTab}
            onClose={onCloseTab}
            tabs={order.map((path) => ({
              id: path,
              title: tabs.find((tab) => tab.path === path)?.name ?? '',
              tip: path,
              end: asking.includes(path) && <Lamp label="A shell waits for you" />,
              box: {
                ...itemProps(path),
                ...{ 'data-path': path, 'data-dragged': path === dragId || undefined },
              },
            }))}
          />
        </div>
      </ContextMenu>
      <IconButton
        small
        icon="plus"
        label="Open another project"
        keys="⌘T"
        onClick={onOpenLauncher}
      />
    </>
  );
}
