/*
 * Shows an agent's chain of models, main first, and lets the user replace, add, reorder and remove
 * entries. The chain lives in the parent: each edit builds a new array and sends it through
 * `onChange`, and the cards redraw when it comes back as `value`. Each entry is matched with the
 * connected models to find its label and any misfit. One shared `picker` opens for the chosen
 * place, and `nextFocus` carries the focus across a move or removal.
 */
import type { AgentModelRef, AgentRequirements } from '@brenvik/shared-types';
import { type KeyboardEvent, type ReactElement, useEffect, useRef, useState } from 'react';
import type { ChatModel } from '../../app/connectedModels';
import { Button } from '../../app/controls/Button';
import { classes } from '../../app/controls/classes';
import { IconButton } from '../../app/controls/IconButton';
import { Loading } from '../../app/controls/Loading';
import { Notice } from '../../app/controls/Notice';
import { Popover } from '../../app/controls/Popover';
import { keysHere } from '../../app/shortcuts';
import { useChatModels } from '../../app/useChatModels';
import { modelFitsAgent } from '../status/agentStatus';
import './ModelChainEditor.css';
import { ModelPicker } from './ModelPicker';
import { isSameModel, type ModelChain, modelFacts } from './modelChain';

interface ModelChainEditorProps {
  /** The main model first. */
  value: ModelChain;
  /** Gets the whole new chain. */
  onChange: (chain: ModelChain) => void;
  requires: AgentRequirements;
  /** For a narrow place: one line for each model. */
  compact?: boolean;
}

interface Entry extends AgentModelRef {
  readonly index: number;
  /** Missing when its provider is not connected. */
  readonly connected?: ChatModel;
  /**
   * Why a connected model fails `requires`; stays undefined for one that is not connected, which
   * is not checked.
   */
  readonly misfit?: string;
}

export function ModelChainEditor({ value, onChange, requires, compact }: ModelChainEditorProps) {
  const { models, isLoading } = useChatModels();
  /** The place in the chain that is being chosen. The one after the last is a new one. */
  const [choosing, setChoosing] = useState<number>();
  const list = useRef<HTMLOListElement>(null);
  // A ref, not state: setting it must not draw again, it only tells the effect below which card to
  // focus once the new chain is on screen.
  const nextFocus = useRef<number>(undefined);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the buttons of the chain change with it
  useEffect(() => {
    // Unset means the change came from elsewhere, such as a pick, and the focus is left alone.
    if (nextFocus.current === undefined) return;
    const cards = list.current?.querySelectorAll<HTMLElement>('[data-model-card]');
    // Clamped for a removed last card: taking place 2 out of three leaves cards 0 and 1, so 1 gets
    // the focus.
    cards?.[Math.min(nextFocus.current, cards.length - 1)]?.focus();
    nextFocus.current = undefined;
  }, [value]);

  // Comes after the hooks, which must run on each render. Without models the chain itself is not
  // drawn, even if it has entries.
  if (models.length === 0) {
    return isLoading ? (
      <Loading>Looking for connected models…</Loading>
    ) : (
      <Notice tone="warn">
        No provider is connected. Connect one in Settings › Providers (or start Ollama), then come
        back.
      </Notice>
    );
  }

  function remove(index: number) {
    // Set before `onChange`, because the effect reads it as soon as the new value is drawn. The
    // entry that slides into this place gets the focus.
    nextFocus.current = index;
    onChange(value.toSpliced(index, 1));
  }
  /** The main model keeps its place. */
  function move(index: number, to: number) {
    const entry = value[index];
    // Place 0 is the main model's, so a fallback can go to 1 up to the last place; other targets
    // change nothing.
    if (!entry || to < 1 || to >= value.length) return;
    nextFocus.current = to;
    // `to` counts in the finished chain: moving 2 to 1 in a, b, c first gives a, b, then a, c, b.
    onChange(value.toSpliced(index, 1).toSpliced(to, 0, entry));
  }
  // With `index` equal to the chain's length there is no current entry, and the pick is appended;
  // a smaller index is replaced in place.
  const picker = (index: number, trigger: ReactElement) => (
    <Popover
      label="Choose a model"
      trigger={trigger}
      open={choosing === index}
      onOpenChange={(isOpen) =>
        // The press that opens another picker closes this one, in either order.
        setChoosing((open) => (isOpen ? index : open === index ? undefined : open))
      }
    >
      <ModelPicker
        models={models}
        requires={requires}
        taken={value}
        current={value[index]}
        onPick={(model) => {
          setChoosing(undefined);
          // In a chain of two, index 1 swaps the second model, while index 2 cuts out nothing and
          // adds a third.
          onChange(value.toSpliced(index, 1, model));
        }}
        onClose={() => setChoosing(undefined)}
      />
    </Popover>
  );
  const entries = value.map((model, index): Entry => {
    const connected = models.find((other) => isSameModel(model, other));
    // Undefined without a connected model, which also keeps `misfit` unset.
    const fit = connected && modelFitsAgent(requires, connected);
    return { ...model, index, connected, misfit: fit && !fit.ok ? fit.reason : undefined };
  });
  const row = { picker, remove, move, count: value.length };

  return (
    <div className={classes('model-chain', compact && 'model-chain-compact')}>
      <ol ref={list}>
        {entries.map((entry) => (
          // The button stays when another model takes its place, and so does the focus.
          <li key={entry.index}>
            {compact ? <CompactEntry {...entry} {...row} /> : <FullEntry {...entry} {...row} />}
          </li>
        ))}
      </ol>
      {picker(
        value.length,
        compact ? (
          <Button kind="quiet" small icon="plus" title="Tried when this one is unavailable">
            Backup model
          </Button>
        ) : (
          <Button icon="plus">
            {value.length > 0 ? 'Add a fallback model' : 'Choose a model'}
          </Button>
        ),
      )}
      {!compact && (
        <p className="faint" style={{ visibility: choosing === undefined ? undefined : 'hidden' }}>
          Models are tried top to bottom. When one cannot take a turn — a rate limit, an exhausted
          quota, an outage — the next one takes it. Without a fallback the turn stops and says why.
        </p>
      )}
    </div>
  );
}

