/*
 * Drives the chain editor in a real browser, mostly by keys, against a fake bridge with four
 * models of one provider. `Editor` holds the chain as a parent would and copies each rendered
 * value into `chain`, which the tests compare with what they expect.
 */
import { useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { invalidateModelCache } from '../../app/connectedModels';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { ModelChainEditor } from './ModelChainEditor';
import type { ModelChain } from './modelChain';

const connected = (id: string, tools = true) => ({
  providerId: 'north',
  providerLabel: 'North',
  model: { id, label: id, tier: 'fast', capabilities: { tools } },
});
const chainOf = (...models: string[]) => models.map((model) => ({ provider: 'north', model }));

beforeEach(() => {
  const models = [
    connected('bay'),
    connected('cove'),
    connected('words', false),
    connected('dune'),
  ];
  installFakeBridge({ 'providers.listConnectedModels': models });
  // A model list cached before this point must not outlive the new bridge answers.
  invalidateModelCache();
});

let chain: ModelChain = [];
function Editor({ start }: { start: ModelChain }) {
  const [value, setValue] = useState(start);
  chain = value;
  return <ModelChainEditor value={value} onChange={setValue} requires={{ tools: true }} />;
}

test('a model is searched and taken by keys, and those that cannot serve say why', async () => {
  const page = await render(<Editor start={chainOf('bay', 'cove')} />);
  await page.getByRole('button', { name: /^cove Fallback 1/ }).click();
  const field = page.getByRole('combobox');
  await expect.element(field).toHaveFocus();
  await expect
    .element(page.getByRole('option', { name: /^bay/ }))
    .toHaveTextContent('Already in the list');
  // The model that is being replaced can be chosen again.
  await expect.element(page.getByRole('option', { name: /^cove/ })).toBeEnabled();
  await userEvent.fill(field, 'words');
  await expect.element(page.getByRole('option')).toHaveTextContent('No tool calls');
  // Only a misfit is listed, so there is no active row and Enter picks nothing.
  await userEvent.keyboard('{Enter}');
  expect(chain).toEqual(chainOf('bay', 'cove'));

  await userEvent.fill(field, '');
  // `words` and the taken `bay` are skipped, so the keys run over `cove`, `dune`: the first press
  // reaches `dune` and the second finds no further row and stays.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await expect.element(page.getByRole('button', { name: /^dune Fallback 1/ })).toHaveFocus();
  expect(chain).toEqual(chainOf('bay', 'dune'));
});

test('fallbacks change places and go by keys, and the main model stays', async () => {
  const page = await render(<Editor start={chainOf('bay', 'cove', 'lost')} />);
  const lost = page.getByRole('button', { name: /^lost Fallback 2.*North|^lost Fallback 2/ });
  await expect.element(lost).toHaveTextContent('north — not connected');
  (lost.element() as HTMLElement).focus();
  // The first press moves `lost` from 2 to 1; the second asks for place 0, which belongs to the
  // main model, and is refused.
  await userEvent.keyboard('{Alt>}{ArrowUp}{ArrowUp}{/Alt}');
  expect(chain).toEqual(chainOf('bay', 'lost', 'cove'));
  await expect.element(page.getByRole('button', { name: /^lost Fallback 1/ })).toHaveFocus();
  // Removes `lost`, then `cove`, which took the focus at place 1, then does nothing on `bay`.
  await userEvent.keyboard('{Delete}{Delete}{Delete}');
  expect(chain).toEqual(chainOf('bay'));
  await expect.element(page.getByRole('button', { name: /^bay Main/ })).toHaveFocus();
});
