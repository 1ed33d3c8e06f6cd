/*
 * Checks the labels of context windows, the choice of a first model and the search, the last two
 * on one small shared list.
 */
import { expect, test } from 'vitest';
import type { ChatModel } from '../../app/connectedModels';
import { contextLabel, findModels, pickDefaultModel } from './modelChain';

const model = (providerId: string, modelId: string, facts: Partial<ChatModel> = {}): ChatModel => ({
  providerId,
  providerLabel: providerId.toUpperCase(),
  modelId,
  modelLabel: modelId,
  parameters: [],
  ...facts,
});
/**
 * Only 'words' says that it has no tools, and only 'mini' states a context window. The order
 * matters, as it decides between equal matches.
 */
const MODELS = [
  model('chat', 'words', { tier: 'balanced', tools: false }),
  model('north', 'fjord-mini', { tier: 'fast' }),
  model('north', 'sonnet-9', { tier: 'max' }),
  model('south', 'mini', { tier: 'fast', contextWindow: 8000 }),
];

test.each([
  [undefined, undefined],
  [8192, '8k context'],
  [128_000, '128k context'],
  [1_000_000, '1M context'],
  [1_048_576, '1M context'],
  [1_500_000, '1.5M context'],
])('a window of %s tokens reads "%s"', (tokens, label) => expect(contextLabel(tokens)).toBe(label));

// In the second row 'words' is the only balanced model but lacks tools, so the choice falls to the
// sonnet. The last row shows that a model with no stated window passes even a minimum of 9,000,000
// tokens.
test.each([
  ['fast', {}, 'fjord-mini'],
  ['balanced', { tools: true }, 'sonnet-9'],
  [undefined, { tools: true }, 'sonnet-9'],
  ['fast', { tools: true, mcp: ['x'], minContext: 9_000_000 }, 'fjord-mini'],
] as const)('a new agent of tier %s that needs %j starts with %s', (tier, requires, id) =>
  expect(pickDefaultModel(MODELS, requires, tier)?.model).toBe(id),
);

test('an agent whose needs no model meets starts with none', () =>
  expect(pickDefaultModel(MODELS.slice(0, 1), { tools: true }, 'fast')).toBeUndefined());

// For ' MINI ' the exact name beats 'fjord-mini', which also puts its provider first.
test.each([
  ['', [['words'], ['fjord-mini', 'sonnet-9'], ['mini']]],
  [' MINI ', [['mini'], ['fjord-mini']]],
  ['north', [['fjord-mini', 'sonnet-9']]],
  ['tide', []],
])('the search for "%s" finds %j', (search, found) =>
  expect(findModels(MODELS, search).map((group) => group.map(({ modelId }) => modelId))).toEqual(
    found,
  ),
);