const FALLBACK_KEYS = `${keysHere('⌥↑')} / ${keysHere('⌥↓')} to reorder · ⌫ to remove`;

/**
 * An entry together with the chain's shared `row` actions, spread side by side into either kind of
 * card.
 */
interface EntryProps extends Entry {
  readonly count: number;
  readonly picker: (index: number, trigger: ReactElement) => ReactElement;
  readonly remove: (index: number) => void;
  readonly move: (index: number, to: number) => void;
}

function FullEntry(props: EntryProps) {
  const { provider, model, index, connected, misfit, count, picker, remove, move } = props;
  const isFallback = index > 0;
  // Undefined when not connected, which brings up the provider notice below; empty facts are
  // dropped so no separator stands alone.
  const facts = connected && [connected.providerLabel, modelFacts(connected)].filter(Boolean);

  function onKeyDown(event: KeyboardEvent) {
    // The main model can be changed through its picker but neither moved nor removed.
    if (!isFallback) return;
    if (event.altKey && event.key === 'ArrowUp') move(index, index - 1);
    else if (event.altKey && event.key === 'ArrowDown') move(index, index + 1);
    else if (event.key === 'Delete' || event.key === 'Backspace') remove(index);
    else return;
    // Reached by handled keys only; Enter and the rest keep their usual effect on the button.
    event.preventDefault();
  }
  return (
    <>
      <span className="model-number">{index + 1}</span>
      {picker(
        index,
        <button
          type="button"
          data-model-card
          className="card model-card"
          title={isFallback ? FALLBACK_KEYS : undefined}
          onKeyDown={onKeyDown}
        >
          <strong className="cut">{connected?.modelLabel ?? model}</strong>
          <span className="label">{isFallback ? `Fallback ${index}` : 'Main'}</span>
          <span className="model-change">Change</span>
          <small className={connected ? 'faint' : 'tone'} data-tone="warn">
            {facts?.join(' · ') ?? `${provider} — not connected`}
          </small>
          {misfit && (
            <small className="tone" data-tone="warn">
              {misfit}
            </small>
          )}
        </button>,
      )}
      {isFallback && (
        <span className="model-tools">
          {count > 2 && (
            <>
              <IconButton
                icon="arrow-up"
                label="Try earlier"
                small
                disabled={index === 1}
                onClick={() => move(index, index - 1)}
              />
              <IconButton
                icon="arrow-down"
                label="Try later"
                small
                disabled={index === count - 1}
                onClick={() => move(index, index + 1)}
              />
            </>
          )}
          <IconButton
            icon="close"
            label="Remove this fallback"
            small
            onClick={() => remove(index)}
          />
        </span>
      )}
    </>
  );
}

/**
 * The one-line form has no way to reorder. `data-model-card` sits on its Change button, so the
 * focus after a removal lands there.
 */
function CompactEntry(props: EntryProps) {
  const { provider, model, index, connected, misfit, picker, remove } = props;
  const problem = connected ? misfit : `${provider} is not connected`;
  return (
    <>
      <span className="model-line">
        {index > 0 && <span className="label">Backup</span>}
        <span
          className="cut"
          title={connected ? `${connected.providerLabel} · ${connected.modelLabel}` : model}
        >
          {connected?.modelLabel ?? model}
        </span>
        {picker(
          index,
          <Button kind="quiet" small data-model-card>
            Change
          </Button>,
        )}
        {index > 0 && (
          <IconButton icon="close" label="Remove this backup" small onClick={() => remove(index)} />
        )}
      </span>
      {problem && (
        <small className="tone" data-tone="warn">
          {problem}
        </small>
      )}
    </>
  );
}
