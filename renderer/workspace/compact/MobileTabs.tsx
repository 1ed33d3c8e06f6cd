import { Lamp } from '../../app/controls/Dot';
import { Icon, type IconName } from '../../app/controls/Icon';
import './MobileTabs.css';

export type MobileTab = 'chat' | 'terminal' | 'files' | 'git' | 'agents';

const TABS: readonly (readonly [MobileTab, string, IconName])[] = [
  ['chat', 'Chat', 'chat'],
  ['terminal', 'Terminal', 'terminal'],
  ['files', 'Files', 'folder'],
  ['git', 'Changes', 'branch'],
  ['agents', 'Agents', 'people'],
];

interface MobileTabsProps {
  current: MobileTab;
  onPick: (tab: MobileTab) => void;
  /** A shell waits for the user. */
  isAsking: boolean;
  /** They keep their room, so that the terminal above keeps its size. */
  isCovered: boolean;
}

/** The places of the small screen, one at a time. */
export const MobileTabs = ({ current, onPick, isAsking, isCovered }: MobileTabsProps) => (
  <nav className="mobile-tabs" aria-label="Places" data-covered={isCovered || undefined}>
    {TABS.map(([tab, label, icon]) => (
      <button
        key={tab}
        type="button"
        aria-current={tab === current ? 'page' : undefined}
        onClick={() => onPick(tab)}
      >
        <Icon name={icon} />
        {label}
        {tab === 'terminal' && isAsking && tab !== current && (
          <Lamp label="A shell waits for you" />
        )}
      </button>
    ))}
  </nav>
);
