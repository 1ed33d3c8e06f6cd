/*
 * Offers the connected models in a searchable list, grouped by provider, and hands the chosen one
 * to `onPick` as a plain reference. Each render filters the groups by `query`, attaches to a row
 * the reason it cannot be chosen, if there is one, and derives the active row from `marked`. The
 * search field keeps the focus, so the keys are handled there and the active row is only announced
 * and highlighted.
 */
import type { AgentModelRef, AgentRequirements } from '@brenvik/shared-types';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { type ChatModel, modelKey } from '../../app/connectedModels';
import { Icon } from '../../app/controls/Icon';
import { modelFitsAgent } from '../status/agentStatus';
import { findModels, isSameModel, type ModelChain, modelFacts, modelRef } from './modelChain';

interface ModelPickerProps {
  models: readonly ChatModel[];
  requires: AgentRequirements;
  /** The whole chain. Each model can be in it once. */
  taken: ModelChain;
  /** The entry that the choice replaces. */
  current?: AgentModelRef;
  onPick: (model: AgentModelRef) => void;
  onClose: () => void;
}

/** Models that cannot be chosen are shown with the reason. */
export function ModelPicker(props: ModelPickerProps) {
  const { models, requires, taken, current, onPick, onClose } = props;
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  const [query, setQuery] = useState('');
  // Compared with the `modelKey` of each row, so both must be spelled alike. It is only a wish:
  // without a match the first selectable row is active.
  const [marked, setMarked] = useState(current && `${current.provider}:${current.model}`);

  function problemOf(model: ChatModel): string | undefined {
    const fit = modelFitsAgent(requires, model);
    if (!fit.ok) return fit.reason;
    const other = taken.find((entry) => isSameModel(entry, model));
    // With bay and cove in the chain and cove being replaced, bay gets this reason while cove
    // stays free to be picked again.
    return other && !(current && isSameModel(current, model)) ? 'Already in the list' : undefined;
  }
  const groups = findModels(models, query).map((group) =>
    group.map((model) => ({ model, key: modelKey(model), problem: problemOf(model) })),
  );
  // The arrow keys walk this flat list, so they cross from group to group and pass over rows with
  // a problem.
  const selectable = groups.flat().filter(({ problem }) => !problem);
  // No match gives -1, raised to 0. With nothing selectable, `active` is undefined and Enter picks
  // nothing.
  const activeIndex = Math.max(
    selectable.findIndex(({ key }) => key === marked),
    0,
  );
  const active = selectable[activeIndex];

  // biome-ignore lint/correctness/useExhaustiveDependencies: another search moves the rows
  useEffect(() => {
    // Runs after drawing, when the attribute is on the new row.
    list.current?.querySelector('[data-highlighted]')?.scrollIntoView({ block: 'nearest' });
  }, [active?.key, query]);

  function onKeyDown(event: KeyboardEvent) {
    // While a word is being composed, these keys belong to the input method.
    if (event.nativeEvent.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Past either end there is no entry, so the mark stays: from index 2 of three, 3 is undefined
    // and the current row is kept.
    if (step) setMarked((selectable[activeIndex + step] ?? active)?.key);
    else if (event.key === 'Enter') active && onPick(modelRef(active.model));
    else if (event.key === 'Escape') onClose();
    else return;
    // Keeps the caret from moving with the arrows.
    event.preventDefault();
    // Keeps React handlers further up, such as a step form's Enter, from acting on a key used
    // here.
    event.stopPropagation();
  }

  return (
    <div className="model-picker">
      <div className="picker-search">
        <Icon name="search" />
        <input
          role="combobox"
          aria-label="Search models and providers"
          aria-expanded
          aria-controls={`${id}-list`}
          aria-activedescendant={active && `${id}-${active.key}`}
          placeholder="Search models and providers — ↑↓ to move, ↵ to pick"
          spellCheck={false}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value);
            // A new search starts at its first selectable match rather than at the old mark.
            setMarked(undefined);
          }}
          onKeyDown={onKeyDown}
        />
      </div>
      <div ref={list} id={`${id}-list`} role="listbox" aria-label="Models" className="picker-rows">
        {groups.map((group) => (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset does not belong into a list
          <div
            key={group[0]?.model.providerId}
            role="group"
            aria-label={group[0]?.model.providerLabel}
          >
            <div className="group" aria-hidden="true">
              {group[0]?.model.providerLabel}
            </div>
            {group.map(({ model, key, problem }) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the field keeps the focus and hears the keys
              <div
                key={key}
                id={`${id}-${key}`}
                role="option"
                tabIndex={-1}
                className="row row-two"
                aria-selected={Boolean(current && isSameModel(current, model))}
                aria-disabled={problem ? true : undefined}
                data-highlighted={key === active?.key || undefined}
                // The field keeps the focus.
                onMouseDown={(event) => event.preventDefault()}
                onPointerMove={() => !problem && setMarked(key)}
                onClick={() => !problem && onPick(modelRef(model))}
              >
                <span className="row-title">
                  {model.modelLabel}
                  <small>{problem ?? modelFacts(model)}</small>
                </span>
                {current && isSameModel(current, model) && <Icon name="check" />}
              </div>
            ))}
          </div>
        ))}
        {groups.length === 0 && <p className="picker-empty">No model matches.</p>}
      </div>
    </div>
  );
}
