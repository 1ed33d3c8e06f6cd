// Stands in for the Claude Code program. It talks for about two seconds, changes files, and leaves a command behind that
// goes on writing.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';

const print = (message) => process.stdout.write(`${JSON.stringify(message)}\n`);
const stream = (event) => print({ type: 'stream_event', event, parent_tool_use_id: null });

await once(process.stdin, 'data');
print({ type: 'system', subtype: 'init', session_id: 'made-up' });
stream({ type: 'message_start', message: { usage: { input_tokens: 900 } } });
stream({ type: 'content_block_start', index: 0, content_block: { type: 'text' } });
for (let word = 1; word <= 60; word += 1) {
  stream({
    type: 'content_block_delta',
    index: 0,
    delta: { type: 'text_delta', text: `${word} ` },
  });
  if (word === 20)
    spawn('sh', ['-c', 'while :; do date >> beat.log; sleep 0.05; done'], { detached: true });
  if (word % 10 === 0) appendFileSync('notes.md', `${word} beans\n`);
  await pause(25);
}
stream({ type: 'message_stop' });
print({ type: 'result', subtype: 'success', is_error: false, result: 'Done.' });
process.exit(0);
