/*
 * Shows the address of the page and lets the user replace it. `typed` is undefined except during
 * editing, when it hides changes of `url`; focus fills it, blur empties it, and Enter hands it to
 * `onOpen`.
 */
import { type KeyboardEvent, type Ref, useState } from 'react';
import { TextField } from '../app/controls/TextField';

interface AddressFieldProps {
  ref: Ref<HTMLInputElement>;
  url: string;
  onOpen: (text: string) => void;
}

/** Shows where the page is, until the user types something else. */
export function AddressField({ ref, url, onOpen }: AddressFieldProps) {
  const [typed, setTyped] = useState<string>();

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    // The blur drops the typed text from the state, but `typed` in this closure still holds the
    // value of the last render, so Enter can pass it on below.
    event.currentTarget.blur();
    if (event.key === 'Enter') onOpen(typed ?? url);
  }

  return (
    <TextField
      ref={ref}
      label="Address"
      labelHidden
      className="browser-address"
      placeholder="Search or enter address"
      spellCheck={false}
      autoComplete="off"
      value={typed ?? url}
      onChange={setTyped}
      onFocus={({ currentTarget }) => {
        setTyped(url);
        // The press that brought the focus would put the caret somewhere.
        setTimeout(() => currentTarget.select());
      }}
      onBlur={() => setTyped(undefined)}
      onKeyDown={onKeyDown}
    />
  );
}
