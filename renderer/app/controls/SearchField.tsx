/*
 * A search box whose text the caller holds: typing, Escape and the clear button all report through
 * the one onChange, as a plain string. The icon and the clear button reach the input through one
 * ref, the caller's if there is one.
 */
import { type ComponentProps, type RefObject, useRef } from 'react';
import { Button } from './Button';
import { classes } from './classes';
import { Icon } from './Icon';
import { Keys } from './Keys';

type SearchFieldProps = Omit<ComponentProps<'input'>, 'onChange' | 'value' | 'ref'> & {
  ref?: RefObject<HTMLInputElement | null>;
  label: string;
  value: string;
  onChange: (value: string) => void;
  /** The shortcut that leads here, shown while the field is empty. */
  keys?: string;
};

export function SearchField({
  ref,
  label,
  value,
  onChange,
  keys,
  className,
  ...rest
}: SearchFieldProps) {
  const own = useRef<HTMLInputElement>(null);
  const input = ref ?? own;
  return (
    <div className={classes('search', className)}>
      <Icon name="search" onClick={() => input.current?.focus()} />
      <input
        ref={input}
        type="search"
        aria-label={label}
        spellCheck={false}
        value={value}
        {...rest}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          // The caller's handler runs first, so it can keep Escape for itself with preventDefault,
          // and the text then stays.
          rest.onKeyDown?.(event);
          // The innermost thing first: Escape empties the field before it closes what is around it.
          if (event.key !== 'Escape' || !value || event.defaultPrevented) return;
          // With an empty field the handler has returned above, so a second Escape does reach what
          // is around it.
          event.stopPropagation();
          onChange('');
        }}
      />
      {value ? (
        <Button
          kind="quiet"
          small
          icon="close"
          className="button-icon"
          aria-label="Clear search"
          onClick={() => {
            // The button leaves the page once the value is empty, so the focus moves to the input.
            onChange('');
            input.current?.focus();
          }}
        />
      ) : (
        keys && <Keys>{keys}</Keys>
      )}
    </div>
  );
}
