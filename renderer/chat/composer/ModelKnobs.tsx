/*
 * Draws the settings that a model offers and tells whether the chosen values differ from the usual
 * ones. A value that is missing from params falls back to usualValue both in the controls and in
 * isAdjusted, so the two agree on what is usual. Selects become sliders and come first; toggles
 * become switches below them.
 */
import type {
  ModelParameter,
  ModelParameterValue,
  ModelParameterValues,
} from '@brenvik/shared-types';
import { Switch } from '../../app/controls/Switch';
import { OptionSlider } from './OptionSlider';

/**
 * A stated default wins, then false for a toggle, then the option marked as default, then the
 * first one. With low, medium (marked) and high, the result is medium; without options it is an
 * empty string.
 */
function usualValue({ kind, defaultValue, options = [] }: ModelParameter): ModelParameterValue {
  if (defaultValue !== undefined) return defaultValue;
  if (kind === 'toggle') return false;
  return (options.find(({ isDefault }) => isDefault) ?? options[0])?.value ?? '';
}

/** The model does not run as it usually does. */
export const isAdjusted = (parameters: readonly ModelParameter[], params: ModelParameterValues) =>
  parameters.some((parameter) => {
    // Compared as strings, so true and "true" count as equal. A value that was never set is not an
    // adjustment.
    const value = params[parameter.key];
    return value !== undefined && String(value) !== String(usualValue(parameter));
  });

interface ModelKnobsProps {
  parameters: readonly ModelParameter[];
  params: ModelParameterValues;
  setParameter: (key: string, value: ModelParameterValue) => void;
}

/** Whether there is anything to set. */
const isKnob = ({ kind, options = [] }: ModelParameter) => kind === 'toggle' || options.length > 1;
export const hasKnobs = (parameters: readonly ModelParameter[]) => parameters.some(isKnob);

export function ModelKnobs({ parameters, params, setParameter }: ModelKnobsProps) {
  // A select with a single option leaves nothing to choose and is not drawn.
  const knobs = parameters.filter(isKnob);
  // With || in place of ??, a toggle that is usually on could not be shown as switched off, since
  // false would fall back to the default.
  const currentValue = (parameter: ModelParameter) =>
    params[parameter.key] ?? usualValue(parameter);
  return (
    <div className="model-knobs">
      <div className="group">Advanced</div>
      {knobs
        .filter(({ kind }) => kind === 'select')
        .map((parameter) => (
          <OptionSlider
            key={parameter.key}
            label={parameter.label}
            description={parameter.description}
            options={parameter.options ?? []}
            value={String(currentValue(parameter))}
            onChange={(value) => setParameter(parameter.key, value)}
          />
        ))}
      {knobs
        .filter(({ kind }) => kind === 'toggle')
        .map((parameter) => (
          <div
            key={parameter.key}
            className="model-toggle"
            title={parameter.description ?? parameter.label}
          >
            <span>{parameter.label}</span>
            <Switch
              label={parameter.label}
              checked={currentValue(parameter) === true}
              onChange={(isOn) => setParameter(parameter.key, isOn)}
            />
          </div>
        ))}
    </div>
  );
}
