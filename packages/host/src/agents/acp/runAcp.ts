import { resolve } from 'node:path';
import { messageOf } from '@brenvik/shared-types';
import type { AgentEnd, AgentEvent, AgentOrder, AgentRun } from '../agentOrder';
import { CANCELLED, failed, failureOfProgram } from '../failures';
import { isInFolder, type Verdict } from '../mayAct';
import { findProgram } from '../program/findProgram';
import { type Message, PATIENCE, recordOf, startProgram } from '../program/startProgram';
import { promptOf } from '../prompt';
import { createQuestions } from '../questions';
import { hasSandbox } from '../sandbox';
import {
  type AcpCall,
  actionOf,
  commandOf,
  detailOf,
  listOf,
  pathsOf,
  textOf,
  toolOf,
} from './acpCall';
import { AcpError, createAcpClient, FAILED, NO_METHOD, SIGNED_OUT } from './acpClient';
import { createAcpEvents } from './acpEvents';
import { failureOfRequest, failureOfText } from './acpFailure';
import { ACP_PROGRAMS, type AcpProgram } from './acpPrograms';
import { optionOf } from './acpSession';
import { askedCommand, createAcpTerminals } from './acpTerminals';
import { writeForProgram } from './writeForProgram';

/** Some programs end their turn when something is refused. The model is then told to go on, at most this often. */
const MOST_REFUSALS = 10;
/** After a turn, some programs still think about what the user could ask next. */
const PATIENCE_AT_END = { ...PATIENCE, stepMs: 1500 };
const ONLY_PLAN = 'Nothing more is to be done here than to plan.';
const NO_QUESTIONS = 'Questions cannot be asked here. Put them into your reply.';

/** Events that come without a message of the program. */
function createOutbox() {
  let events: AgentEvent[] = [];
  let wake = () => {};
  return {
    add(...added: readonly AgentEvent[]): void {
      events.push(...added);
      wake();
    },
    take(): readonly AgentEvent[] {
      const taken = events;
      events = [];
      return taken;
    },
    filled: () =>
      new Promise<undefined>((done) => {
        wake = () => done(undefined);
        if (events.length > 0) wake();
      }),
  };
}

/** After a refusal, it shows that the model has gone on. */
const isNewWork = (event: AgentEvent) =>
  event.kind === 'text' || (event.kind === 'activity' && event.phase === 'tool-start');

