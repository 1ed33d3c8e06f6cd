/*
 * Picks a connected model, gets access to its provider and asks it once for a text. `write` does
 * this for a named feature by calling `modelFor` and then `writeWith`, while a caller that already
 * has a model goes straight to `writeWith`. Callers pass the answer through `unwrapped` themselves
 * where a fence would disturb.
 */
import type { RequestContext } from '@brenvik/host-core';
import {
  type ConnectedModel,
  type FeatureModel,
  failure,
  IPC,
  type Result,
} from '@brenvik/shared-types';
import { loadSettings } from '@brenvik/state';
import { oneShot, type TextOrder } from '../agents/oneShot';
import type { HostCore } from '../hostCore';
import { providerAccess } from '../providers/providerAccess';
import { featureModel } from '../providers/startAiFeatures';

type Order = Pick<TextOrder, 'instructions' | 'prompt' | 'mostChars' | 'signal' | 'seconds'>;
type Written = Promise<Result<{ readonly text: string }>>;

const NO_MODEL = failure('No model is connected. Connect a provider in the settings.');

/** Lets a model write a text for a feature, such as "commitMessage", or for a chat with its own model. */
export function createTextWriter({ router, stateDir }: Pick<HostCore, 'router' | 'stateDir'>) {
  async function writeWith({ providerId, modelId }: FeatureModel, order: Order): Written {
    const access = await providerAccess(stateDir, providerId, modelId);
    const answer = await oneShot({ providerId, modelId, access, ...order });
    return answer.success ? answer : failure(answer.error);
  }
  async function modelFor(
    context: RequestContext,
    feature: string,
  ): Promise<FeatureModel | undefined> {
    const connected = (await router.invoke(
      context,
      IPC.providers.listConnectedModels,
      [],
    )) as readonly ConnectedModel[];
    const { ai } = loadSettings(stateDir);
    // The feature's own choice comes before the general one, and either counts only while both its
    // provider and its model are in the connected list. A choice that is no longer there is passed
    // over without an error.
    const chosen = [
      featureModel(stateDir, feature),
      ai && { providerId: ai.provider, modelId: ai.model },
    ].find((one) =>
      connected.some(
        ({ providerId, model }) => providerId === one?.providerId && model.id === one.modelId,
      ),
    );
    if (chosen) return chosen;
    // These texts need no thought, and the user waits for them.
    const best = connected.find(({ model }) => model.tier === 'fast') ?? connected[0];
    // With nothing connected this is undefined, which `write` turns into `NO_MODEL`.
    return best && { providerId: best.providerId, modelId: best.model.id };
  }
  return {
    writeWith,
    modelFor,
    async write(context: RequestContext, feature: string, order: Order): Written {
      const model = await modelFor(context, feature);
      return model ? writeWith(model, order) : NO_MODEL;
    },
  };
}
export type TextWriter = ReturnType<typeof createTextWriter>;

/** Models like to wrap what they were asked for. The first line keeps its indentation. */
export function unwrapped(text: string): string {
  // Opens a fence only when the answer begins and ends with one. An empty fence gives an empty
  // string, which `??` keeps, so "nothing stays" remains a real answer.
  const fenced = /^```[^\n]*\n([\s\S]*?)\n?```$/.exec(text.trim())?.[1];
  return fenced ?? text.replace(/^(?:[ \t]*\r?\n)+/, '').trimEnd();
}
