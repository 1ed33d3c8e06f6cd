/*
 * Runs one order as a conversation with `codex app-server`, over JSON messages in both directions.
 * `runCodex` calls `runTurn`, which starts the program, opens or resumes a thread, starts a turn
 * and yields events as messages arrive. The helpers above it turn rights, access and tool servers
 * into arguments and parameters. Inside `runTurn`, nested functions share the thread, the turn and
 * `end`; whichever of them learns the outcome sets `end` and lets the program finish, and the
 * result is chosen after it has ended.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { errorCodeOf } from '@brenvik/state';
import type {
  AgentEnd,
  AgentEvent,
  AgentOrder,
  AgentRights,
  AgentRun,
  ProviderAccess,
  ToolServer,
} from '../agentOrder';
import { CANCELLED, failed, failureOfProgram } from '../failures';
import type { AgentAction } from '../mayAct';
import { agentEnvironment } from '../program/agentEnvironment';
import { type Message, recordOf, startProgram } from '../program/startProgram';
import { type Prompt, promptOf } from '../prompt';
import { createQuestions } from '../questions';
import { listOf } from '../told';
import { changedPaths, commandOf, createCodexEvents } from './codexEvents';
import { failureOfTurn, isOffline } from './codexFailure';

const NAME = 'Codex';
const UNKNOWN_SESSION = 'unknown-session';
/** Without a network, the program tries without end. */
const OFFLINE_MS = 30_000;
const KEY_VARIABLE = 'AGENT_MODEL_KEY';

/** A provider of its own, as the program reads the key of the usual one from the sign-in only. */
function providerArguments({ url = 'https://api.openai.com/v1' }: ProviderAccess): string[] {
  const details = `name="OpenAI",base_url=${JSON.stringify(url)},wire_api="responses",env_key="${KEY_VARIABLE}"`;
  // The arguments carry the name of the variable, while the key itself travels in the environment.
  // The last setting keeps that variable from the commands that the model runs.
  return [
    '-c',
    'model_provider="brenvik"',
    '-c',
    `model_providers.brenvik={${details}}`,
    '-c',
    `shell_environment_policy.exclude=["${KEY_VARIABLE}"]`,
  ];
}

function serverArguments({ name, command, args, env, readingTools }: ToolServer, may: AgentRights) {
  // Without the right to edit, the server is narrowed to its reading tools. The calls need no
  // approval by the program, so this list is what limits them.
  const values = {
    command,
    args,
    ...(!may.edit && { enabled_tools: readingTools }),
    default_tools_approval_mode: 'approve',
  };
  // JSON is valid here, but for records.
  const fields = Object.entries(values).map(([key, value]) => `${key}=${JSON.stringify(value)}`);
  // An inline TOML table wants `=` where JSON has a colon, so a record is written pair by pair: `{
  // A: 'b' }` becomes `A="b"`.
  const variables = Object.entries(env).map(([key, value]) => `${key}=${JSON.stringify(value)}`);
  return ['-c', `mcp_servers.${name}={${fields.join(',')},env={${variables.join(',')}}}`];
}

/** The tool servers of the user's settings are programs that run outside of the sandbox, so they are turned off. */
async function unattendedArguments({ web }: AgentRights): Promise<string[]> {
  const env = await agentEnvironment();
  // Servers can be turned off by name only, so the names are asked for before the real start. A
  // failure other than a missing program is thrown on, and the run does not start with those
  // servers on.
  const listing = promisify(execFile)('codex', ['mcp', 'list', '--json'], { env });
  const listed = await listing.catch((error) => {
    if (errorCodeOf(error) === 'ENOENT') return { stdout: '[]' }; // its start tells that it is missing
    throw error;
  });
  const names = listOf(JSON.parse(listed.stdout)).map(({ name }) => String(name));
  return [
    ...names.flatMap((name) => ['-c', `mcp_servers.${name}.enabled=false`]),
    ...['-c', 'notify=[]', '-c', `web_search="${web ? 'live' : 'disabled'}"`],
  ];
}

/** Its commands run in a sandbox. It asks for those that must leave it. */
function rightsFor({ may: { edit, run, isTrusted, isScratch } }: AgentOrder) {
  if (isTrusted) return { approvalPolicy: 'never', sandbox: 'danger-full-access' };
  // With `run` at `never`, edits alone give `untrusted`, so that the program asks and `answer`
  // decides. With neither right it is `never` and, outside a scratch folder, `read-only`: nothing
  // is asked and nothing can be written.
  const approvalPolicy = run !== 'never' ? 'on-request' : edit ? 'untrusted' : 'never';
  return { approvalPolicy, sandbox: edit || isScratch ? 'workspace-write' : 'read-only' };
}

