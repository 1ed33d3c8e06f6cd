import type { Bridge, ChatStreamEvent, ChatTurnRequest } from '@brenvik/shared-types';
import { localProvider } from '../../packages/host/src/providers/localServers';
import { answerChat } from '../../packages/host/src/test/chatModel.mjs';
import { startScriptedModel } from '../../packages/host/src/test/scriptedModel.mjs';
import { type Home, startApp } from './runningApp';
import { signIn } from './test';

/**
 * Starts a model on this computer and connects it in this state folder. Without a script, it does what a message names:
 * `chatModel.mjs` lists the words.
 */
export async function connectChatAgent(
  stateDir: string,
  script: Parameters<typeof startScriptedModel>[0] = answerChat,
) {
  const model = await startScriptedModel(script);
  const { addServer, disconnect } = localProvider(stateDir);
  // An earlier start had another address.
  await disconnect();
  const connected = await addServer?.(model.url);
  if (!connected?.success) throw new Error(connected?.error);
  return model;
}

export async function hasChatAgent(stateDir: string): Promise<boolean> {
  return (await localProvider(stateDir).models()).some(({ id }) => id === 'loopback');
}

/** Starts the app with a project and an agent that answers, signed in. */
export async function startChatApp(
  home: Home,
  project: string,
  script?: Parameters<typeof startScriptedModel>[0],
) {
  const model = await connectChatAgent(home.env.BRENVIK_STATE_DIR ?? '', script);
  const running = await startApp(home, project);
  const window = await running.window();
  await signIn(window);

  /** One turn, as the chat's page asks for it. Its questions are answered with yes. */
  function chat(text: string, more: Partial<ChatTurnRequest> = {}) {
    const request: ChatTurnRequest = {
      ...{ requestId: crypto.randomUUID(), sessionId: 'chat', cwd: project, projectPath: project },
      ...{ providerId: 'local', modelId: 'loopback', permissionMode: 'ask-before-change' },
      ...{ contextPaths: [], messages: [{ role: 'user', content: text }] },
      ...more,
    };
    return window.app.evaluate(async (asked) => {
      const { providers } = (globalThis as unknown as { platform: Bridge }).platform;
      const events: ChatStreamEvent[] = [];
      const stop = providers.onChatEvent((event) => {
        if (event.requestId !== asked.requestId) return;
        events.push(event);
        if (event.kind === 'permission')
          void providers.answerChatPermission(event.requestId, event.questionId, true);
      });
      const result = await providers.chat(asked);
      stop();
      return { result, events };
    }, request);
  }
  async function quit() {
    await running.quit();
    model.close();
  }
  return { ...window, running, model, chat, quit };
}
