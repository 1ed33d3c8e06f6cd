// Stands in for the Claude Code program and misbehaves as its prompt says.
import { writeFileSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { setTimeout as pause } from 'node:timers/promises';

const key = process.env.ANTHROPIC_API_KEY ?? '';
const print = (message) => process.stdout.write(`${JSON.stringify(message)}\n`);
const stream = (event) => print({ type: 'stream_event', event, parent_tool_use_id: null });
const say = (text) =>
  stream({ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text } });
const call = (id, name, input) =>
  print({ type: 'assistant', message: { id, content: [{ type: 'tool_use', id, name, input }] } });
const result = (id, content) =>
  print({
    type: 'user',
    message: { content: [{ type: 'tool_result', tool_use_id: id, content }] },
  });
function ask(id, tool_name, input) {
  call(id, tool_name, input);
  print({
    type: 'control_request',
    request_id: id,
    request: { subtype: 'can_use_tool', tool_name, input },
  });
}
function end(more = {}) {
  print({ type: 'result', subtype: 'success', is_error: false, result: '', ...more });
  process.exit();
}

const lines = createInterface({ input: process.stdin })[Symbol.asyncIterator]();
const next = async () => JSON.parse((await lines.next()).value ?? '{}');
/** The verdicts on that many questions, by their ids. */
async function verdicts(count) {
  const told = {};
  while (Object.keys(told).length < count) {
    const { type, response } = await next();
    if (type === 'control_response') told[response.request_id] = response.response.behavior;
  }
  return told;
}

const BEHAVIOURS = {
  async hangs() {
    process.on('SIGTERM', () => {});
    setInterval(() => {}, 1000);
    await new Promise(() => {});
  },
  async floods() {
    for (;;) {
      for (let line = 0; line < 100; line += 1)
        say('beans and peas and beans and peas '.repeat(10));
      await pause(0);
    }
  },
  async 'calls tools without end'() {
    for (let number = 0; ; number += 1) {
      call(`call-${number}`, 'Read', { file_path: 'notes.md' });
      result(`call-${number}`, 'water');
      if (number % 100 === 0) await pause(0);
    }
  },
  'writes half a line'() {
    process.stdout.write('{"type":"stream_event","event":{"type":"content_bl', () =>
      process.exit(),
    );
  },
  async 'asks ten questions at once'() {
    const ids = Array.from({ length: 10 }, (_, number) => `question-${number}`);
    for (const id of ids) ask(id, 'Bash', { command: `echo ${id}` });
    const told = await verdicts(ids.length);
    say(ids.map((id) => told[id]).join(' '));
    end();
  },
  async 'edits outside its folder'() {
    const file_path = `${process.cwd()}/../outside.md`;
    ask('outside', 'Write', { file_path, content: 'mine' });
    const { outside } = await verdicts(1);
    if (outside === 'allow') writeFileSync(file_path, 'mine');
    say(outside);
    end();
  },
  'is signed out'() {
    const content = [{ type: 'text', text: 'Please run /login' }];
    print({
      type: 'assistant',
      error: 'authentication_failed',
      message: { model: '<synthetic>', content },
    });
    end({ is_error: true, api_error_status: 401, result: 'Please run /login' });
  },
  async 'tells its key'() {
    say(`${process.argv.join(' ').includes(key)} `);
    for (const letter of `${key} `) say(letter);
    call('env', 'Bash', { command: `echo ${key}` });
    result('env', `KEY=${key}`);
    process.stderr.write(`No access with ${key}\n`, () => process.exit(1));
  },
};

const { message } = await next();
stream({ type: 'message_start', message: { usage: { input_tokens: 900 } } });
stream({ type: 'content_block_start', index: 0, content_block: { type: 'text' } });
say('I begin. ');
await BEHAVIOURS[message.content]();
