import type { AssistantAction } from '@brenvik/shared-types';
import { failure, messageOf, type Result } from '@brenvik/shared-types/result';
import { bridge } from '../../app/bridge';
import { dispatchWhenOwned } from '../../app/commandBus';
import { openChatForTask } from '../../chat/feature';
import { openWorkspace } from '../../workspace/openWorkspace';
import { inTurn, openProjectAt, reachWorkspace, type WindowHands } from './reachWorkspace';
import { shellStarted, typeIntoTerminal } from './shellTyping';
import { agentCommand, commandLine, withVerificationChecks } from './taskText';

/** The shell in which it happens. A chat has none: the service sees the turn that the chat begins. */
export type ActionOutcome = Result<{ readonly terminalId?: string }>;
type Hands = () => WindowHands;

/** A shell that is already there needs a moment to come to the front, a new one to read its settings. */
const SHOWN_MS = 60;
const NEW_SHELL_MS = 400;
const CTRL_C = '\x03';

/** Acts that the user can still take back before they have begun, and the shells of those that have. */
const underWay = new Map<string, AbortController>();
const shellOf = new Map<string, string>();

/** Does what the user has approved. */
export async function performAction(action: AssistantAction, hands: Hands): Promise<ActionOutcome> {
  const taking = new AbortController();
  underWay.set(action.id, taking);
  try {
    return await perform(action, hands, taking.signal);
  } catch (error) {
    return failure(messageOf(error));
  } finally {
    underWay.delete(action.id);
  }
}

function perform(action: AssistantAction, hands: Hands, signal: AbortSignal) {
  switch (action.tool) {
    case 'type_in_terminal':
      return type(action, hands, signal);
    case 'send_to_chat':
      return inTurn(() => sendToChat(action, hands));
    case 'start_agent':
      return runInNewShell(action, agentCommand(action.cli, action.task), hands, signal);
    case 'run_command':
      return runInNewShell(action, commandLine(action.task), hands, signal);
    default:
      return failure('This window cannot do that.');
  }
}

async function type(action: AssistantAction, hands: Hands, signal: AbortSignal) {
  const { terminalId, task } = action;
  if (!terminalId) return failure('No terminal was named.');
  if (openWorkspace()?.shells.sessions.some(({ id }) => id === terminalId))
    await inTurn(async () => {
      const { actions, show } = await reachWorkspace(hands);
      actions.show(terminalId);
      show('terminal');
    });
  const typed = await typeIntoTerminal(terminalId, task, {
    delayMs: SHOWN_MS,
    enter: true,
    signal,
  });
  return typed.success ? { ...typed, terminalId } : typed;
}

async function sendToChat(action: AssistantAction, hands: Hands): Promise<ActionOutcome> {
  const { id, cwd, task, checks } = action;
  if (cwd && openProjectAt(hands(), cwd) === undefined)
    return failure('Open the target project before sending work to its chat.');
  const { projectPath, show } = await reachWorkspace(hands, cwd);
  show('chat');
  const stopWaiting = await openChatForTask(projectPath);
  if (await dispatchWhenOwned('chat.send', withVerificationChecks(task, checks), id))
    return { success: true };
  stopWaiting();
  return failure('The project chat could not receive the task.');
}

async function runInNewShell(
  { id: actionId, cwd, title }: AssistantAction,
  line: string,
  hands: Hands,
  signal: AbortSignal,
): Promise<ActionOutcome> {
  const { terminalId, folder } = await inTurn(async () => {
    const workspace = await reachWorkspace(hands, cwd);
    const { projectPath } = workspace;
    const folder = cwd && openProjectAt(hands(), cwd) === undefined ? cwd : projectPath;
    return { terminalId: openShell(workspace, folder, title), folder };
  });
  shellOf.set(actionId, terminalId);
  const started = await shellStarted(terminalId, folder);
  if (!started.success) return started;
  const typed = await typeIntoTerminal(terminalId, line, {
    delayMs: NEW_SHELL_MS,
    enter: false,
    signal,
  });
  return typed.success ? { ...typed, terminalId } : typed;
}

/** A new shell in front. Its process starts when its pane is drawn. */
export function openShell(
  { projectPath, shells, actions, show }: Awaited<ReturnType<typeof reachWorkspace>>,
  folder: string = projectPath,
  title = '',
): string {
  const id = shells.create(folder === projectPath ? undefined : folder);
  actions.rename(id, title);
  actions.show(id);
  show('terminal');
  return id;
}

/** Stops what an act has started. What it has already done stays done. */
export async function revertAction(action: AssistantAction): Promise<void> {
  const { id, tool, requestId, terminalId = shellOf.get(id) } = action;
  underWay.get(id)?.abort();
  if (tool === 'send_to_chat') {
    // A turn that has ended needs no stop.
    if (requestId) await bridge.providers.cancelChat(requestId).catch(() => undefined);
    return;
  }
  if (!terminalId) return;
  const { shells } = openWorkspace() ?? {};
  if (tool === 'type_in_terminal')
    await bridge.terminal.write(terminalId, CTRL_C).catch(() => false);
  else if (shells?.sessions.some((listed) => listed.id === terminalId)) shells.close(terminalId);
  // The user has gone to another project meanwhile, which lists other shells.
  else await bridge.terminal.kill(terminalId).catch(() => undefined);
}
