/*
 * Runs one order with an agent program that speaks JSON-RPC, and yields what happens as events.
 * Two flows work side by side: `converse` sends the requests in order (greet, open, choose,
 * prompt), while the loop in `runTurn` reads the program's messages and settles those requests.
 * Neither gets on without the other, so `converse` must not be awaited before the loop. Events
 * that do not come from a message pass through the outbox, which wakes the loop. The end is left
 * in `end` and returned once the program has ended.
 */
import { messageOf } from '@brenvik/shared-types';
import type { AgentEnd, AgentEvent, AgentOrder, AgentRun } from '../agentOrder';
import { CANCELLED, failed, failureOfProgram } from '../failures';
import { findProgram } from '../program/findProgram';
import { type Message, PATIENCE, recordOf, startProgram } from '../program/startProgram';
import { promptOf } from '../prompt';
import { listOf } from '../told';
import { AcpError, createAcpClient, SIGNED_OUT } from './acpClient';
import { createAcpEvents } from './acpEvents';
import { failureOfRequest, failureOfText } from './acpFailure';
import { ACP_PROGRAMS, type AcpProgram } from './acpPrograms';
import { createAcpRequests } from './acpRequests';
import { optionOf } from './acpSession';

/** Some programs end their turn when something is refused. The model is then told to go on, at most this often. */
const MOST_REFUSALS = 10;
/** After a turn, some programs still think about what the user could ask next. */
const PATIENCE_AT_END = { ...PATIENCE, stepMs: 1500 };
/** Some programs ask a busy server again for minutes, and say nothing. */
const QUIET_MS = 60_000;

/** Events that come without a message of the program. */
function createOutbox() {
  let events: AgentEvent[] = [];
  // Does nothing until somebody waits. Events added before that stay in the list.
  let wake = () => {};
  return {
    add(...added: readonly AgentEvent[]): void {
      events.push(...added);
      wake();
    },
    take(): readonly AgentEvent[] {
      // The list is exchanged and not copied, so an event is handed out once.
      const taken = events;
      events = [];
      return taken;
    },
    filled: () =>
      new Promise<undefined>((done) => {
        // A new call replaces the earlier `wake`, so only the newest promise resolves. This suits
        // a single reader that asks again in each round.
        wake = () => done(undefined);
        // Without this check, events added between two rounds would lie there until the next one
        // is added.
        if (events.length > 0) wake();
      }),
  };
}

/** After a refusal, it shows that the model has gone on. */
const isNewWork = (event: AgentEvent) =>
  event.kind === 'text' || (event.kind === 'activity' && event.phase === 'tool-start');

