/*
 * Types into a TextField whose error appears and disappears on the way, with the text held in
 * Address.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TextField } from './TextField';

function Address() {
  const [text, setText] = useState('');
  // The error is there for exactly one character: it comes with "t" and goes with "ti".
  const isWrong = text.length === 1;
  return (
    <TextField
      label="Address"
      labelHidden
      value={text}
      onChange={setText}
      error={isWrong && 'Too short.'}
    />
  );
}

test('a field is typed into while its fault comes and goes', async () => {
  await render(<Address />);
  await userEvent.click(page.getByRole('textbox'));
  await userEvent.keyboard('t');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Too short.');
  // There is no second click: these keys arrive only if the input kept its focus while the error
  // appeared.
  await userEvent.keyboard('ide');
  await expect.element(page.getByRole('textbox', { name: 'Address' })).toHaveValue('tide');
});
