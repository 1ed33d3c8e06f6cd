// Plays recordings of agent programs: `recording-1.jsonl` in the folder where it is started, at the next start
// `recording-2.jsonl`. It prints what the program printed, waits for what it was told in between, and writes what it is
// told now to `told.jsonl`.
import { appendFileSync, existsSync, readFileSync } from 'node:fs';
import { createInterface } from 'node:readline';

const folder = process.cwd();
const starts = existsSync('told.jsonl')
  ? readFileSync('told.jsonl', 'utf8').match(/^{"args"/gm).length
  : 0;
const text = readFileSync(`recording-${starts + 1}.jsonl`, 'utf8');
const [{ run }, ...recorded] = text
  .replaceAll('/home/dev/project', folder)
  .split('\n')
  .filter(Boolean)
  .map((line) => JSON.parse(line));
appendFileSync('told.jsonl', `${JSON.stringify({ args: process.argv.slice(2) })}\n`);

/** Programs of the Agent Client Protocol are told their mode and model as it suits, and number what they are told. */
const isChoice = ({ method } = {}) => /set_(mode|model|config_option)$/.test(method);
const choices = recorded.filter((step) => isChoice(step.in)).map((step) => step.in.id);
const steps = recorded.filter(
  ({ in: told, out }) =>
    !isChoice(told) && !(out && out.method === undefined && choices.includes(out.id)),
);
const ids = new Map();

const input = createInterface({ input: process.stdin });
const lines = input[Symbol.asyncIterator]();
const print = (text) => new Promise((done) => process.stdout.write(text, done));

/** The next message to the program. Recordings hold no question about the account. */
async function heard() {
  const next = await lines.next();
  const message = next.done ? {} : JSON.parse(next.value);
  if (isChoice(message)) {
    appendFileSync('told.jsonl', `${next.value}\n`);
    await print(`${JSON.stringify({ id: message.id, result: {} })}\n`);
  }
  return message.method === 'account/read' || isChoice(message) ? heard() : next;
}

/** Questions about models and settings, and later prompts, are not part of a turn. */
let prompts = 0;
function isPartOfTurn({ type, request }) {
  if (type === 'control_request') return request.subtype === 'interrupt';
  if (type === 'user') prompts += 1;
  return prompts <= 1;
}

/** A later prompt gets a short answer. */
async function answerRest() {
  for (;;) {
    const { value, done } = await heard();
    if (done) return;
    const { id, method } = JSON.parse(value);
    if (method !== 'session/prompt') continue;
    appendFileSync('told.jsonl', `${value}\n`);
    const update = { sessionUpdate: 'agent_message_chunk', content: { text: 'I go on.' } };
    await print(`${JSON.stringify({ method: 'session/update', params: { update } })}\n`);
    await print(`${JSON.stringify({ id, result: { stopReason: 'end_turn' } })}\n`);
  }
}

for (const step of steps) {
  if (step.in && isPartOfTurn(step.in)) {
    const { value, done } = await heard();
    if (done) break;
    appendFileSync('told.jsonl', `${value}\n`);
    if (step.in.method) ids.set(step.in.id, JSON.parse(value).id);
  } else if (step.out) {
    const { id, method } = step.out;
    const out = method === undefined && ids.has(id) ? { ...step.out, id: ids.get(id) } : step.out;
    await print(`${JSON.stringify(out)}\n`);
  } else if (step.exit) {
    const { code, signal, stderr } = step.exit;
    process.stderr.write(stderr);
    if (signal) process.kill(process.pid, signal);
    // Without an error of its own, the program ends when nothing more can come.
    if (!run.args.includes('--resume') || code === 0) await answerRest();
    process.exitCode = code;
  }
}
input.close();