async function* runTurn(order: AgentOrder, program: AcpProgram, command: string): AgentRun {
  const { folder, signal, may, modelId, parameters, instructions, access } = order;
  const { name, keyVariable, authMethod, serverArguments } = program;
  const { toolServers = [] } = order;
  // Some programs learn of the tool servers through arguments. `open` then leaves them out of the
  // session, so that they are not given twice.
  const args = [...program.args, ...(serverArguments?.(toolServers, may) ?? [])];
  const events = createAcpEvents(folder, program);
  const outbox = createOutbox();
  const env = {
    ...(toolServers.length > 0 && program.environmentForServers?.(folder)),
    ...(keyVariable && access?.apiKey && { [keyVariable]: access.apiKey }),
  };
  // The second argument reads `requests`, which is created further down because it needs the
  // client, and the client needs `running`. It must not be called before that line has run.
  const running = await startProgram(
    { command, args, folder, env },
    () => requests.waiting(),
    PATIENCE_AT_END,
  );
  const client = createAcpClient(running);
  const requests = createAcpRequests(order, program, client, events, outbox.add);
  let sessionId: unknown;
  /** The program repeats an old conversation before it goes on. */
  let isRepeating = false;
  // Stays undefined when the program ends before `converse` has a result. That is then told as a
  // failure of the program.
  let end: AgentEnd | undefined;

  // Before a session is open there is nothing to cancel, so the program is stopped without a
  // message.
  function stop(): void {
    requests.withdrawAll();
    const params = { sessionId };
    running.stop(sessionId ? { jsonrpc: '2.0', method: 'session/cancel', params } : undefined);
  }

  /** Opens the old conversation, or a new one when the program does not know it. */
  async function open(capabilities: Message): Promise<Message> {
    const told = serverArguments ? [] : toolServers;
    // The protocol wants variables as a list: `{ A: '1' }` becomes `[{ name: 'A', value: '1' }]`.
    const mcpServers = told.map(({ name, command, args, env }) => ({
      ...{ name, command, args },
      env: Object.entries(env).map(([name, value]) => ({ name, value })),
    }));
    const place = { cwd: folder, mcpServers };
    if (order.resume && capabilities.loadSession) {
      isRepeating = true;
      try {
        const known = { sessionId: order.resume };
        // The id is spread last, so the session keeps the id that we asked for. `firstPrompt`
        // recognizes a continued conversation by it.
        return { ...(await client.request('session/load', { ...known, ...place })), ...known };
      } catch (error) {
        // Only a refusal by the program leads to a new session. A missing sign-in would fail there
        // as well, and other errors are not about the conversation.
        if (!(error instanceof AcpError) || error.code === SIGNED_OUT) throw error;
      } finally {
        // Has to be reset before `session/new` is sent, or the updates of the new session would be
        // dropped, too.
        isRepeating = false;
      }
    }
    return client.request('session/new', place);
  }

  async function choose(session: Message): Promise<void> {
    // We decide what may be done, so the program has to ask.
    const isReadOnly = !may.edit && may.run === 'never' && may.read !== false;
    const modes = listOf(recordOf(session.modes).availableModes).map((mode) => String(mode.id));
    // Matches a whole id or its part after "#": "plan" and "modes#plan", but not "planner".
    const wanted = isReadOnly ? /(^|#)plan$/ : /(^|#)(default|agent)$/;
    const modeId = modes.find((mode) => wanted.test(mode));
    if (modeId) await client.request('session/set_mode', { sessionId, modeId });
    else if (isReadOnly) {
      // Grok has this mode, and lists none. Without it, we refuse what would change something.
      await client.request('session/set_mode', { sessionId, modeId: 'plan' }).catch(() => {});
    }
    const model = optionOf(session, 'model');
    // A model is chosen through the session's option where there is one, and through
    // `session/set_model` only where the session lists models instead.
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
  }

  async function firstPrompt({ promptCapabilities }: Message): Promise<readonly object[]> {
    // True only after `session/load` has worked. A new session has an id of its own, and then all
    // messages and the knowledge are sent.
    const isKnown = sessionId === order.resume;
    const { text, pictures } = await promptOf(order.messages, isKnown);
    const before = [isKnown ? undefined : order.knowledge, instructions].filter(Boolean);
    const canSee = recordOf(promptCapabilities).image === true;
    const images = pictures.map(({ mimeType, base64 }) => ({
      ...{ type: 'image', mimeType, data: base64 },
    }));
    return [...(canSee ? images : []), { type: 'text', text: [...before, text].join('\n\n') }];
  }

  async function converse(): Promise<AgentEnd> {
    const capabilities = await client.greet(authMethod);
    const session = await open(capabilities);
    ({ sessionId } = session);
    // The abort may come during any wait. `stop` sent no cancel if the id was not known yet, so
    // the check follows directly.
    if (signal.aborted) return CANCELLED;
    outbox.add({ kind: 'session', id: String(sessionId) });

    await choose(session);
    let prompt = await firstPrompt(capabilities);
    // With the limit of 10, the prompts for `refusals` 0 to 9 may each lead to another one. The
    // eleventh prompt is the last, and its result is judged like any other.
    for (let refusals = 0; ; refusals += 1) {
      requests.forgetRefusal();
      if (signal.aborted) return CANCELLED;
      const told = await client.request('session/prompt', { sessionId, prompt });
      // Added before the checks below, so that open steps are closed also in a cancelled or failed
      // turn.
      outbox.add(...events.finished(told));
      if (signal.aborted) return CANCELLED;
      const error = events.error();
      if (error) return failureOfText(error);
      const refusal = requests.refusal();
      // A refusal still stands here only if no new work followed it. The loop below forgets it as
      // soon as the model goes on by itself.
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

  const quiet = setTimeout(() => {
    // The silence is not the model's while something else is awaited, such as the user's answer.
    if (requests.waiting() !== 'model') return;
    const delta = `${name} has said nothing for a minute. The model may be busy.`;
    outbox.add({ kind: 'activity', phase: 'thinking', begin: true });
    outbox.add({ kind: 'activity', phase: 'thinking', delta });
  }, QUIET_MS);

  signal.addEventListener('abort', stop, { once: true });
  // A signal that was aborted earlier does not fire the event again.
  if (signal.aborted) stop();
  try {
    // Not awaited, since its requests are answered by the loop below. Errors become an `AgentEnd`
    // first, so `end` is set in each case, and before `finish` is called.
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
    // One pending read is kept across rounds. Asking again whenever the outbox wakes the loop
    // would lose a message.
    let next = running.messages.next();
    for (;;) {
      const heard = await Promise.race([next, outbox.filled()]);
      yield* outbox.take();
      // The outbox resolves with undefined, a message does not. The pending read stays as it is.
      if (!heard) continue;
      if (heard.done) break;
      // Starts the minute anew, also when the notice has already been shown.
      quiet.refresh();
      const { id, method } = heard.value;
      const params = recordOf(heard.value.params);
      // Without a method it is the reply to a request of ours. A method with an id is a question
      // that needs an answer, and one without an id is only news.
      if (method === undefined) client.settle(heard.value);
      else if (id !== undefined) requests.answer(id, String(method), params);
      else if (method === 'session/update' && !isRepeating) {
        const update = recordOf(params.update);
        // After a refusal, such a line comes from the program and not from the model. Read as
        // text, it would count as new work, and the model would not be told to go on.
        const isNotice =
          requests.refusal() && /^Info: /.test(String(recordOf(update.content).text));
        if (!isNotice) {
          const told = events.read(update);
          if (told.some(isNewWork)) requests.forgetRefusal();
          yield* told;
        }
      }
      next = running.messages.next();
    }
    const left = await running.ended;
    yield* outbox.take();
    // A finished answer counts even if the user stopped just after it. A failure after a stop is
    // told as the stop, since it probably follows from it.
    if (end?.success) return end;
    if (signal.aborted) return CANCELLED;
    return end ?? failureOfProgram(name, left);
  } finally {
    // Runs also when the caller leaves the generator early. It waits for the process and the open
    // requests, so nothing writes in the folder after the run has ended.
    clearTimeout(quiet);
    signal.removeEventListener('abort', stop);
    requests.withdrawAll();
    running.stop();
    await Promise.all([running.ended, requests.end()]);
  }
}

/** Works with any program that speaks the Agent Client Protocol. */
export async function* runAcp(order: AgentOrder): AgentRun {
  const program = ACP_PROGRAMS[order.providerId];
  const command = program && (await findProgram(program.command));
  if (!command) {
    return failed('cli-missing', `${program?.name} is not installed on this computer.`);
  }
  // `yield*` passes the events on and gives back the end of the turn, which becomes the end of
  // this run.
  return yield* runTurn(order, program, command);
}