async function* runTurn(order: AgentOrder, program: AcpProgram, command: string): AgentRun {
  const { folder, signal, may, modelId, parameters, instructions, access } = order;
  const { name, args, keyVariable, authMethod, leavesCommandsToUs } = program;
  const events = createAcpEvents(folder, program);
  const questions = createQuestions(order);
  const outbox = createOutbox();
  const terminals = createAcpTerminals(order, (id, output) =>
    outbox.add(...events.written(id, output)),
  );
  const env = keyVariable && access?.apiKey ? { [keyVariable]: access.apiKey } : {};
  const running = await startProgram(
    { command, args, folder, env },
    () => {
      if (questions.isWaiting()) return 'user';
      return events.isWorking() || terminals.isRunning() ? 'command' : 'model';
    },
    PATIENCE_AT_END,
  );
  const client = createAcpClient(running);
  /** The calls that the user, or the rights of the order, have allowed as they are. */
  const allowed = new Set<string>();
  let sessionId: unknown;
  /** The program repeats an old conversation before it goes on. */
  let isRepeating = false;
  let refusal: string | undefined;
  let end: AgentEnd | undefined;

  function stop(): void {
    questions.withdrawAll();
    const params = { sessionId };
    running.stop(sessionId ? { jsonrpc: '2.0', method: 'session/cancel', params } : undefined);
  }

  /** Whether a call was allowed for which the program now asks us to do the work. */
  function wasAllowed(isSame: (call: AcpCall) => boolean): boolean {
    const found = [...allowed].find((callId) => isSame(events.callOf(callId)));
    return found !== undefined && allowed.delete(found);
  }

  async function decidePermission(id: unknown, params: Message): Promise<void> {
    const options = listOf(params.options);
    const { toolCallId, ...told } = recordOf(params.toolCall);
    const callId = String(toolCallId);
    outbox.add(...events.called({ toolCallId, ...told, status: undefined }));
    const call = events.callOf(callId);
    const isQuestion = recordOf(told._meta).qwenInteractionKind === 'user_question';

    let verdict: Verdict | undefined;
    const isReading = call.kind === 'read' || call.kind === 'search';
    const paths = pathsOf(call);
    const areInside = await Promise.all(paths.map((path) => isInFolder(folder, path)));
    const isSandboxed =
      leavesCommandsToUs === true && may.run === 'freely' && !may.isTrusted && (await hasSandbox());
    if (isQuestion) verdict = { allowed: false, reason: NO_QUESTIONS };
    else if (call.kind === 'switch_mode') {
      // It asks for more rights, with the plan as its reason.
      outbox.add(...events.say(textOf(recordOf(call.rawInput).plan) ?? ''));
      verdict = { allowed: false, reason: ONLY_PLAN };
    } else if (isReading && may.read !== false && paths.length > 0 && areInside.every(Boolean)) {
      verdict = { allowed: true };
    } else {
      const detail =
        detailOf(folder, call) || textOf(recordOf(listOf(told.content)[0]?.content).text) || '';
      const action = actionOf(call, isSandboxed);
      verdict = await questions.decide(String(id), action, toolOf(call), detail);
    }
    const kind = verdict?.allowed ? 'allow_once' : 'reject_once';
    const option = options.find((one) => one.kind === kind);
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
    const isAllowed = wasAllowed((call) => asked.shown.endsWith(commandOf(call) ?? '\0'));
    const isSandboxed =
      !isAllowed && may.run === 'freely' && !may.isTrusted && (await hasSandbox());
    const verdict: Verdict | undefined = isAllowed
      ? { allowed: true }
      : await questions.decide(String(id), { kind: 'run', isSandboxed }, 'Bash', asked.shown);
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
      outbox.add(...events.say(textOf(params.planContent) ?? ''));
      client.refuse(id, FAILED, ONLY_PLAN);
    } else {
      const told = await terminals.answer(method, params);
      if (told) client.answer(id, told);
      else client.refuse(id, NO_METHOD, 'This client cannot do that.');
    }
  }

  /** Opens the old conversation, or a new one when the program does not know it. */
  async function open(capabilities: Message): Promise<Message> {
    const place = { cwd: folder, mcpServers: [] };
    if (order.resume && capabilities.loadSession) {
      isRepeating = true;
      try {
        const session = await client.request('session/load', {
          sessionId: order.resume,
          ...place,
        });
        return { ...session, sessionId: order.resume };
      } catch (error) {
        if (!(error instanceof AcpError) || error.code === SIGNED_OUT) throw error;
      } finally {
        isRepeating = false;
      }
    }
    return client.request('session/new', place);
  }

  async function converse(): Promise<AgentEnd> {
    const capabilities = await client.greet(authMethod);
    const session = await open(capabilities);
    ({ sessionId } = session);
    if (signal.aborted) return CANCELLED;
    outbox.add({ kind: 'session', id: String(sessionId) });

    // We decide what may be done, so the program has to ask.
    const isReadOnly = !may.edit && may.run === 'never' && may.read !== false;
    const modes = listOf(recordOf(session.modes).availableModes).map((mode) => String(mode.id));
    const wanted = isReadOnly ? /(^|#)plan$/ : /(^|#)(default|agent)$/;
    const modeId = modes.find((mode) => wanted.test(mode));
    if (modeId) await client.request('session/set_mode', { sessionId, modeId });
    const model = optionOf(session, 'model');
    if (modelId && model) {
      const choice = { configId: model.id, value: modelId };
      await client.request('session/set_config_option', { sessionId, ...choice });
    } else if (modelId && session.models) {
      await client.request('session/set_model', { sessionId, modelId });
    }
    const effort = optionOf(session, 'thought_level');
    if (effort && parameters.effort) {
      const choice = { configId: effort.id, value: parameters.effort };
      await client.request('session/set_config_option', { sessionId, ...choice });
    }

    const { text, pictures } = await promptOf(order.messages, sessionId === order.resume);
    const canSee = recordOf(capabilities.promptCapabilities).image === true;
    const images = pictures.map(({ mimeType, base64 }) => ({
      ...{ type: 'image', mimeType, data: base64 },
    }));
    let prompt: readonly object[] = [
      ...(canSee ? images : []),
      { type: 'text', text: instructions ? `${instructions}\n\n${text}` : text },
    ];
    for (let refusals = 0; ; refusals += 1) {
      refusal = undefined;
      const told = await client.request('session/prompt', { sessionId, prompt });
      outbox.add(...events.finished(told));
      if (signal.aborted) return CANCELLED;
      const error = events.error();
      if (error) return failureOfText(error);
      if (refusal && refusals < MOST_REFUSALS) {
        prompt = [{ type: 'text', text: `${refusal} Go on without it.` }];
        continue;
      }
      if (told.stopReason === 'refusal') return failed('unknown', 'The model refused to answer.');
      if (events.hasAnswered()) return { success: true };
      return told.stopReason === 'max_tokens'
        ? failed('context-overflow', 'The model had no room left for an answer.')
        : failed('unknown', `${name} ended without an answer. The model may be busy or unknown.`);
    }
  }

  signal.addEventListener('abort', stop, { once: true });
  if (signal.aborted) stop();
  try {
    void converse()
      .catch((error: unknown) =>
        error instanceof AcpError
          ? failureOfRequest(name, error)
          : failed('unknown', messageOf(error)),
      )
      .then((ended) => {
        end = ended;
        running.finish();
      });
    let next = running.messages.next();
    for (;;) {
      const heard = await Promise.race([next, outbox.filled()]);
      yield* outbox.take();
      if (!heard) continue;
      if (heard.done) break;
      const { id, method } = heard.value;
      const params = recordOf(heard.value.params);
      if (method === undefined) client.settle(heard.value);
      else if (id !== undefined) {
        answer(id, String(method), params).catch((error: unknown) =>
          client.refuse(id, FAILED, messageOf(error)),
        );
      } else if (method === 'session/update' && !isRepeating) {
        const update = recordOf(params.update);
        const isNotice = refusal && /^Info: /.test(String(recordOf(update.content).text));
        if (!isNotice) {
          const told = events.read(update);
          if (told.some(isNewWork)) refusal = undefined;
          yield* told;
        }
      }
      next = running.messages.next();
    }
    const left = await running.ended;
    yield* outbox.take();
    if (end?.success) return end;
    if (signal.aborted) return CANCELLED;
    return end ?? failureOfProgram(name, left);
  } finally {
    signal.removeEventListener('abort', stop);
    questions.withdrawAll();
    running.stop();
    await Promise.all([running.ended, terminals.end()]);
  }
}

/** Works with any program that speaks the Agent Client Protocol. */
export async function* runAcp(order: AgentOrder): AgentRun {
  const program = ACP_PROGRAMS[order.providerId];
  const command = program && (await findProgram(program.command));
  if (!command) {
    return failed('cli-missing', `${program?.name} is not installed on this computer.`);
  }
  return yield* runTurn(order, program, command);
}
