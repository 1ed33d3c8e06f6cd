/*
 * Runs one order with the Claude Code program and yields its events until the turn has an end. The
 * rights of the order become arguments and environment, the prompt goes in as a JSON message, and
 * the messages that come back are translated by `createClaudeEvents`. Requests to use a tool are
 * answered on the same connection while reading goes on. A session that the program no longer
 * knows leads to a second run without it.
 */
import { randomUUID } from 'node:crypto';
import type {
  AgentEnd,
  AgentEvent,
  AgentOrder,
  AgentRights,
  AgentRun,
  ToolServer,
} from '../agentOrder';
import { CANCELLED, failed, failureOfProgram } from '../failures';
import type { Verdict } from '../mayAct';
import { type Message, type ProgramCall, recordOf, startProgram } from '../program/startProgram';
import { type Prompt, promptOf } from '../prompt';
import { createQuestions } from '../questions';
import { hasSandbox, sandboxedLine } from '../sandbox';
import { createClaudeEvents } from './claudeEvents';
import { failureOfResult } from './claudeFailure';
import { actionOf, detailOf, toolName, UNUSED_TOOLS } from './claudeTools';

const NAME = 'Claude Code';
/** With a wrong key, the program would go on trying for minutes. */
const MOST_REFUSALS = 3;
/**
 * Never leaves `runClaude`: it only asks its loop for a fresh start.
 */
const UNKNOWN_SESSION = 'unknown-session';

/** The mode for edits also deletes files without a question, so all questions are answered here. */
function toolArguments({ may, isUnattended }: AgentOrder): readonly string[] {
  const { edit, run, read, web } = may;
  const bare = ['--strict-mcp-config', '--setting-sources', ''];
  const own = isUnattended ? bare : [];
  // Checked first, so without the right to read, the other rights no longer count.
  if (read === false) {
    return ['--tools', '', ...bare, '--no-session-persistence'];
  }
  // In the default mode the program asks before it acts, and these questions arrive as
  // `can_use_tool` requests in `runTurn`.
  if (edit || run !== 'never' || web) {
    return ['--permission-mode', 'default', '--disallowedTools', UNUSED_TOOLS.join(','), ...own];
  }
  const reading = ['--permission-mode', 'dontAsk', '--tools', 'Read,Glob,Grep'];
  // `bare` already holds the strict flag, so both branches pass it once. Only the setting sources
  // differ.
  return [...reading, ...(isUnattended ? bare : ['--strict-mcp-config'])];
}

function serverArguments(servers: readonly ToolServer[], { edit }: AgentRights): string[] {
  if (servers.length === 0) return [];
  // `name` and `readingTools` are taken out here, so that only the rest of the record reaches the
  // configuration.
  const calls = servers.map(({ name, readingTools, ...call }) => [
    name,
    { type: 'stdio', ...call },
  ]);
  // What is listed here runs without a question. For a server "notes" with the reading tool
  // "find", the right to edit gives "mcp__notes", which covers the whole server; without it only
  // "mcp__notes__find" is listed.
  const allowed = servers.flatMap(({ name, readingTools }) =>
    edit ? [`mcp__${name}`] : readingTools.map((tool) => `mcp__${name}__${tool}`),
  );
  const config = JSON.stringify({ mcpServers: Object.fromEntries(calls) });
  return ['--mcp-config', config, '--allowedTools', allowed.join(',')];
}

/**
 * `resume` is passed apart from the order, because the second try must leave out the session that
 * the order still names.
 */
function argumentsFor(order: AgentOrder, resume: string | undefined): string[] {
  const { may, modelId, parameters, toolServers = [] } = order;
  const instructions = [order.instructions, order.knowledge].filter(Boolean).join('\n\n');
  // A text needs nothing of what the program tells an agent.
  const system = may.read === false ? '--system-prompt' : '--append-system-prompt';
  return [
    ...['-p', '--input-format', 'stream-json', '--output-format', 'stream-json', '--verbose'],
    ...['--include-partial-messages', '--permission-prompt-tool', 'stdio'],
    ...toolArguments(order),
    ...(order.reads ?? []).flatMap((folder) => ['--add-dir', folder]),
    ...serverArguments(toolServers, may),
    ...(modelId ? ['--model', modelId] : []),
    ...(parameters.effort ? ['--effort', String(parameters.effort)] : []),
    ...(instructions ? [system, instructions] : []),
    ...(order.mostUsd ? ['--max-budget-usd', String(order.mostUsd)] : []),
    ...(resume ? ['--resume', resume] : []),
  ];
}

