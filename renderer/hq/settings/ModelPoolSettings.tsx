/*
 * Shows the settings for how providers share work, followed by one card for each provider that was
 * read. The reading comes from usePoolStatus and the saved choices from the company's pool, so the
 * two can disagree: a saved model may be absent from the reading. Switches and the select keep no
 * state of their own; a change goes to hqActions, and the new value shows once the company passed
 * in has it. A company without a pool counts as one with an empty pool.
 */
import type { HqCompany, PoolProvider } from '@brenvik/shared-types';
import { Chip } from '../../app/controls/Chip';
import { Progress } from '../../app/controls/Progress';
import { Select } from '../../app/controls/Select';
import { Switch } from '../../app/controls/Switch';
import { counted } from '../../app/format';
import { hqActions } from '../store/hqActions';
import { hqBridge } from '../store/hqState';
import { POOL_SWITCHES, providerLabel } from '../store/stages';
import { usePoolStatus } from './usePoolStatus';

/**
 * Select value for no fixed model. Choosing it finds no model in the list, so setQuickModel
 * receives undefined.
 */
const AUTOMATIC = '';
/**
 * Compared with the unrounded share: 0.896 prints as 90% but keeps the normal tone, while 0.9
 * turns the bar to the warning tone.
 */
const NEAR_LIMIT = 0.9;
/**
 * The provider is part of the key, so two providers that offer the same model id stay separate
 * options.
 */
const keyOf = (provider: string, model: string) => `${provider}/${model}`;

/** The providers that share the company's work. */
export function ModelPoolSettings({ company: { pool = {} } }: { company: HqCompany }) {
  // After a failed reading both can be set: the earlier providers stay, with the error beside
  // them. Both are missing until the first answer, which is when the reading notice shows.
  const { providers, error } = usePoolStatus();
  // Without a bridge that can save, the controls are disabled but still show the current choices.
  const canSave = Boolean(hqBridge()?.saveCompany);
  const models = (providers ?? []).flatMap(({ providerId, models: offered }) =>
    offered.map(({ id, tier }) => ({ provider: providerId, model: id, tier })),
  );
  const { quickModel } = pool;
  // The saved choice in the same form as the option values, so that the two can be compared as
  // strings.
  const chosen = quickModel ? keyOf(quickModel.provider, quickModel.model) : AUTOMATIC;
  // Offers the fast tier, plus the chosen model whatever its tier, so that the select can still
  // show it. With one model of tier "max" and one of tier "fast", only the second is listed unless
  // the first is the saved choice.
  const options = models
    .filter(({ provider, model, tier }) => tier === 'fast' || keyOf(provider, model) === chosen)
    .map(({ provider, model }) => ({
      value: keyOf(provider, model),
      label: `${providerLabel(provider)} · ${model}`,
    }));
  // It may belong to a provider that is no longer connected, or not read yet.
  if (quickModel && !options.some(({ value }) => value === chosen))
    options.push({
      value: chosen,
      label: `${providerLabel(quickModel.provider)} · ${quickModel.model}`,
    });

  return (
    <>
      <section aria-label="Models">
        <p className="office-settings-hint">
          Connect more than one provider and work keeps going when one hits its limit.
        </p>
        {POOL_SWITCHES.map(({ key, label, hint }) => (
          <div key={key} className="model-pool-switch">
            <div>
              <b>{label}</b>
              <p className="office-settings-hint">{hint}</p>
            </div>
            <Switch
              label={label}
              checked={pool[key] !== false}
              disabled={!canSave}
              onChange={(isOn) => hqActions.setPoolSetting(key, isOn)}
            />
          </div>
        ))}
        <Select
          label="Fast model for routine work"
          hint="Used for short turns when routing is on."
          disabled={!canSave}
          value={chosen}
          options={[{ value: AUTOMATIC, label: 'Automatic' }, ...options]}
          onChange={(value) => {
            // Looked up by its whole key instead of split at the slash, so a model id may contain
            // slashes itself.
            const model = models.find((known) => keyOf(known.provider, known.model) === value);
            // Passes on only provider and model; the tier served just to filter the options.
            hqActions.setQuickModel(model && { provider: model.provider, model: model.model });
          }}
        />
        {!canSave && <p>Change these settings in the desktop app.</p>}
        {error && <p role="status">{error}</p>}
        {!providers && !error && <p role="status">Reading connected models…</p>}
        {providers?.length === 0 && <p>No models are connected yet.</p>}
        {providers?.length === 1 && <p>Failover needs a second connected provider.</p>}
      </section>
      {providers?.map((provider) => (
        <Provider key={provider.providerId} provider={provider} />
      ))}
    </>
  );
}

/**
 * One provider's card. The "Near limit" chip follows the provider's own flag, while the tone of
 * each bar is worked out here from its window, so one can warn without the other.
 */
function Provider({ provider }: { provider: PoolProvider }) {
  const { providerId, label, nearLimit, windows, usage, models } = provider;
  const name = providerLabel(providerId);
  const { turns, tokens, costUsd, fallbacksTo, fallbacksFrom, crossReviews } = usage;
  return (
    <section className="model-pool-provider" aria-label={name}>
      <header>
        <h3>{name}</h3>
        {label && <span className="faint">{label}</span>}
        {nearLimit && <Chip tone="warn">Near limit</Chip>}
      </header>
      {windows.length === 0 && (
        <p className="office-settings-hint">Quota windows are not reported.</p>
      )}
      {windows.map(({ label: window, utilization }) => {
        // Held between 0 and 1 for the bar and the percentage: 1.3 becomes 1 and prints 100%. A
        // missing share draws an empty bar, but its text is a dash, so that unknown does not read
        // as unused.
        const used = Math.min(Math.max(utilization ?? 0, 0), 1);
        return (
          <div key={window} className="model-pool-window">
            <span>{window}</span>
            <span className="number">
              {utilization === undefined ? '—' : `${Math.round(used * 100)}%`}
            </span>
            <Progress
              label={`${name}, ${window}`}
              value={used}
              tone={used >= NEAR_LIMIT ? 'warn' : undefined}
            />
          </div>
        );
      })}
      <p className="office-settings-hint">
        This month · {counted(turns, 'turn')} · {tokens.toLocaleString()} tokens · $
        {costUsd.toFixed(2)}
        <br />
        Took over {counted(fallbacksTo, 'time')} when another provider hit a limit · Handed off{' '}
        {counted(fallbacksFrom, 'time')}
        <br />
        {counted(crossReviews, 'cross-review')}
      </p>
      <p className="model-pool-models">
        {models.map(({ id, tier }) => (
          <Chip key={id}>{tier ? `${id} · ${tier}` : id}</Chip>
        ))}
      </p>
    </section>
  );
}
