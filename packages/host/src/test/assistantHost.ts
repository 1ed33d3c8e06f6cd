/*
 * Sets up a test host in which a question to the assistant travels through the real services to a
 * scripted model and back as chat events. The model starts first, because its address is what the
 * provider "local" is then connected to. The returned helpers read two shared records: the events
 * that the host has heard and the requests that the model has received. Both grow during a test,
 * so the helpers look at them anew on each call.
 */
import { type AssistantChatEvent, IPC } from '@brenvik/shared-types';
import { expect, onTestFinished } from 'vitest';
import { startAssistant } from '../assistant/startAssistant';
import type { DesktopServices } from '../desktopServices';
import type { StartService } from '../hostCore';
import { startAiFeatures } from '../providers/startAiFeatures';
import { startProviders } from '../providers/startProviders';
import { startSettings } from '../state/startSettings';
import { startState } from '../state/startState';
import { startScriptedModel } from './scriptedModel.mjs';
import { startTestHost } from './testHost';

type Script = Parameters<typeof startScriptedModel>[0];
interface Options {
  readonly stateDir?: string;
  readonly desktop?: Partial<DesktopServices>;
  readonly services?: readonly StartService[];
}

/** A host whose assistant speaks with a scripted model on this computer. */
export async function startAssistantHost(script: Script, { services = [], ...rest }: Options = {}) {
  const model = await startScriptedModel(script);
  // Closing is tied to the current test, so this has to be called while a test runs.
  onTestFinished(model.close);
  const host = startTestHost({
    ...rest,
    services: [
      ...[startState, startSettings, startProviders, startAiFeatures, ...services],
      (core) => startAssistant(core),
    ],
  });
  const connect = () => host.invoke('providers:connect', 'local', { url: model.url });
  await expect.poll(connect).toEqual({ success: true });

  const chatEvents = () =>
    host.heard.flatMap(({ channel, args: [event] }) =>
      channel === IPC.assistant.chatEvent ? [event as AssistantChatEvent] : [],
    );
  const ends = () => chatEvents().filter(({ kind }) => kind === 'done' || kind === 'error');
  /** What the model was sent last. */
  const asked = () => JSON.stringify(model.requests.at(-1)?.body ?? {});
  /** Asks, and waits for the end of the answer. */
  async function ask(question: string, projectPath?: string) {
    // Counted before asking, so earlier answers do not end the wait: after two ended answers, it
    // waits for the third. An error counts as an end too.
    const before = ends().length;
    expect(await host.invoke('assistant:ask', question, projectPath)).toEqual({ success: true });
    await expect.poll(() => ends().length, { timeout: 20_000 }).toBe(before + 1);
    return host.invoke('assistant:chatState');
  }
  return { ...host, model, asked, ask, chatEvents, ends };
}