function claudeEnvironment({ providerId, access }: AgentOrder): Record<string, string> {
  const { apiKey, url } = access ?? {};
  const isZai = providerId === 'zai';
  // An address in the order wins over the default for Z.ai. With neither, the variable stays unset
  // and the program uses its own.
  const address = url ?? (isZai ? 'https://api.z.ai/api/anthropic' : undefined);
  return {
    // A sub-agent in the background would go on after the end of the turn.
    CLAUDE_CODE_DISABLE_BACKGROUND_TASKS: '1',
    CLAUDE_CODE_ENABLE_TODO_TOOLS: '1',
    DISABLE_AUTOUPDATER: '1',
    ...(address && { ANTHROPIC_BASE_URL: address }),
    ...(apiKey && { [isZai ? 'ANTHROPIC_AUTH_TOKEN' : 'ANTHROPIC_API_KEY']: apiKey }),
  };
}

function userMessage({ text, pictures }: Prompt): object {
  const images = pictures.map(({ mimeType, base64 }) => ({
    type: 'image',
    source: { type: 'base64', media_type: mimeType, data: base64 },
  }));
  // Without pictures the content is the plain string, otherwise a list with the pictures before
  // the text.
  const content = images.length > 0 ? [...images, { type: 'text', text }] : text;
  return {
    type: 'user',
    message: { role: 'user', content },
    parent_tool_use_id: null,
    session_id: '',
  };
}

/**
 * One life of the program, from its start to its end. The events are yielded on the way, and the
 * return value is the outcome.
 */
