/*
 * Picks the model that answers for the assistant and decides whether it may be given tools. A
 * refusal reported through hasNoTools is kept in memory, so the next choose returns that model
 * with hasTools false. Both record how the latest question is answered, which latest reads.
 */
import { failure } from '@brenvik/shared-types';
import type { AgentOrder } from '../agents/agentOrder';
import type { HostCore } from '../hostCore';
import { OWN_REQUEST } from '../ownRequest';
import { modelParameters } from '../providers/modelParameters';
import { providerAccess } from '../providers/providerAccess';
import { createTextWriter } from '../texts/createTextWriter';

type ModelOrder = Pick<AgentOrder, 'providerId' | 'modelId' | 'parameters' | 'access'>;
type Named = Pick<AgentOrder, 'providerId' | 'modelId'>;

const NO_MODEL = failure(
  'No model is connected. Connect a provider in Settings › Providers, and ask again.',
);
const keyOf = ({ providerId, modelId }: Named) => `${providerId}:${modelId}`;

/** The model that answers: the user's choice for the assistant, or what is connected. */
export function createAssistantModel(core: HostCore) {
  const writer = createTextWriter(core);
  /** Some servers only say when they are asked that their model has no tools. */
  const withoutTools = new Set<string>();
  let latest: { readonly tools: boolean; readonly model: string } | undefined;

  return {
    async choose(): Promise<
      typeof NO_MODEL | ({ readonly success: true; readonly hasTools: boolean } & ModelOrder)
    > {
      const model = await writer.modelFor(OWN_REQUEST, 'assistant');
      // This leaves latest as it was, so it still tells of the last model that was found.
      if (!model) return NO_MODEL;
      const { providerId, modelId } = model;
      const access = await providerAccess(core.stateDir, providerId, modelId);
      // Either source is enough to withhold tools: the access, or an earlier refusal. Without an
      // access, only refusals count.
      const hasTools = !access?.isTextOnly && !withoutTools.has(keyOf(model));
      latest = { tools: hasTools, model: modelId };
      const parameters = modelParameters(core.stateDir, providerId, modelId);
      return { success: true, ...{ providerId, modelId, access, parameters, hasTools } };
    },
    // The written conversation calls this when a run reports the refusal, then chooses again. The
    // key is found by then, so the second run gets no tools and cannot loop here.
    hasNoTools(model: Named): void {
      withoutTools.add(keyOf(model));
      latest = { tools: false, model: model.modelId };
    },
    /** How the last question was answered. */
    latest: () => latest,
  };
}
export type AssistantModel = ReturnType<typeof createAssistantModel>;
