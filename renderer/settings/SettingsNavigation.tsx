/*
 * Lists the settings panes with a search field above them. The query only narrows the list; the
 * pane changes when an entry is clicked. The list is one tab stop, and the arrows move the real
 * focus between its buttons. Each focus is reported back into `focused`, which decides where the
 * tab stop is.
 */
import { type KeyboardEvent, useState } from 'react';
import { arrowTarget } from '../app/controls/arrows';
import { Button } from '../app/controls/Button';
import { Group } from '../app/controls/Group';
import { Icon } from '../app/controls/Icon';
import { Row } from '../app/controls/Row';
import { SearchField } from '../app/controls/SearchField';
import {
  matchesPane,
  SETTINGS_ICONS,
  SETTINGS_SECTIONS,
  type SettingsPane,
} from '../app/settingsSections';

interface NavigationGroup {
  readonly group: string;
  readonly items: readonly SettingsPane[];
}

/**
 * A blank query gives the usual sections. Any other gives one group, which is there even when no
 * pane matches, so its heading stays.
 */
function groupsFor(query: string): readonly NavigationGroup[] {
  if (!query.trim()) return SETTINGS_SECTIONS;
  const panes = SETTINGS_SECTIONS.flatMap(({ items }) => [...items]);
  return [{ group: 'Results', items: panes.filter((pane) => matchesPane(pane, query)) }];
}

interface SettingsNavigationProps {
  current: string;
  onChoose: (pane: string) => void;
  onClose: () => void;
}

export function SettingsNavigation({ current, onChoose, onClose }: SettingsNavigationProps) {
  const [query, setQuery] = useState('');
  // When the focus moves between two entries, blur clears this first and the focus of the next
  // entry then sets it. It stays undefined only when the focus leaves the list.
  const [focused, setFocused] = useState<string>();
  const groups = groupsFor(query);
  const shown = groups.flatMap(({ items }) => items.map(({ id }) => id as string));
  // Tab stops once in the list: at the entry that the arrows have reached, or else at the current pane.
  const stop = [focused, current].find((id) => id && shown.includes(id)) ?? shown[0];

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    // Read from the page at each key, so the order is the one on screen, also while a search is
    // active.
    const rows = [...event.currentTarget.querySelectorAll('button')];
    const here = rows.indexOf(document.activeElement as HTMLButtonElement);
    const target = arrowTarget(event.key, here, rows.length);
    // Keys that do not move the focus, such as Enter, keep their normal effect.
    if (target === undefined) return;
    event.preventDefault();
    rows[target]?.focus();
  }

  return (
    <aside className="settings-column" aria-label="Settings" data-drag="">
      <Button kind="quiet" icon="left" onClick={onClose}>
        Back to app
      </Button>
      <SearchField
        label="Search settings"
        placeholder="Search settings…"
        value={query}
        onChange={setQuery}
        onKeyDown={(event) => {
          // An Escape during text composition belongs to the input method and must not close the
          // settings.
          if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
          // Otherwise the field would use the key to empty itself.
          event.preventDefault();
          onClose();
        }}
      />
      <nav aria-label="Settings" onKeyDown={onKeyDown} onBlur={() => setFocused(undefined)}>
        {groups.map(({ group, items }) => (
          <section key={group} aria-label={group}>
            <Group title={group} />
            {items.map(({ id, label }) => (
              <Row
                key={id}
                lead={<Icon name={SETTINGS_ICONS[id]} />}
                title={label}
                current={id === current}
                tabIndex={id === stop ? 0 : -1}
                onFocus={() => setFocused(id)}
                onClick={() => onChoose(id)}
              />
            ))}
          </section>
        ))}
        {shown.length === 0 && <p className="settings-none">Nothing matches</p>}
      </nav>
    </aside>
  );
}
