/*
 * Draws the settings pane that lists the providers, with the models for single tasks below them. A
 * provider's place in the list is worked out once, when the list first has content, and is then
 * remembered; later renders bring fresh data but group it by the remembered place. The row helper
 * chooses a component by the kind of sign-in and gives it callbacks that reload the data. The list
 * belongs to the caller, so a change made in a row is seen here only when refresh or
 * refreshProvider has led to new props.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Caret } from '../../app/controls/Icon';
import { Notice } from '../../app/controls/Notice';
import type { ListedProvider, useProviders } from '../../app/useProviders';
import { ApiKeyProviderRow } from '../providers/ApiKeyProviderRow';
import { FeatureModels } from '../providers/FeatureModels';
import { LocalServerRow } from '../providers/LocalServerRow';
import type { ProviderProps } from '../providers/ProviderFrame';
import { ProviderRow } from '../providers/ProviderRow';

/** They are offered in the rows of other providers. */
const WITHOUT_ROW: ReadonlySet<string> = new Set(['xai', 'kimi-platform']);

/** What most people have. The others are behind a click until they are connected or installed. */
const USUAL: ReadonlySet<string> = new Set([
  ...['anthropic', 'openai', 'cursor', 'copilot'],
  ...['openrouter', 'local'],
]);

type Place = 'connected' | 'installed' | 'usual' | 'more';
/**
 * The order here is the order on screen. 'more' has to stay last, because usePlaces cuts off the
 * last entry and shows that group behind the click.
 */
const PLACES: readonly Place[] = ['connected', 'installed', 'usual', 'more'];

/**
 * Finds the provider that this row offers as a second way to connect. Without an
 * alternativeProviderId it looks for undefined, matches nothing and gives undefined.
 */
const alternativeOf = ({ authMethod }: ListedProvider, providers: readonly ListedProvider[]) =>
  providers.find(({ id }) => id === authMethod?.alternativeProviderId);

/**
 * The first match wins. A 'cursor' that is installed but not connected gives 'installed', although
 * it is in USUAL too. An installed 'zai' with nothing connected passes that step, is not in USUAL
 * and gives 'more'.
 */
function placeOf(provider: ListedProvider, providers: readonly ListedProvider[]): Place {
  const { id, connected, installed } = provider;
  // A connection made through the alternative counts for this row, as the alternative may be in
  // WITHOUT_ROW and have no row to show it.
  if (connected || alternativeOf(provider, providers)?.connected) return 'connected';
  // GLM works through the program of Claude, which says nothing about GLM.
  if (installed && id !== 'zai') return 'installed';
  return USUAL.has(id) ? 'usual' : 'more';
}

/** Rows keep their places while the pane is open. A server that comes and goes would move what the user is typing in. */
function usePlaces(providers: readonly ListedProvider[]) {
  // Only the rows are filtered. placeOf still gets the full list, or it could not find an
  // alternative that has no row.
  const shown = providers.filter(({ id }) => !WITHOUT_ROW.has(id));
  const [places, setPlaces] = useState<ReadonlyMap<string, Place>>(new Map());
  // Setting state during the render is fine here because the condition turns false at once: the
  // new map has an entry for each shown provider. While the list is still empty nothing is stored,
  // so an early render without providers does not fix the places.
  if (places.size === 0 && shown.length > 0)
    setPlaces(new Map(shown.map((provider) => [provider.id, placeOf(provider, providers)])));
  // A provider that turns up after the places were fixed has no entry and lands in 'more'. Within
  // a place the rows follow the order of the incoming list.
  const at = (place: Place) => shown.filter(({ id }) => (places.get(id) ?? 'more') === place);
  return { shown, first: PLACES.slice(0, -1).flatMap(at), more: at('more') };
}

export function ProvidersPane({
  providers,
  isLoading,
  refresh,
  refreshProvider,
  refreshingIds,
  refreshErrors,
}: ReturnType<typeof useProviders>) {
  const { shown, first, more } = usePlaces(providers);
  const [isMoreShown, setMoreShown] = useState(false);
  // The user has started a server or signed in elsewhere, and comes back to see it.
  const comeBack = useEffectEvent(() => void refresh());
  // The listener is added once and taken away on unmount. comeBack is an effect event, so it calls
  // the refresh of the latest render without being a dependency.
  useEffect(() => {
    const look = () => comeBack();
    window.addEventListener('focus', look);
    return () => window.removeEventListener('focus', look);
  }, []);
  // Kinds other than a local endpoint or a pasted key fall through to ProviderRow, which alone
  // receives the alternative. The id is the key, so a row keeps its typed text when the list is
  // reloaded.
  function row(provider: ListedProvider) {
    const { id, connected, authMethod } = provider;
    const props: ProviderProps = {
      provider,
      onChanged: () => void refresh(),
      onRefresh: connected ? () => void refreshProvider(id) : undefined,
      isRefreshing: refreshingIds[id] === true,
      refreshError: refreshErrors[id],
    };
    if (authMethod?.kind === 'local-endpoint') return <LocalServerRow key={id} {...props} />;
    if (authMethod?.kind === 'api-key-paste') return <ApiKeyProviderRow key={id} {...props} />;
    const alternative = alternativeOf(provider, providers);
    return <ProviderRow key={id} {...props} alternative={alternative} />;
  }
  // The notice waits until there are rows, so it does not flash up while the list is still empty.
  // It asks the full list, so a connected provider without a row also silences it.
  return (
    <>
      {shown.length > 0 && !providers.some(({ connected }) => connected) && (
        <Notice>
          Chats and agents need one of these. Sign in with a plan that you already have, paste an
          API key, or start a model server on this computer.
        </Notice>
      )}
      <section className="settings-group">
        <div className="provider-head">
          <h2>Connected</h2>
          <Button kind="quiet" small onClick={() => void refresh()}>
            Refresh
          </Button>
        </div>
        <div className="card">
          {first.map(row)}
          {more.length > 0 && (
            <button
              type="button"
              className="setting provider-more"
              aria-expanded={isMoreShown}
              onClick={() => setMoreShown(!isMoreShown)}
            >
              <Caret />
              <b>More providers</b>
              <span className="cut">{more.map(({ label }) => label).join(', ')}</span>
            </button>
          )}
          {isMoreShown && more.map(row)}
          {shown.length === 0 && (
            <p className="provider-empty">
              {isLoading ? 'Checking providers…' : 'No provider CLIs found on this machine.'}
            </p>
          )}
        </div>
        <p className="provider-note">
          Most connections come from the provider CLIs on this machine — sign in from the row above,
          or install the CLI there when Brenvik can. The rows with a key field connect over the API
          instead.
        </p>
      </section>
      <FeatureModels />
    </>
  );
}
