/*
 * Builds the parts of the assistant, connects them through callbacks, registers the requests that
 * pages can make, and returns one function that stops it all. The written conversation and the
 * voice share the same instructions and the same tools wrapped for consent, while proposed actions
 * report back to whichever of them is in use. Some parts need others that are created later, so
 * their callbacks look up `written` and `voice` only when called. None of these callbacks may run
 * before those constants are set.
 */
import { randomUUID } from 'node:crypto';
import { type Fields, IPC, type Stop, stopAll, textOf } from '@brenvik/shared-types';
import type { AgentAdapter } from '../agents/agentOrder';
import { runAgent } from '../agents/runAgent';
import { assistantBrowserTools } from '../browser/assistantBrowserTools';
import type { HostCore } from '../hostCore';
import { actingTools } from './actingTools';
import { createWindowAsker } from './askWindow';
import { createAssistantModel } from './assistantModel';
import type { AssistantTool } from './assistantTool';
import type { Conversation, WorkFollower } from './conversation';
import { createActs } from './createActs';
import { createWrittenConversation } from './createConversation';
import { assistantInstructions } from './instructions';
import { openJira } from './jira/jiraSite';
import { jiraTools } from './jira/jiraTools';
import { followServers, lookingTools } from './lookingTools';
import { createMemory } from './memory/createMemory';
import { globalStateOf } from './openProjects';
import { createPerformer } from './performInWindow';
import { planTool } from './planTool';
import { settingTool } from './settingTool';
import { startTellingNews } from './tellNews';
import { openTerminalNames } from './terminalNames';
import { createVoice } from './voice/createVoice';
import { followNews } from './voice/followNews';
import { createWork } from './work/createWork';
import { workTools } from './work/workTools';
import { openWorkspaceFeed } from './workspaceFeed';
import { createWorkspaceStatus } from './workspaceStatus';

/** A chapter of what a model is told first. */
type Knowledge = (projectPath: string | undefined) => string | Promise<string>;

