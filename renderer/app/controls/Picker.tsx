import { Combobox } from '@base-ui/react/combobox';
import { type ReactElement, type ReactNode, useMemo } from 'react';
import { Dot } from './Dot';
import { Icon, type IconKind } from './Icon';
import type { FinalFocus } from './Menu';

export interface PickerOption {
  value: string;
  label: string;
  note?: string;
  icon?: IconKind;
  /** A dot in the colour of the data, in place of an icon. */
  color?: string;
  group?: string;
  disabled?: boolean;
}

interface PickerProps {
  label: string;
  options: readonly PickerOption[];
  value: string | undefined;
  onChange: (value: string) => void;
  /** A button of one's own in place of the field, such as `<Button small icon="branch">main</Button>`. */
  trigger?: ReactElement;
  /** What stands below the list, such as a button that makes a new one. */
  footer?: ReactNode;
  /** More options are on their way. */
  busy?: boolean;
  /** To read the options anew. */
  onOpen?: () => void;
  /** Where the focus goes afterwards, if not back to the button. */
  finalFocus?: FinalFocus;
}

const isSame = (one: PickerOption, other: PickerOption) => one.value === other.value;

/** A word of the heading finds all that stand below it. */
function matches({ label, group = '' }: PickerOption, query: string): boolean {
  const wanted = query.trim().toLowerCase();
  return label.toLowerCase().includes(wanted) || group.toLowerCase().includes(wanted);
}
/** A shorter list is read at a glance. */
const FEWEST_WITH_SEARCH = 6;

/** The page stays quick with thousands of branches: nobody reads further, they type. */
const MOST_SHOWN = 200;

export function Picker({
  label,
  options,
  value,
  onChange,
  trigger,
  footer,
  busy,
  onOpen,
  finalFocus,
}: PickerProps) {
  const groups = useMemo(() => {
    const byName = new Map<string, PickerOption[]>();
    for (const option of options) {
      const name = option.group ?? '';
      const group = byName.get(name);
      if (group) group.push(option);
      else byName.set(name, [option]);
    }
    return [...byName].map(([name, items]) => ({ value: name, items }));
  }, [options]);
  const hasSearch = options.length >= FEWEST_WITH_SEARCH;
  const chosen = options.find((option) => option.value === value);

  return (
    <Combobox.Root
      items={groups}
      value={chosen ?? null}
      onValueChange={(option) => option && onChange(option.value)}
      onOpenChange={(isOpen) => isOpen && onOpen?.()}
      isItemEqualToValue={isSame}
      filter={matches}
      limit={MOST_SHOWN}
      autoHighlight
    >
      <Combobox.Trigger
        aria-label={chosen ? `${label}: ${chosen.label}` : label}
        className={trigger ? undefined : 'input picker cut'}
        render={trigger}
        // By itself, a closed picker would choose what begins with the letter.
        onKeyDown={(event) => /^\S$/u.test(event.key) && event.preventBaseUIHandler()}
      >
        {trigger ? undefined : (
          <span className={chosen ? undefined : 'faint'}>{chosen?.label ?? 'Choose…'}</span>
        )}
      </Combobox.Trigger>
      <Combobox.Portal>
        <Combobox.Positioner className="layer-menu" align="start" sideOffset={4}>
          <Combobox.Popup
            className="float menu picker-list"
            aria-label={label}
            finalFocus={finalFocus}
          >
            <div className={hasSearch ? 'picker-search' : 'spoken'}>
              <Icon name="search" />
              <Combobox.Input
                placeholder="Search"
                aria-label={`Search: ${label}`}
                readOnly={!hasSearch}
              />
            </div>
            <Combobox.Empty className="picker-empty">
              {busy ? 'Loading…' : 'Nothing matches'}
            </Combobox.Empty>
            <Combobox.List className="picker-rows">
              {(group: { value: string; items: PickerOption[] }) => (
                <Combobox.Group key={group.value} items={group.items}>
                  {group.value && (
                    <Combobox.GroupLabel className="group">{group.value}</Combobox.GroupLabel>
                  )}
                  <Combobox.Collection>
                    {(option: PickerOption) => (
                      <Combobox.Item
                        key={option.value}
                        value={option}
                        className="row"
                        disabled={option.disabled}
                      >
                        {option.icon && <Icon name={option.icon} />}
                        {option.color && <Dot color={option.color} />}
                        <span className="row-title">{option.label}</span>
                        {option.note && <span className="row-note">{option.note}</span>}
                        <Combobox.ItemIndicator className="row-end">
                          <Icon name="check" />
                        </Combobox.ItemIndicator>
                      </Combobox.Item>
                    )}
                  </Combobox.Collection>
                </Combobox.Group>
              )}
            </Combobox.List>
            {footer && <div className="picker-footer">{footer}</div>}
          </Combobox.Popup>
        </Combobox.Positioner>
      </Combobox.Portal>
    </Combobox.Root>
  );
}
