import { IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { AgentAdapter } from '../agents/agentOrder';
import { runAgent } from '../agents/runAgent';
import type { HostCore } from '../hostCore';
import { createAssistantModel } from './assistantModel';
import type { AssistantTool } from './assistantTool';
import type { Conversation, WorkFollower } from './conversation';
import { createWrittenConversation } from './createConversation';
import { createVoice } from './voice/createVoice';
import { openWorkspaceFeed } from './workspaceFeed';

/** What a model is told first. Each of them answers a chapter of its own, or an empty text. */
export type Knowledge = (projectPath: string | undefined) => string | Promise<string>;

/** The assistant: what it can do, what it knows, and its one conversation. */
export function startAssistant(core: HostCore, agent: AgentAdapter = runAgent): Stop {
  const { router } = core;
  const feed = openWorkspaceFeed(core);
  const model = createAssistantModel(core);

  // Every ability is a list of tools: `...browserTools(core),`
  const tools: readonly AssistantTool[] = [];
  // What the user and the assistant have noted: `notedContext(core),`
  const knowledge: readonly Knowledge[] = [];
  // Whoever wants to know what the assistant has started, and how that ended.
  const _followers: readonly WorkFollower[] = [];

  const conversation: Conversation = {
    instructions: async (projectPath) => {
      const chapters = await Promise.all(knowledge.map((tell) => tell(projectPath)));
      return [
        'You are the assistant of Brenvik, a development environment. Answer briefly.',
        ...chapters,
      ]
        .filter(Boolean)
        .join('\n\n');
    },
    tools: () => tools,
    note: (role, content) => written.note(role, content),
  };
  const written = createWrittenConversation(core, { agent, model, ...conversation });
  const voice = createVoice(core, conversation);

  return stopAll([
    feed.stop,
    written.stop,
    router.register(IPC.assistant.ask, ({ clientId }, question, projectPath, attachments) =>
      written.ask(clientId, question, projectPath ?? undefined, attachments),
    ),
    router.register(IPC.assistant.cancel, () => written.cancel()),
    router.register(IPC.assistant.clearChat, () => written.clear()),
    router.register(IPC.assistant.chatState, () => written.state()),
    voice.stop,
  ]);
}
