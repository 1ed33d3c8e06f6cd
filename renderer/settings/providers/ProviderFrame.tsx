import { type ReactNode, useEffect, useRef } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
import { isFocusLost } from '../../app/isFocusLost';
import type { ListedProvider } from '../../app/useProviders';
import { SettingsError } from '../SettingsError';
import './ProviderFrame.css';

/** What every row of the pane is given. */
export interface ProviderProps {
  provider: ListedProvider;
  /** Reads the list of providers again. */
  onChanged: () => void;
  /** Reads the models and the usage again. Only connected providers have it. */
  onRefresh?: () => void;
  isRefreshing: boolean;
  refreshError?: string;
}

interface ProviderFrameProps {
  provider: ListedProvider;
  isBeta?: boolean;
  help: ReactNode;
  error: string | undefined;
  /** Below the help. */
  details?: ReactNode;
  /** The controls have a line of their own. */
  tall?: boolean;
  children: ReactNode;
}

/** Each step has controls of its own. Whoever uses the keyboard goes on with the first of them. */
function useKeptFocus() {
  const controls = useRef<HTMLDivElement>(null);
  const hasFocus = useRef(false);
  useEffect(() => {
    if (hasFocus.current && isFocusLost())
      controls.current?.querySelector<HTMLElement>('input, button:not(:disabled)')?.focus();
  });
  return {
    ref: controls,
    onFocus() {
      hasFocus.current = true;
    },
    onBlur() {
      // While the user is in another window, such as the browser, the element stays the active one.
      hasFocus.current = controls.current?.contains(document.activeElement) === true;
    },
  };
}

export function ProviderFrame({
  provider: { label, plan, connected },
  isBeta,
  help,
  error,
  details,
  tall,
  children,
}: ProviderFrameProps) {
  const keptFocus = useKeptFocus();
  return (
    <section className={tall ? 'setting setting-tall' : 'setting'} aria-label={label}>
      <div>
        <b className="provider-title">
          <Dot
            tone={connected ? 'success' : undefined}
            label={connected ? 'Connected' : 'Not connected'}
          />
          {label}
          {isBeta && <Chip>beta</Chip>}
          {plan && <Chip>{plan}</Chip>}
        </b>
        <p>{help}</p>
        {details}
        <SettingsError message={error} />
      </div>
      <div className="actions" {...keptFocus}>
        {children}
      </div>
    </section>
  );
}

export const RefreshModelsButton = ({
  provider: { label },
  onRefresh,
  isRefreshing,
}: ProviderProps) =>
  onRefresh && (
    <Button
      aria-label={`Refresh ${label} models`}
      busy={isRefreshing && 'Refreshing…'}
      aria-disabled={isRefreshing || undefined}
      onClick={onRefresh}
    >
      Refresh models
    </Button>
  );
