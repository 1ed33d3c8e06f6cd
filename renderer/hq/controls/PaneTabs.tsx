import { Badge } from '../../app/controls/Badge';
import { Tabs } from '../../app/controls/Tabs';

interface PaneTab<Id extends string> {
  id: Id;
  label: string;
  count?: number;
}

interface PaneTabsProps<Id extends string> {
  /** What the tabs belong to, for people who do not see them. */
  label?: string;
  tabs: readonly PaneTab<Id>[];
  selected: Id;
  onChange: (id: Id) => void;
}

/** The tabs inside a floating window. */
export const PaneTabs = <Id extends string>({
  label = 'Views',
  tabs,
  selected,
  onChange,
}: PaneTabsProps<Id>) => (
  <Tabs
    label={label}
    tabs={tabs.map(({ id, label: title, count = 0 }) => ({
      id,
      title,
      end: count > 0 && <Badge count={count} />,
    }))}
    selected={selected}
    onSelect={(id) => onChange(id as Id)}
  />
);
