import { Lamp } from '../../app/controls/Dot';
import { Icon, type IconKind } from '../../app/controls/Icon';
import type { AskingSurfaces } from '../sidebar/WorkspaceSidebar';
import { SURFACES } from '../surfaces';
import './MobileTabs.css';

interface MobileTab {
  readonly id: string;
  readonly title: string;
  readonly icon: IconKind;
}
const TABS: readonly MobileTab[] = [
  ...SURFACES.filter(({ chosenIn }) => chosenIn === 'sidebar'),
  { id: 'files', title: 'Files', icon: 'folder' },
  { id: 'review', title: 'Changes', icon: 'branch' },
  ...SURFACES.filter(({ chosenIn }) => chosenIn === 'mode switch'),
];

interface MobileTabsProps {
  /** A surface, or the view in front of it. */
  current: string;
  onPick: (id: string) => void;
  asking: AskingSurfaces;
  /** Covered tabs stay in the layout, so that the terminal above keeps its size. */
  isCovered: boolean;
}

/** The surfaces and views of the small screen, one at a time. */
export const MobileTabs = ({ current, onPick, asking, isCovered }: MobileTabsProps) => (
  <nav className="mobile-tabs" aria-label="Places" data-covered={isCovered || undefined}>
    {TABS.map(({ id, title, icon }) => (
      <button
        key={id}
        type="button"
        aria-current={id === current ? 'page' : undefined}
        onClick={() => onPick(id)}
      >
        <Icon name={icon} />
        {title}
        {asking[id] && id !== current && <Lamp label={asking[id]} />}
      </button>
    ))}
  </nav>
);
