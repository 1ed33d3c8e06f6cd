/*
 * Picks, searches and describes the connected models from which an agent's chain is built. A
 * ChatModel carries all the facts used for fitting, sorting and labels; modelRef cuts it down to
 * the provider and model ids that an agent stores, and isSameModel compares such a reference with
 * a connected model.
 */
import type { AgentModelRef, AgentRequirements } from '@brenvik/shared-types';
import type { ChatModel } from '../../app/connectedModels';
import { modelFitsAgent } from '../status/agentStatus';

/** The models of an agent: the main one, then those that take over when the ones before cannot work. */
export type ModelChain = readonly AgentModelRef[];
type Tier = NonNullable<ChatModel['tier']>;

const TIER_LABELS: Readonly<Record<Tier, string>> = {
  fast: 'Fast',
  balanced: 'Balanced',
  max: 'Most capable',
};

export const modelRef = ({ providerId, modelId }: ChatModel): AgentModelRef => ({
  provider: providerId,
  model: modelId,
});

export const isSameModel = ({ provider, model }: AgentModelRef, connected: ChatModel) =>
  provider === connected.providerId && model === connected.modelId;

export function contextLabel(tokens: number | undefined): string | undefined {
  if (!tokens) return undefined;
  if (tokens < 1_000_000) return `${Math.round(tokens / 1000)}k context`;
  // Rounds to tenths of a million: 1,048,576 gives 10, so "1M", and 1,500,000 gives 15, so "1.5M".
  return `${Math.round(tokens / 100_000) / 10}M context`;
}

/** "Balanced · 200k context" */
export const modelFacts = ({ tier, contextWindow }: ChatModel) =>
  [tier && TIER_LABELS[tier], contextLabel(contextWindow)].filter(Boolean).join(' · ');

/** The model that a new agent starts with. */
export function pickDefaultModel(
  models: readonly ChatModel[],
  requires: AgentRequirements,
  tier?: Tier,
): AgentModelRef | undefined {
  const fitting = models.filter((model) => modelFitsAgent(requires, model).ok);
  // The tier is a wish, while the requirements are a must: if no fitting model has the tier, a
  // sonnet is taken, then the first in the list.
  const found =
    (tier && fitting.find((model) => model.tier === tier)) ??
    fitting.find(({ modelId }) => modelId.includes('sonnet')) ??
    fitting[0];
  return found && modelRef(found);
}

/** The models that a search finds, by provider. The best match comes first. */
export function findModels(models: readonly ChatModel[], search: string) {
  const query = search.trim().toLowerCase();
  function scoreOf({ modelId, modelLabel }: ChatModel): number {
    const names = [modelId.toLowerCase(), modelLabel.toLowerCase()];
    if (!query || names.includes(query)) return 0;
    // A 2 also covers models found only by their provider's label.
    return names.some((name) => name.startsWith(query)) ? 1 : 2;
  }
  // An empty query is part of every text and scores 0 throughout. The sort is stable, so equal
  // scores keep the given order.
  const found = models
    .filter(({ providerLabel, modelLabel, modelId }) =>
      `${providerLabel} ${modelLabel} ${modelId}`.toLowerCase().includes(query),
    )
    .toSorted((one, other) => scoreOf(one) - scoreOf(other));
  // A Set keeps the order of insertion, so the provider with the best match leads.
  const providers = [...new Set(found.map(({ providerId }) => providerId))];
  return providers.map((provider) => found.filter(({ providerId }) => providerId === provider));
}