/** The assistant: what it can do, what it knows, and its one conversation. */
export function startAssistant(core: HostCore, agent: AgentAdapter = runAgent): Stop {
  const { router, events } = core;
  const feed = openWorkspaceFeed(core);
  const names = openTerminalNames(core);
  const servers = followServers(core);
  const window = createWindowAsker(core);
  const performer = createPerformer(core);
  const model = createAssistantModel(core);
  const status = createWorkspaceStatus(core, names, model);
  // An arrow function, because `written` is declared further down. Reading it here directly would
  // throw a ReferenceError.
  const givenFiles = () => written.givenFiles();
  const said = () => written.said();
  const memory = createMemory(core, said);
  const work = createWork(core, (text) => written.say(text));
  const jira = openJira(core.stateDir);

  // Every ability is a list of tools. `inFront` is the project of the window in which the user asks.
  const tools = (inFront: string | undefined): readonly AssistantTool[] => [
    ...lookingTools(core, { feed, names, givenFiles }, servers, inFront),
    ...actingTools(core, window, names, givenFiles, inFront),
    ...assistantBrowserTools(core),
    settingTool(core, window),
    ...memory.tools(inFront),
    ...workTools(core.stateDir, work, inFront),
    planTool(core.stateDir, memory, work, jira),
    ...jiraTools(jira),
  ];
  // What the user and the assistant have noted.
  const knowledge: readonly Knowledge[] = [memory.knowledge];
  // They follow what the assistant has started.
  const newsInCall = followNews(core, feed.latest, (text) => voice.mention(text));
  // Both the voice's news and the tracked work are handed to `createActs`, so an action that is
  // started can reach each of them.
  const followers: readonly WorkFollower[] = [newsInCall, work.follower];

  /** Pages show each use of a tool, and the user hears it. */
  function announce(tool: string, input: Fields): void {
    // The first input value that gives any text stands for the whole call, cut to 200 characters.
    // If none does, the activity has no `detail` at all.
    const detail = Object.values(input).map(textOf).find(Boolean)?.slice(0, 200);
    const activity = { id: randomUUID(), at: Date.now(), tool, ...(detail && { detail }) };
    events.emit(IPC.assistant.activity, activity);
  }
  // The tools go in here without the consent wrapper, which `conversation` below puts on through
  // `acts` itself.
  const acts = createActs(core, {
    ...{ performer, window, tools, followers, announce },
    say: (text) => written.say(text),
    tell: (event) => written.tell(event),
    resume(told, projectPath) {
      if (!voice.mention(told)) written.resume(told, projectPath);
    },
  });

  // Put together again on each call, so that the status, the notes and the feed are current. The
  // chapters are fetched side by side and keep the order of `knowledge`, but one that rejects
  // fails the whole call.
  const instructions = async (projectPath: string | undefined, hasTools = true) => {
    const chapters = await Promise.all(knowledge.map((tell) => tell(projectPath)));
    // Only the last 20 events go in, one JSON object per line.
    const latest = feed
      .latest()
      .slice(-20)
      .map((event) => JSON.stringify(event));
    return assistantInstructions(await status(projectPath), latest.join('\n'), hasTools, chapters);
  };
  const conversation: Conversation = {
    instructions,
    // Both conversations get their tools from here, so each tool passes through `withConsent` with
    // the project it is asked for.
    tools: (projectPath) => tools(projectPath).map((tool) => acts.withConsent(tool, projectPath)),
    note(role, content) {
      // Only the user's words are observed, never the assistant's. The call is not awaited, so
      // noting a message does not wait for the memory.
      if (role === 'user') {
        const { activeProjectPath } = globalStateOf(core.stateDir);
        void memory.observe(content, activeProjectPath ?? undefined);
      }
      written.note(role, content);
    },
  };
  const written = createWrittenConversation(core, {
    ...{ agent, model, instructions, tools: conversation.tools },
  });
  // Comes after `written` exists, because the `say` and `tell` callbacks given to `createActs` use
  // it.
  acts.tellUncertain();
  const voice = createVoice(core, {
    ...conversation,
    // Must follow the spread, which brings an `instructions` of its own. The voice gets the same
    // text with the retold written conversation at its end.
    instructions: async (projectPath) =>
      `${await instructions(projectPath)}\n\n${written.retold()}`,
  });

  // Whatever was created above and has a `stop` belongs in this list, or it would keep running
  // after the assistant has ended.
  return stopAll([
    ...[feed.stop, names.stop, servers.stop, window.stop, performer.stop, written.stop, acts.stop],
    ...[memory.stop, work.stop],
    startTellingNews(core),
    router.register(IPC.assistant.ask, async ({ clientId }, question, projectPath, attachments) => {
      // Started before the question is asked and not awaited, so the answer is not held up.
      void memory.observe(question, projectPath ?? undefined);
      const answer = await written.ask(clientId, question, projectPath ?? undefined, attachments);
      // Reached only when the answer has arrived. If `ask` rejects, this is skipped and the error
      // goes to the caller.
      acts.stopWaiting();
      return answer;
    }),
    router.register(IPC.assistant.cancel, () => written.cancel()),
    router.register(IPC.assistant.clearChat, () => {
      // The actions and the messages go together, because the chat state that pages read merges
      // both.
      acts.clear();
      written.clear();
    }),
    router.register(IPC.assistant.chatState, () => ({ ...written.state(), ...acts.state() })),
    router.register(IPC.assistant.resolveAction, (_, id, approve) => acts.resolve(id, approve)),
    router.register(IPC.assistant.undoAction, (_, id) => acts.undo(id)),
    router.register(IPC.assistant.dismissUndo, (_, id) => acts.dismiss(id)),
    router.register(IPC.assistant.status, (_, projectPath) => status(projectPath)),
    ...[newsInCall.stop, voice.stop],
  ]);
}
