import type { ReactNode } from 'react';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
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

export const ProviderFrame = ({
  provider: { label, plan, connected },
  isBeta,
  help,
  error,
  details,
  tall,
  children,
}: ProviderFrameProps) => (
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
    <div className="actions">{children}</div>
  </section>
);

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
