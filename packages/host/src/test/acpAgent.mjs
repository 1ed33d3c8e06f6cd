// A program that speaks the Agent Client Protocol, as it would be installed for Kimi or Cursor. A prompt in JSON is the list of its
// steps: [{ "say": "…" }, { "think": "…" }, { "run": "a command" }, { "write": ["a path", "a text"] }, { "print": "…" },
// { "exit": 1 }]. Other prompts get a greeting. It is signed in while there is a file "account" beside it, or with a key.
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';

/**
 * The folder comes from the path the script was started by, so a copy in another folder has its
 * own sign-in state.
 */
const account = join(dirname(process.argv[1]), 'account');
const isSignedIn = () => existsSync(account) || process.env.CURSOR_API_KEY === 'right-key-123';
const [, , command] = process.argv;
if (command === 'status') console.log(isSignedIn() ? 'Logged in' : 'Not logged in');
else if (command === 'logout') rmSync(account, { force: true });
else if (command === 'login') {
  console.error('Open the device login: https://www.kimi.com/device and enter code: ABCD-1234');
  // The file appears half a second after the code is printed, so a status call in between still
  // says "Not logged in". The pending timer keeps the process alive until then.
  setTimeout(() => writeFileSync(account, ''), 500).ref();
} else serve();

function serve() {
  const sessionId = 'session-1';
  // Maps the id of each request sent to the client to the function that resolves its promise.
  // Entries stay after the answer, and a second answer to the same id changes nothing because the
  // promise is already settled.
  const open = new Map();
  let lastId = 0;
  let isCancelled = false;
  const send = (message) =>
    process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`);
  // Resolves with what remains of the client's message, either `result` or `error`. It does not
  // reject on an error, so callers have to look for `error` themselves.
  const ask = (method, params) =>
    new Promise((resolve) => {
      lastId += 1;
      open.set(lastId, resolve);
      send({ id: lastId, method, params: { sessionId, ...params } });
    });
  const update = (sessionUpdate, fields) =>
    send({ method: 'session/update', params: { sessionId, update: { sessionUpdate, ...fields } } });

  async function run(toolCallId, command) {
    update('tool_call', { toolCallId, title: 'Bash', kind: 'execute', rawInput: { command } });
    const options = ['allow_once', 'reject_once'].map((kind) => ({ kind, optionId: kind }));
    const { result } = await ask('session/request_permission', {
      toolCall: { toolCallId, title: 'Bash' },
      options,
    });
    // Any choice but "allow_once" ends the step here, before a terminal exists.
    if (result.outcome.optionId !== 'allow_once') return { status: 'failed' };
    const made = await ask('terminal/create', { command: '/bin/sh', args: ['-c', command] });
    if (made.error) return { status: 'failed', rawOutput: made.error.message };
    const { terminalId } = made.result;
    // The terminal is tied to the call before the wait, so the client can show output while the
    // command runs. The exit code is not read: a command that ends with 1 is still "completed".
    update('tool_call_update', { toolCallId, content: [{ type: 'terminal', terminalId }] });
    await ask('terminal/wait_for_exit', { terminalId });
    await ask('terminal/release', { terminalId });
    return { status: 'completed' };
  }

  // The change is announced before the client is asked to write it. Its old text is empty even
  // when the file exists.
  async function write(toolCallId, [path, content]) {
    const diff = { type: 'diff', path, oldText: '', newText: content };
    update('tool_call', { toolCallId, title: 'Write', kind: 'edit', content: [diff] });
    const { error } = await ask('fs/write_text_file', { path, content });
    return error ? { status: 'failed', rawOutput: error.message } : { status: 'completed' };
  }

  // Steps run one after the other, and a step's place gives its call id: the third is "call-2".
  // The ids start again with the next prompt.
  async function follow(steps) {
    for (const [index, step] of steps.entries()) {
      const content = { type: 'text', text: step.say ?? step.think };
      const toolCallId = `call-${index}`;
      // A cancel takes effect between steps, so a command that already runs is waited for first.
      if (isCancelled) return;
      if (step.say) update('agent_message_chunk', { content });
      if (step.think) update('agent_thought_chunk', { content });
      if (step.print) process.stdout.write(step.print);
      if (step.exit !== undefined) process.exit(step.exit);
      if (step.run)
        update('tool_call_update', { toolCallId, ...(await run(toolCallId, step.run)) });
      if (step.write)
        update('tool_call_update', { toolCallId, ...(await write(toolCallId, step.write)) });
    }
  }

  const ANSWERS = {
    initialize: () => ({ protocolVersion: 1, agentCapabilities: { auth: { logout: {} } } }),
    'session/new': () => ({
      sessionId,
      configOptions: [
        {
          ...{ id: 'model', category: 'model', currentValue: 'k2' },
          options: ['k1', 'k2'].map((value) => ({ value, name: value.toUpperCase() })),
        },
      ],
    }),
    authenticate: () => ({}),
    // `rmSync` returns undefined, and JSON would then drop `result` from the answer, so an empty
    // object takes its place.
    logout: () => rmSync(account, { force: true }) ?? {},
    'session/set_config_option': () => ({}),
    async 'session/prompt'({ prompt }) {
      isCancelled = false;
      // What was said before can stand in front of it.
      const text = prompt.at(-1).text.split('\n').at(-1);
      // Steps must stand on one line, since only the last line is parsed: "Before", a line break
      // and [{"say":"Hi"}] give one step.
      await follow(text.startsWith('[') ? JSON.parse(text) : [{ say: 'Hello.' }]);
      return { stopReason: isCancelled ? 'cancelled' : 'end_turn' };
    },
  };
  // Readline does not wait for this async handler. While a prompt awaits permission or a terminal,
  // later lines still come in, and they carry the very answers it waits for.
  createInterface({ input: process.stdin }).on('line', async (line) => {
    const { id, method, params, ...answer } = JSON.parse(line);
    // A message without a method answers one of this program's own requests. An unknown id is
    // ignored.
    if (method === undefined) open.get(id)?.(answer);
    else if (method === 'session/cancel') isCancelled = true;
    else if (/^(authenticate|session\/new)$/.test(method) && !isSignedIn())
      send({ id, error: { code: -32000, message: 'Authentication required' } });
    else if (ANSWERS[method]) send({ id, result: await ANSWERS[method](params) });
    else send({ id, error: { code: -32601, message: 'Method not found' } });
  });
}
