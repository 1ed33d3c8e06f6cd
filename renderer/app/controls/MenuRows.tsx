import { Menu as Base } from '@base-ui/react/menu';
import { useState } from 'react';
import { keysHere } from '../shortcuts';
import { Icon, type IconKind } from './Icon';

interface MenuAction {
  label: string;
  icon?: IconKind;
  /** The shortcut, in the signs of macOS or as it is shown. */
  keys?: string;
  note?: string;
  danger?: boolean;
  /** The first choice only asks this, and the menu stays open; the second acts. */
  question?: string | false;
  /** Worth a look: there is news. */
  accent?: boolean;
  /** `true`, or the reason why it cannot be chosen now. */
  disabled?: boolean | string;
  /** For a choice that is on or off. */
  checked?: boolean;
  onSelect?: () => void;
  /** A menu of its own to the right. */
  items?: MenuEntries;
}

/** What is not set is left out, so that a condition can stand inside the list. */
export type MenuEntries = readonly (
  | MenuAction
  | { heading: string }
  | 'line'
  | false
  | undefined
)[];

export function MenuRows({ items }: { items: MenuEntries }) {
  return items.map((entry, place) => {
    if (!entry) return null;
    // biome-ignore lint/suspicious/noArrayIndexKey: lines and headings have no identity but their place
    if (entry === 'line') return <Base.Separator key={place} className="rule" />;
    if ('heading' in entry)
      return (
        <div key={`heading ${entry.heading}`} className="group" role="presentation">
          {entry.heading}
        </div>
      );
    // Two folders may have the same name.
    return <MenuRow key={`${entry.label} ${entry.note}`} {...entry} />;
  });
}

function MenuRow({
  label,
  icon,
  keys,
  note,
  danger,
  question,
  accent,
  disabled,
  checked,
  onSelect,
  items,
}: MenuAction) {
  const [isArmed, setArmed] = useState(false);
  const row = {
    className: 'row',
    label,
    disabled: Boolean(disabled),
    title: typeof disabled === 'string' ? disabled : undefined,
    'data-tone': danger ? 'danger' : accent ? 'accent' : undefined,
  };
  const content = (
    <>
      {icon && <Icon name={icon} />}
      <span className="row-title">{isArmed ? question : label}</span>
      {note && <span className="row-note">{note}</span>}
      {(keys || checked || items) && (
        <span className="row-end">
          {keys && keysHere(keys)}
          {checked && <Icon name="check" />}
          {items && <Icon name="right" />}
        </span>
      )}
    </>
  );
  if (items)
    return (
      <Base.SubmenuRoot>
        <Base.SubmenuTrigger {...row}>{content}</Base.SubmenuTrigger>
        <Base.Portal>
          <Base.Positioner className="layer-menu" alignOffset={-4}>
            <Base.Popup className="float menu">
              <MenuRows items={items} />
            </Base.Popup>
          </Base.Positioner>
        </Base.Portal>
      </Base.SubmenuRoot>
    );
  if (checked !== undefined)
    return (
      <Base.CheckboxItem {...row} closeOnClick checked={checked} onClick={onSelect}>
        {content}
      </Base.CheckboxItem>
    );
  const isAsking = Boolean(question) && !isArmed;
  return (
    <Base.Item
      {...row}
      closeOnClick={!isAsking}
      onClick={(event) => {
        if (isAsking) setArmed(true);
        // The second half of a double click is no answer: nobody has read the question yet.
        else if (question && event.detail > 1) event.preventBaseUIHandler();
        else onSelect?.();
      }}
    >
      {content}
    </Base.Item>
  );
}
