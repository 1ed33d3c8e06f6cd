/*
 * Checks which texts are read as a record and which come back unchanged, spaces included.
 */
import { expect, test } from 'vitest';
import { parseAgentSay } from './parseAgentSay';

/**
 * One line is left of this: `null` and "rest" are not records, and the empty note and the list of
 * tags are not printed.
 */
const fenced = `\`\`\`json
{"reply": " Done ", "actions": [{"type": "open_ticket", "title": "Sort the list", "files": 2, "note": "", "tags": ["a"]}, null, "rest"]}
\`\`\``;

test.each([
  ['a fenced record', fenced, 'Done', ['open ticket: Sort the list · 2']],
  ['an action without a type', '{"actions": [{"count": 3}]}', '', ['action: 3']],
  ['a long action', `{"actions": [{"type": "${'x'.repeat(400)}"}]}`, '', ['x'.repeat(300)]],
  ['empty actions', '{"actions": []}', '', []],
  ['broken JSON', '{"reply": "Done"', '{"reply": "Done"', []],
  ['another record', ' {"name": "garden"} ', ' {"name": "garden"} ', []],
  ['plain words', 'Sorted by name.', 'Sorted by name.', []],
])('reads %s', (_case, text, reply, actions) =>
  expect(parseAgentSay(text)).toEqual({ reply, actions }),
);
