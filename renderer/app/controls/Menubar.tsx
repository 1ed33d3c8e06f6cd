/*
 * Draws a bar with one menu for each entry, opened by a small quiet button that bears its label.
 * The label is also the React key, so no two menus in a bar may share one.
 */
import { Menubar as BaseBar } from '@base-ui/react/menubar';
import { Button } from './Button';
import { Menu } from './Menu';
import type { MenuEntries } from './MenuRows';

interface MenubarProps {
  label: string;
  menus: readonly { label: string; items: MenuEntries }[];
}

/** The application menu, where no system draws it. */
export const Menubar = ({ label, menus }: MenubarProps) => (
  <BaseBar className="menubar" aria-label={label}>
    {menus.map((menu) => (
      <Menu
        key={menu.label}
        trigger={
          <Button kind="quiet" small>
            {menu.label}
          </Button>
        }
        items={menu.items}
      />
    ))}
  </BaseBar>
);
