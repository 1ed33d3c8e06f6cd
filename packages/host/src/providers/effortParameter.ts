/*
 * Turns the effort levels that a program reports into a single select parameter, or into none if
 * no level is usable.
 */
import type { ModelParameter } from '@brenvik/shared-types';

const LABELS: Readonly<Record<string, string>> = { xhigh: 'Extra high' };

/** How long the model thinks. The empty value leaves that to the provider. */
export function effortParameter(levels: unknown, usual?: unknown): readonly ModelParameter[] {
  // Anything but plain lowercase words is dropped, which also keeps the empty value free for
  // "Default".
  const known = (Array.isArray(levels) ? levels : []).filter(
    (level): level is string => typeof level === 'string' && /^[a-z]+$/.test(level),
  );
  if (known.length === 0) return [];
  const options = known.map((value) => ({
    value,
    label: LABELS[value] ?? value[0]?.toUpperCase() + value.slice(1),
    ...(value === usual && { isDefault: true }),
  }));
  // "Default" is added only when `usual` is not among the levels, so exactly one choice is
  // preselected.
  const hasDefault = options.some(({ isDefault }) => isDefault);
  return [
    {
      key: 'effort',
      kind: 'select',
      label: 'Effort',
      description: 'How long the model thinks before it answers.',
      defaultValue: hasDefault ? String(usual) : '',
      options: hasDefault
        ? options
        : [{ value: '', label: 'Default', isDefault: true }, ...options],
    },
  ];
}