async function* runTurn(
  order: AgentOrder,
  resume: string | undefined,
): AsyncGenerator<AgentEvent, AgentEnd | typeof UNKNOWN_SESSION, void> {
  const { folder, signal, may } = order;
  const events = createClaudeEvents(folder);
  const questions = createQuestions(order);
  // A resumed session already holds the earlier messages, so only then the prompt is the newest
  // one alone.
  const prompt = await promptOf(order.messages, resume !== undefined);
  const env = claudeEnvironment(order);
  const call: ProgramCall = { command: 'claude', args: argumentsFor(order, resume), folder, env };
  // Answers what the turn is waiting for at the moment of the call. An open question to the user
  // counts before a running command.
  const program = await startProgram(call, () => {
    if (questions.isWaiting()) return 'user';
    return events.isWorking() ? 'command' : 'model';
  });

  /** The program has no sandbox that works everywhere, and hands its key on. So the command itself is changed. */
  async function safeCommand(command: string, isSandboxed: boolean): Promise<string> {
    if (isSandboxed) return sandboxedLine(command, { folder, ...may });
    // Finds the variables by their value, so it fits both providers. With a Z.ai key, `ls` becomes
    // `unset ANTHROPIC_AUTH_TOKEN; ls`.
    const secrets = Object.keys(env).filter((name) => env[name] === order.access?.apiKey);
    return secrets.length > 0 ? `unset ${secrets.join(' ')}; ${command}` : command;
  }

  // Decides one request and sends the answer under the same `id`. Several of these can be pending
  // at once.
  async function answer(id: string, request: Message): Promise<void> {
    const name = String(request.tool_name);
    const input = recordOf(request.input);
    const command =
      name === 'Bash' && typeof input.command === 'string' ? input.command : undefined;
    // Commands that nobody is asked about run in the sandbox.
    const isSandboxed =
      command !== undefined && may.run === 'freely' && !may.isTrusted && (await hasSandbox());
    const action = actionOf(name, input, isSandboxed);
    const detail = detailOf(folder, input) ?? '';
    const verdict: Verdict | undefined = UNUSED_TOOLS.includes(name)
      ? { allowed: false, reason: 'Not available here. Put it into your reply.' }
      : await questions.decide(id, action, toolName(name), detail);
    // Without a verdict nothing is sent and the request stays unanswered.
    if (!verdict) return;
    const safe = command && (await safeCommand(command, isSandboxed));
    // `updatedInput` is sent only when the command was changed, and then repeats the other fields
    // of the input. For tools other than Bash both values are undefined, so the input stays as it
    // is.
    const response = verdict.allowed
      ? {
          behavior: 'allow',
          ...(safe !== command && { updatedInput: { ...input, command: safe } }),
        }
      : { behavior: 'deny', message: verdict.reason };
    program.send({
      type: 'control_response',
      response: { subtype: 'success', request_id: id, response },
    });
  }

  // Open questions are withdrawn first, then the program is asked to interrupt the turn.
  const stop = () => {
    questions.withdrawAll();
    const request = { subtype: 'interrupt' };
    program.stop({ type: 'control_request', request_id: randomUUID(), request });
  };
  signal.addEventListener('abort', stop, { once: true });
  // A signal that was aborted during the awaits above no longer fires its event, so it is checked
  // by hand.
  if (signal.aborted) stop();

  let result: Message | undefined;
  let complaint: unknown;
  let refusals = 0;
  try {
    program.send(userMessage(prompt));
    for await (const message of program.messages) {
      yield* events.read(message);
      const { type, subtype } = message;
      const id = String(message.request_id);
      if (type === 'control_request') {
        const request = recordOf(message.request);
        // Not awaited on purpose: the loop must go on reading while the user decides, or the
        // cancel request below could not arrive in time.
        if (request.subtype === 'can_use_tool') void answer(id, request);
      } else if (type === 'control_cancel_request') {
        questions.withdraw(id);
      } else if (type === 'assistant') {
        // Overwritten by each assistant message, so one without an error clears an earlier
        // complaint.
        complaint = message.error;
      } else if (subtype === 'api_retry' && message.error_status === 401) {
        refusals += 1;
        // `===` makes the third refusal stop the program once, not again at a fourth.
        if (refusals === MOST_REFUSALS) program.stop();
      } else if (type === 'result') {
        result = message;
        yield* events.cost(message, resume === undefined ? 0 : order.resumedUsd);
        program.finish();
      }
    }
    const end = await program.ended;
    // Success is checked before the signal, so a stop that comes after a good result does not turn
    // it into a cancelled turn.
    if (result?.is_error === false) return { success: true };
    if (signal.aborted) return CANCELLED;
    if (refusals >= MOST_REFUSALS) return failed('auth-expired', `${NAME} refused the key.`);
    // No result at all means that the program ended by itself, for example because it was killed.
    if (!result) return failureOfProgram(NAME, end);
    const isUnknown = result.startup_failure_reason === 'resume_target_not_found';
    // Only a try that had a session may ask for another one. This keeps the loop in `runClaude`
    // from going round forever.
    if (isUnknown && resume !== undefined) return UNKNOWN_SESSION;
    return failureOfResult(result, complaint);
  } finally {
    // Also reached when the reader of the events leaves early or an error is thrown, so the
    // program does not outlive the turn.
    signal.removeEventListener('abort', stop);
    questions.withdrawAll();
    program.stop();
    await program.ended;
  }
}

/** Works with the Claude Code program, also for models of Z.ai, which offer the same interface. */
export async function* runClaude(order: AgentOrder): AgentRun {
  // Without a key, the program would send the user's sign-in at Anthropic to Z.ai.
  if (order.providerId === 'zai' && !order.access?.apiKey) {
    return failed('auth-missing', 'No key for GLM is stored.');
  }
  // Two rounds at most: the second has no session and so cannot return `UNKNOWN_SESSION`.
  for (let resume = order.resume; ; resume = undefined) {
    const end = yield* runTurn(order, resume);
    if (end !== UNKNOWN_SESSION) return end;
  }
}
