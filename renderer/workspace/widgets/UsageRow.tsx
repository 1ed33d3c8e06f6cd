/*
 * Draws providers either as list items or as short entries in one line. The texts, tones and tick
 * counts come from usage.ts, so this code only decides what appears where. Both forms use
 * FigureText for the percentage, which keeps colour and tooltip the same in each view.
 */
import { Ticks } from '../../app/controls/Progress';
import { formatAgo } from '../../app/format';
import type { UsageDisplay } from '../../app/usageWindow';
import type { ListedProvider } from '../../app/useProviders';
import { type Figure, providerFigure, providerInitials, usageSubtitle, windowUses } from './usage';

/**
 * Figures such as 'off' and '—' have no tone. They get neither the tone class nor the data-tone
 * attribute, which React leaves out when it is undefined.
 */
const FigureText = ({ figure: { text, tone, tip } }: { figure: Figure }) => (
  <span className={tone ? 'usage-figure tone' : 'usage-figure'} data-tone={tone} title={tip}>
    {text}
  </span>
);

interface UsageRowProps {
  provider: ListedProvider;
  display: UsageDisplay;
  /** With a line for each window of the quota. */
  open: boolean;
}

export function UsageRow({ provider, display, open }: UsageRowProps) {
  const { id, label, connected, plan, quota } = provider;
  // An empty list makes the row fall back to a single figure beside the name. That happens when
  // the row is closed, the provider is not connected, or the quota has no measured window. With
  // windows, each gets its own figure, and 7 lit ticks become a value of 0.7. The note about a
  // stale quota also needs at least one window.
  const windows = open && connected ? windowUses(quota, display) : [];
  return (
    <li data-provider={id} data-off={!connected || undefined}>
      <div className="usage-line" title={quota?.label || plan || label}>
        <span className="usage-name">{label}</span>
        <span className="faint cut">{usageSubtitle(provider, open)}</span>
        {windows.length === 0 && <FigureText figure={providerFigure(provider, display)} />}
      </div>
      {windows.map((window) => (
        <div key={window.id} className="usage-window">
          <span className="cut" title={window.label}>
            {window.label}
          </span>
          <Ticks
            label={`${window.label}: ${window.figure.text}`}
            value={window.ticks / 10}
            tone={window.figure.tone}
          />
          <FigureText figure={window.figure} />
          <span className="usage-reset" title={window.resetTip}>
            {window.reset}
          </span>
        </div>
      ))}
      {windows.length > 0 && quota?.stale && (
        <p className="usage-stale">
          {quota.note && `${quota.note} · `}last read{' '}
          {quota.fetchedAt === undefined ? 'earlier' : formatAgo(quota.fetchedAt)}
        </p>
      )}
    </li>
  );
}

/** All providers in one line. */
export const UsageInline = ({
  providers,
  display,
}: Pick<UsageRowProps, 'display'> & { providers: readonly ListedProvider[] }) => (
  <span className="usage-inline">
    {providers.map((provider) => (
      <span key={provider.id} title={provider.label} data-off={!provider.connected || undefined}>
        <span aria-hidden="true">{providerInitials(provider.label)}</span>
        <span className="spoken">{provider.label}</span>{' '}
        <FigureText figure={providerFigure(provider, display)} />
      </span>
    ))}
  </span>
);
