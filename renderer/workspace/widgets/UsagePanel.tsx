/*
 * Shows the usage of the providers that are connected or report an error, in one of three views.
 * The view and the hidden ids live in the settings: clicks and menu items only call
 * updateSettings, and the changed settings lead to the next render. Rows and the single line come
 * from UsageRow.tsx. The context menu finds the provider of a row through its data-provider
 * attribute.
 */
import { ContextMenu } from '../../app/controls/ContextMenu';
import { IconButton } from '../../app/controls/IconButton';
import { Menu } from '../../app/controls/Menu';
import type { MenuEntries } from '../../app/controls/MenuRows';
import { Tooltip } from '../../app/controls/Tooltip';
import {
  hiddenUsageProvidersOf,
  showUsagePanelOf,
  usageDisplayOf,
  usagePanelViewOf,
  useSettings,
} from '../../app/settings';
import { useProviders } from '../../app/useProviders';
import { UsageInline, UsageRow } from './UsageRow';
import './UsagePanel.css';

/** A click on the heading shows the next view. */
const NEXT_VIEW = {
  title: { view: 'compact', name: 'compact' },
  compact: { view: 'full', name: 'extended' },
  full: { view: 'title', name: 'single line' },
} as const;

/** How much of each provider's quota is used. */
export function UsagePanel() {
  const { settings } = useSettings();
  // Usage is a component of its own so that its useProviders hook does not run while the panel is
  // switched off.
  return showUsagePanelOf(settings) ? <Usage /> : null;
}

function Usage() {
  const { settings, updateSettings } = useSettings();
  const { providers: known, isLoading, isRefreshing, refresh } = useProviders();
  // Most people use two or three of them. The others are in the settings.
  const providers = known.filter(({ connected, error }) => connected || error);
  // This tests the providers before the hidden ones are taken out. With all of them hidden the
  // panel stays, so there is still a way to show them again.
  if (isLoading || providers.length === 0) return null;

  const view = usagePanelViewOf(settings);
  const display = usageDisplayOf(settings);
  const hiddenIds = hiddenUsageProvidersOf(settings);
  const shown = providers.filter(({ id }) => !hiddenIds.has(id));
  // Only providers in the current list count as hidden here. An id in the settings whose provider
  // is absent now has no item and is not in the number on the button.
  const hidden = providers.filter(({ id }) => hiddenIds.has(id));
  const next = NEXT_VIEW[view];

  const setHidden = (ids: readonly string[]) => updateSettings({ hiddenUsageProviders: ids });
  const hideItem = ({ id, label }: (typeof providers)[number]) => ({
    label: `Hide ${label}`,
    // Built from hiddenIds and not from hidden, so the ids of absent providers survive the change.
    // The settings take an array, hence the conversion back from the Set.
    onSelect: () => void setHidden([...new Set([...hiddenIds, id])]),
  });
  // With two or more hidden providers, a line and 'Show all' follow the single items. 'Show all'
  // stores an empty list, which also drops the ids of providers that are absent now.
  const showItems: MenuEntries = [
    ...hidden.map(({ id, label }) => ({
      label: `Show ${label}`,
      onSelect: () => void setHidden([...hiddenIds].filter((other) => other !== id)),
    })),
    ...(hidden.length > 1
      ? (['line', { label: 'Show all', onSelect: () => void setHidden([]) }] as const)
      : []),
  ];
  function itemsFor(target: Element): MenuEntries {
    // The rows carry data-provider, but the heading and the single line inside it do not. A right
    // click on a row therefore offers to hide just that provider, and anywhere else in the panel
    // it opens the whole list. The separator needs items on both sides, so it is left out when
    // either group is empty.
    const id = target.closest<HTMLElement>('[data-provider]')?.dataset.provider;
    // Only the heading can have the focus, so its menu lists all providers for the keyboard.
    return id === undefined
      ? [...shown.map(hideItem), hidden.length > 0 && shown.length > 0 && 'line', ...showItems]
      : shown.filter((provider) => provider.id === id).map(hideItem);
  }

  return (
    <ContextMenu items={itemsFor}>
      <section className="usage" aria-label="Usage">
        <div className="usage-head">
          <Tooltip label={`Switch to ${next.name}`}>
            <button
              type="button"
              className="label"
              aria-expanded={view !== 'title'}
              onClick={() => void updateSettings({ usagePanelView: next.view })}
            >
              {view === 'title' && shown.length > 0 ? (
                <UsageInline providers={shown} display={display} />
              ) : (
                <>
                  {display === 'remaining' ? 'Remaining' : 'Usage'}
                  <span>
                    {shown.filter(({ connected }) => connected).length}/{shown.length}
                  </span>
                </>
              )}
            </button>
          </Tooltip>
          <IconButton
            icon="refresh"
            small
            label="Refresh usage"
            tip={isRefreshing ? 'Reading…' : undefined}
            busy={isRefreshing}
            onClick={refresh}
          />
        </div>
        {view !== 'title' && (
          <>
            <ul>
              {shown.map((provider) => (
                <UsageRow key={provider.id} {...{ provider, display }} open={view === 'full'} />
              ))}
            </ul>
            {hidden.length > 0 && (
              <Menu
                side="top"
                trigger={
                  <button
                    type="button"
                    className="label usage-hidden"
                    title={hidden.map(({ label }) => label).join(', ')}
                  >
                    {hidden.length} hidden
                  </button>
                }
                items={showItems}
              />
            )}
          </>
        )}
      </section>
    </ContextMenu>
  );
}
