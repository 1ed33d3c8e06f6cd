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
const [{ run }, ...steps] = text
  .replaceAll('/home/dev/project', folder)
  .split('\n')
  .filter(Boolean)
  .map((line) => JSON.parse(line));
appendFileSync('told.jsonl', `${JSON.stringify({ args: process.argv.slice(2) })}\n`);

const input = createInterface({ input: process.stdin });
const lines = input[Symbol.asyncIterator]();
const print = (text) => new Promise((done) => process.stdout.write(text, done));

/** The next message to the program. Recordings hold no question about the account. */
async function heard() {
  const next = await lines.next();
  return next.value?.includes('"account/read"') ? heard() : next;
}

/** Questions about models and settings, and later prompts, are not part of a turn. */
let prompts = 0;
function isPartOfTurn({ type, request }) {
  if (type === 'control_request') return request.subtype === 'interrupt';
  if (type === 'user') prompts += 1;
  return prompts <= 1;
}

for (const step of steps) {
  if (step.in && isPartOfTurn(step.in)) {
    const { value, done } = await heard();
    if (done) break;
    appendFileSync('told.jsonl', `${value}\n`);
  } else if (step.out) {
    await print(`${JSON.stringify(step.out)}\n`);
  } else if (step.exit) {
    const { code, signal, stderr } = step.exit;
    process.stderr.write(stderr);
    if (signal) process.kill(process.pid, signal);
    // Without an error of its own, the program ends when nothing more can come.
    if (!run.args.includes('--resume') || code === 0) while (!(await lines.next()).done);
    process.exitCode = code;
  }
}
input.close();
