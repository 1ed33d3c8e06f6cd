/*
 * Takes the requests that a program sends during a turn, decides each by the rights of the order
 * or by a question to the user, and sends one answer or refusal back through the client. A
 * permission and the work it is for can come as two requests: the first leaves the id of its call
 * in `allowed`, and the later write or command uses that up instead of asking again. This needs
 * the call to be still open in `events`, where its paths and its command are looked up.
 */
import { resolve } from 'node:path';
import { messageOf } from '@brenvik/shared-types';
import type { AgentEvent, AgentOrder } from '../agentOrder';
import { isInFolder, type Verdict } from '../mayAct';
import { type Message, recordOf, type Waiting } from '../program/startProgram';
import { createQuestions } from '../questions';
import { hasSandbox } from '../sandbox';
import { listOf } from '../told';
import { type AcpCall, actionOf, commandOf, detailOf, pathsOf, textOf, toolOf } from './acpCall';
import { type AcpClient, FAILED, NO_METHOD } from './acpClient';
import type { AcpEvents } from './acpEvents';
import type { AcpProgram } from './acpPrograms';
import { askedCommand, createAcpTerminals } from './acpTerminals';
import { writeForProgram } from './writeForProgram';

const ONLY_PLAN = 'Nothing more is to be done here than to plan.';
const NO_QUESTIONS = 'Questions cannot be asked here. Put them into your reply.';
/** Programs change the folder, or set variables, before the command that the user has read. */
const PREPARATION = /^((cd|export) ('[^']*'|[^\s;&|$`]+) && )*$/;

/**
 * With "npm test" allowed, "cd /p && npm test" is the same command, since "cd /p && " is mere
 * preparation; "rm x && npm test" is not. An empty `allowed` must fail first, because every line
 * ends with it.
 */
function isSameCommand(line: string, allowed: string | undefined): boolean {
  if (!allowed || !line.endsWith(allowed)) return false;
  return PREPARATION.test(line.slice(0, -allowed.length));
}

/** Answers what a program asks of us: for permissions, to write files, and to run commands. */
export function createAcpRequests(
  order: AgentOrder,
  { leavesCommandsToUs, serverToolOf }: AcpProgram,
  client: AcpClient,
  events: AcpEvents,
  tell: (...events: readonly AgentEvent[]) => void,
) {
  const { folder, may, toolServers = [] } = order;
  const questions = createQuestions(order);
  const terminals = createAcpTerminals(order, (id, output) => tell(...events.written(id, output)));
  /** The calls that the user, or the rights of the order, have allowed as they are. */
  const allowed = new Set<string>();
  let refusal: string | undefined;
  const runsInSandbox = async () => may.run === 'freely' && !may.isTrusted && (await hasSandbox());

  /** Whether a call was allowed for which the program now asks us to do the work. */
  function wasAllowed(isSame: (call: AcpCall) => boolean): boolean {
    // A call that has ended comes back from `callOf` as an empty record. Deleting the id makes a
    // permission count once, so the same request a second time goes through `questions.decide`.
    const found = [...allowed].find((callId) => isSame(events.callOf(callId)));
    return found !== undefined && allowed.delete(found);
  }

  /** Tools of ours need no question. */
  function isOurs(toolCall: Message): boolean {
    // Without `serverToolOf` the tool stays undefined and nothing counts as ours. With the right
    // to edit, the prefix of the server is enough; otherwise the full name must be that of a
    // reading tool.
    const tool = serverToolOf?.(toolCall);
    return toolServers.some(({ name, readingTools }) =>
      may.edit
        ? tool?.startsWith(`mcp__${name}__`)
        : readingTools.some((reading) => tool === `mcp__${name}__${reading}`),
    );
  }

  async function decidePermission(id: unknown, params: Message): Promise<void> {
    const options = listOf(params.options);
    const { toolCallId, ...told } = recordOf(params.toolCall);
    const callId = String(toolCallId);
    // The call must be known before it is judged, as the program may ask before it has told of it.
    // The status is blanked because "completed" would end the call, and `callOf` would then find
    // nothing.
    tell(...events.called({ toolCallId, ...told, status: undefined }));
    const call = events.callOf(callId);
    const isQuestion = recordOf(told._meta).qwenInteractionKind === 'user_question';

    let verdict: Verdict | undefined;
    const isReading = call.kind === 'read' || call.kind === 'search';
    const paths = pathsOf(call);
    // `every` is true for an empty list, so a reading call that names no path is excluded by its
    // length below and goes to the question.
    const areInside = await Promise.all(paths.map((path) => isInFolder(folder, path)));
    const isSandboxed = leavesCommandsToUs === true && (await runsInSandbox());
    if (isQuestion) verdict = { allowed: false, reason: NO_QUESTIONS };
    else if (isOurs(told)) verdict = { allowed: true };
    else if (call.kind === 'switch_mode') {
      // It asks for more rights, with the plan as its reason.
      tell(...events.say(textOf(recordOf(call.rawInput).plan) ?? ''));
      verdict = { allowed: false, reason: ONLY_PLAN };
    } else if (isReading && may.read !== false && paths.length > 0 && areInside.every(Boolean)) {
      verdict = { allowed: true };
    } else {
      const detail =
        detailOf(folder, call) || textOf(recordOf(listOf(told.content)[0]?.content).text) || '';
      const action = actionOf(call, isSandboxed);
      verdict = await questions.decide(String(id), action, toolOf(call), detail);
    }
    // No verdict means that the question ended without a decision. Then, or when the program
    // offers no option of the wanted kind, the outcome is "cancelled".
    const kind = verdict?.allowed ? 'allow_once' : 'reject_once';
    const option = options.find((one) => one.kind === kind);
    // A sandboxed call is not remembered. `runCommand` takes a remembered one as allowed as it is
    // and starts it outside the sandbox; this way it decides again and keeps the sandbox.
    if (verdict?.allowed && !isSandboxed) allowed.add(callId);
    if (verdict && !verdict.allowed && call.kind !== 'switch_mode') {
      refusal = `"${detailOf(folder, call)}" was not done: ${verdict.reason}`;
    }
    client.answer(id, {
      outcome:
        verdict && option
          ? { outcome: 'selected', optionId: option.optionId }
          : { outcome: 'cancelled' },
    });
  }

  async function write(id: unknown, params: Message): Promise<void> {
    const path = resolve(folder, String(params.path));
    // Looked up by the path as the program wrote it, while the question and the write use the
    // resolved one: "a.md" in the folder "/p" becomes "/p/a.md".
    const isAllowed = wasAllowed((call) => pathsOf(call).includes(String(params.path)));
    const verdict: Verdict | undefined = isAllowed
      ? { allowed: true }
      : await questions.decide(String(id), { kind: 'edit', paths: [path] }, 'Write', path);
    if (!verdict?.allowed) {
      client.refuse(id, FAILED, verdict?.reason ?? 'Stopped.');
      return;
    }
    const written = await writeForProgram(path, String(params.content));
    if (written.success) client.answer(id, {});
    else client.refuse(id, FAILED, written.error);
  }

  async function runCommand(id: unknown, params: Message): Promise<void> {
    const asked = askedCommand(params);
    const isAllowed = wasAllowed((call) => isSameCommand(asked.shown, commandOf(call)));
    // Only a command without an earlier permission can be sandboxed. What the user has allowed
    // runs with the full rights of the host process.
    const isSandboxed = !isAllowed && (await runsInSandbox());
    const verdict: Verdict | undefined = isAllowed
      ? { allowed: true }
      : await questions.decide(String(id), { kind: 'run', isSandboxed }, 'Bash', asked.shown);
    // The answer holds the id of the terminal and goes out once the command is started. The
    // program asks for output and exit with later requests.
    if (verdict?.allowed) client.answer(id, await terminals.start(asked, isSandboxed));
    else client.refuse(id, FAILED, verdict?.reason ?? 'Stopped.');
  }

  async function answer(id: unknown, method: string, params: Message): Promise<void> {
    if (method === 'session/request_permission') await decidePermission(id, params);
    else if (method === 'fs/write_text_file') await write(id, params);
    else if (method === 'terminal/create') await runCommand(id, params);
    else if (method === 'elicitation/create') client.answer(id, { action: 'decline' });
    else if (method === '_x.ai/ask_user_question') client.refuse(id, FAILED, NO_QUESTIONS);
    else if (method === '_x.ai/exit_plan_mode') {
      tell(...events.say(textOf(params.planContent) ?? ''));
      client.refuse(id, FAILED, ONLY_PLAN);
    } else {
      // Nothing comes back for an unknown method and for an unknown terminal alike, so both are
      // refused with the same code.
      const told = await terminals.answer(method, params);
      if (told) client.answer(id, told);
      else client.refuse(id, NO_METHOD, 'This client cannot do that.');
    }
  }

  return {
    answer(id: unknown, method: string, params: Message): void {
      // Nobody awaits this, so a long wait for a user or a command does not hold up other
      // requests. Whatever throws on the way still gives the program an answer.
      answer(id, method, params).catch((error: unknown) =>
        client.refuse(id, FAILED, messageOf(error)),
      );
    },
    waiting(): Waiting {
      // An open question goes first, because the call that it is about also counts as working.
      if (questions.isWaiting()) return 'user';
      return events.isWorking() || terminals.isRunning() ? 'command' : 'model';
    },
    /** What was refused last, until the model has gone on. */
    refusal: () => refusal,
    forgetRefusal(): void {
      refusal = undefined;
    },
    withdrawAll: questions.withdrawAll,
    /** Answers when no command is left that the program let us run. */
    end: terminals.end,
  };
}
