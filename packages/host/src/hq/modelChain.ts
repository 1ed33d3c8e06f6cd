import type {
  AgentModelRef,
  AgentRequirements,
  ConnectedModel,
  HqCompany,
  StaffAgent,
} from '@brenvik/shared-types';
import type { AgentTask } from './askAgent';

interface ChainFacts extends Pick<AgentTask, 'isSmall'> {
  readonly agent: StaffAgent;
  readonly pool: HqCompany['pool'];
  readonly connected: readonly ConnectedModel[];
  /** The model that did the work which is looked at here. */
  readonly authorModel?: AgentModelRef;
}

export const isSameModel = (a: AgentModelRef, b: AgentModelRef) =>
  a.provider === b.provider && a.model === b.model;
const refOf = ({ providerId, model }: ConnectedModel): AgentModelRef => ({
  provider: providerId,
  model: model.id,
});

function fits(
  { tools, write, bash, mcp = [], minContext = 0 }: AgentRequirements,
  { model }: ConnectedModel,
): boolean {
  const needsTools = tools || write || bash || mcp.length > 0;
  if (needsTools && model.capabilities?.tools === false) return false;
  return (model.contextWindow ?? minContext) >= minContext;
}

/** The models that can do a task, the best one first. Those that are not connected are left out. */
export function chainFor({
  agent,
  pool = {},
  connected,
  isSmall,
  authorModel,
}: ChainFacts): readonly AgentModelRef[] {
  const fitting = connected.filter((model) => fits(agent.requires, model));
  const tierOf = (ref: AgentModelRef) =>
    connected.find((one) => isSameModel(refOf(one), ref))?.model.tier;
  const isThere = (ref: AgentModelRef) => fitting.some((model) => isSameModel(refOf(model), ref));
  const chosen = pool.failover === false ? [] : (agent.fallbacks ?? []);
  const own = [agent.model, ...chosen].filter(isThere);
  const wished = [...own];

  if (isSmall && pool.routing !== false) {
    const fast = fitting.filter(({ model }) => model.tier === 'fast').map(refOf);
    const near = fast.find(({ provider }) => provider === agent.model.provider);
    wished.unshift(...[pool.quickModel ?? near ?? fast[0]].filter((ref) => ref !== undefined));
  } else if (authorModel && pool.crossReview !== false) {
    const others = [...own, ...fitting.map(refOf)].filter(
      ({ provider }) => provider !== authorModel.provider,
    );
    const tier = tierOf(agent.model);
    // A model of the person's own chain was chosen by the user, so it comes before any other.
    const other =
      others.find((ref) => own.includes(ref)) ?? others.find((ref) => tierOf(ref) === tier);
    if (other) wished.unshift(other);
  }
  return wished.filter(
    (ref, index) => isThere(ref) && wished.findIndex((other) => isSameModel(other, ref)) === index,
  );
}