function inputOf({ text, pictures }: Prompt): object[] {
  const images = pictures.map(({ mimeType, base64 }) => ({
    type: 'image',
    url: `data:${mimeType};base64,${base64}`,
  }));
  return [...images, { type: 'text', text, text_elements: [] }];
}

/**
 * Replaces the sandbox of the thread for a turn that may edit and use the network. The mode stays
 * that of `workspace-write`, with network access added.
 */
const NETWORK = {
  type: 'workspaceWrite',
  writableRoots: [],
  networkAccess: true,
  excludeTmpdirEnvVar: false,
  excludeSlashTmp: false,
};

/**
 * Yields the events of one attempt and returns its end, or `UNKNOWN_SESSION` when the thread to
 * resume does not exist and the caller should begin anew.
 */
async function* runTurn(
  order: AgentOrder,
  resume: string | undefined,
): AsyncGenerator<AgentEvent, AgentEnd | typeof UNKNOWN_SESSION, void> {
  const { folder, signal, access, may, modelId, parameters, toolServers = [] } = order;
  // Empty parts are dropped, and if none is left the value is undefined rather than an empty text.
  const instructions =
    [order.instructions, order.knowledge].filter(Boolean).join('\n\n') || undefined;
  const events = createCodexEvents(folder);
  const questions = createQuestions(order);
  const prompt = await promptOf(order.messages, resume !== undefined);
  // The last argument tells whom the run is waiting for. An open question is checked first, so
  // that a wait for the user is not taken for a working command.
  const program = await startProgram(
    {
      command: 'codex',
      args: [
        'app-server',
        ...['-c', 'tools.update_plan.enabled=true', '-c', 'model_reasoning_summary="auto"'],
        ...(order.isUnattended ? await unattendedArguments(may) : []),
        ...(access ? providerArguments(access) : []),
        ...toolServers.flatMap((server) => serverArguments(server, may)),
      ],
      folder,
      env: access ? { [KEY_VARIABLE]: access.apiKey ?? 'none' } : {},
    },
    () => (questions.isWaiting() ? 'user' : events.isWorking() ? 'command' : 'model'),
  );

  /** The items that a question can be about, as they were when they started. */
  const items = new Map<unknown, Message>();
  let threadId: unknown;
  let turnId: unknown;
  let offlineSince: number | undefined;
  // Stays undefined when the program ends without telling an outcome; the reason is then read from
  // how it ended.
  let end: AgentEnd | typeof UNKNOWN_SESSION | undefined;

  // Before the answer to request 3 there is no turn id, so the program is stopped without an
  // interrupt.
  function stop(): void {
    questions.withdrawAll();
    const params = { threadId, turnId };
    program.stop(turnId ? { id: 4, method: 'turn/interrupt', params } : undefined);
  }
  signal.addEventListener('abort', stop, { once: true });

  async function answer(id: unknown, method: unknown, params: Message): Promise<void> {
    // The request may lack the changed paths, which were told when the item started. An unknown
    // item falls back to the request itself.
    const item = items.get(params.itemId) ?? params;
    const isEdit = method === 'item/fileChange/requestApproval';
    if (!isEdit && method !== 'item/commandExecution/requestApproval') {
      // -32601 is the JSON-RPC code for an unknown method.
      program.send({ id, error: { code: -32601, message: 'This client cannot do that.' } });
      return;
    }
    const paths = changedPaths(item);
    // A command that asks wants to leave the sandbox. Marked as not sandboxed, it is not covered
    // by the right to run freely in `mayAct`.
    const action: AgentAction = isEdit
      ? { kind: 'edit', paths }
      : { kind: 'run', isSandboxed: false };
    const detail = isEdit ? paths.join('\n') : commandOf(params);
    // Questions are kept under the id as text, the form that `withdraw` gets too. The reply below
    // uses the id unchanged.
    const verdict = await questions.decide(String(id), action, isEdit ? 'Edit' : 'Bash', detail);
    if (verdict) program.send({ id, result: { decision: verdict.allowed ? 'accept' : 'decline' } });
  }

  /** The conversation is opened in three steps, each with the answer to the one before. */
  function goOn(id: unknown, result: Message): AgentEvent[] {
    if (id === 1) {
      const model = modelId ? { model: modelId } : {};
      const params = { cwd: folder, ...rightsFor(order), ...model };
      program.send({ method: 'initialized' });
      // Instructions go along with a new thread only. Without the right to read, they become the
      // base instructions and the thread is ephemeral.
      program.send(
        resume
          ? { id: 2, method: 'thread/resume', params: { threadId: resume, ...params } }
          : {
              id: 2,
              method: 'thread/start',
              params: {
                ...params,
                ...(may.read === false
                  ? { ephemeral: true, baseInstructions: instructions }
                  : { developerInstructions: instructions }),
              },
            },
      );
      // An order with its own access does not need the sign-in. The id is a word, so the answer
      // stays apart from the numbered steps.
      if (!access) program.send({ id: 'account', method: 'account/read', params: {} });
    }
    if (id === 'account' && result.account === null && result.requiresOpenaiAuth) {
      end = failed('auth-missing', `${NAME} is not signed in.`);
      program.stop();
    }
    if (id === 3) turnId = recordOf(result.turn).id;
    if (id !== 2) return [];
    threadId = recordOf(result.thread).id;
    // Must come before `turn/start`, so that `events` knows its thread when the first messages of
    // the turn arrive.
    events.begin(threadId);
    const params = {
      threadId,
      input: inputOf(prompt),
      ...(parameters.effort && { effort: parameters.effort }),
      ...(may.edit && may.network && !may.isTrusted && { sandboxPolicy: NETWORK }),
    };
    program.send({ id: 3, method: 'turn/start', params });
    return [{ kind: 'session', id: String(threadId) }];
  }

  function failedRequest(id: unknown, error: Message): void {
    const text = String(error.message);
    // Counts only for the request that resumes. The same words in the answer to request 3 are an
    // ordinary failure.
    if (id === 2 && resume && /no rollout found|not found/.test(text)) end = UNKNOWN_SESSION;
    else if (id === 'account' || id === 4) return;
    else if (text.includes('unknown variant')) {
      end = failed('cli-outdated', `This version of ${NAME} is too old. Please update it.`);
    } else end = failed('unknown', text);
    program.finish();
  }

  function ended(turn: Message): void {
    // Another status, such as that of an interrupted turn, leaves `end` unset, and the code after
    // the loop decides.
    if (turn.status === 'completed') end = { success: true };
    else if (turn.status === 'failed') end = failureOfTurn(recordOf(turn.error));
    // Commands can outlive their turn, but not the program.
    program.finish();
  }

  try {
    const clientInfo = { name: 'brenvik', title: 'Brenvik', version: '1.0.0' };
    program.send({ id: 1, method: 'initialize', params: { clientInfo, capabilities: null } });
    // A signal that was aborted during the waits above fires no event for the new listener.
    if (signal.aborted) stop();
    for await (const message of program.messages) {
      const { id, method } = message;
      const params = recordOf(message.params);
      // No method means an answer to one of our requests, a method with an id a request of the
      // program, and a method alone a notice.
      if (method === undefined) {
        if (message.error) failedRequest(id, recordOf(message.error));
        else yield* goOn(id, recordOf(message.result));
        continue;
      }
      if (id !== undefined) {
        // Not awaited: the loop must read on while the user thinks, or it would miss that the
        // question was resolved or the turn ended.
        void answer(id, method, params);
        continue;
      }
      if (method === 'item/started') items.set(recordOf(params.item).id, recordOf(params.item));
      if (method === 'serverRequest/resolved') questions.withdraw(String(params.requestId));
      yield* events.read(method, params);
      if (method === 'turn/completed' && events.isOwn(params)) ended(recordOf(params.turn));
      if (method !== 'error') {
        if (String(method).startsWith('item/')) offlineSince = undefined;
      } else if (params.willRetry && isOffline(recordOf(params.error))) {
        // Keeps the time of the first failure. With failures at 0, 12 and 31 seconds, the third
        // exceeds the limit; an `item/` notice in between starts the count afresh.
        offlineSince ??= performance.now();
        if (performance.now() - offlineSince > OFFLINE_MS) {
          end = failed('network', 'The model cannot be reached.');
          stop();
        }
      }
    }
    const left = await program.ended;
    // A turn that succeeded stays a success even if the stop came late. Other failures give way to
    // `CANCELLED`, as the stop may have caused them.
    if (end && (end === UNKNOWN_SESSION || end.success)) return end;
    if (signal.aborted) return CANCELLED;
    return end ?? failureOfProgram(NAME, left);
  } finally {
    // Runs also when the reader leaves early or something throws, and waits until the program is
    // gone.
    signal.removeEventListener('abort', stop);
    questions.withdrawAll();
    program.stop();
    await program.ended;
  }
}

export async function* runCodex(order: AgentOrder): AgentRun {
  // Goes round at most twice, since `UNKNOWN_SESSION` needs a `resume` and the second attempt has
  // none.
  for (let resume = order.resume; ; resume = undefined) {
    const end = yield* runTurn(order, resume);
    if (end !== UNKNOWN_SESSION) return end;
  }
}
