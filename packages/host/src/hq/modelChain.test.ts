/*
 * Checks which models are tried for a task, and in what order. Each row lays a few facts over one
 * shared agent and one set of connected models. The chain that comes out is written as a single
 * line of names, so a wrong order, a gap and a repeat all show.
 */
import { type AgentModelRef, type ConnectedModel, STARTER_TEAM } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { chainFor } from './modelChain';

const ref = (name: string): AgentModelRef => {
  const [provider = '', model = ''] = name.split('/');
  return { provider, model };
};
const connect = (name: string, model: Partial<ConnectedModel['model']> = {}): ConnectedModel => ({
  ...{ providerId: ref(name).provider, providerLabel: '' },
  model: { id: ref(name).model, label: '', ...model },
});
/**
 * Opus and gpt share a tier across two providers, and each of the two has a fast model. The last
 * one has no tools, so `fits` drops it for an agent that needs them.
 */
const CONNECTED = [
  connect('claude/opus', { tier: 'max' }),
  connect('claude/haiku', { tier: 'fast' }),
  connect('codex/mini', { tier: 'fast' }),
  connect('codex/gpt', { tier: 'max' }),
  connect('local/chat', { capabilities: { tools: false } }),
];
const [maya] = STARTER_TEAM;

test.each<[string, Partial<Parameters<typeof chainFor>[0]>, string]>([
  ['the own model comes first, then the backups', {}, 'claude/opus codex/gpt'],
  ['without failover, there are no backups', { pool: { failover: false } }, 'claude/opus'],
  [
    'short work goes to a fast model nearby',
    { isSmall: true },
    'claude/haiku claude/opus codex/gpt',
  ],
  [
    'or to the one that the user has chosen for it',
    { isSmall: true, pool: { quickModel: ref('codex/mini') } },
    'codex/mini claude/opus codex/gpt',
  ],
  ['unless routing is off', { isSmall: true, pool: { routing: false } }, 'claude/opus codex/gpt'],
  [
    'a model of another provider looks at the work of the own one',
    { authorModel: ref('claude/opus') },
    'codex/gpt claude/opus',
  ],
  [
    'unless that is off',
    { authorModel: ref('claude/opus'), pool: { crossReview: false } },
    'claude/opus codex/gpt',
  ],
])('%s', (_, facts, chain) => {
  if (!maya) throw new Error('The starter team is empty.');
  // Only codex/gpt can survive as a backup: the first is not connected, the second has no tools,
  // and the last repeats the agent's own model.
  const fallbacks = ['gone/model', 'local/chat', 'codex/gpt', 'claude/opus'].map(ref);
  const agent = { ...maya, model: ref('claude/opus'), fallbacks };
  const found = chainFor({ agent, pool: {}, connected: CONNECTED, ...facts });
  expect(found.map(({ provider, model }) => `${provider}/${model}`).join(' ')).toBe(chain);
});
