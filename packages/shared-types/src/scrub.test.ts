import { expect, test } from 'vitest';
import { scrub } from './scrub';

test.each([
  ['the key sk-abcdefghijklmnop1234 was refused', 'the key <secret> was refused'],
  ['Authorization: Bearer abc.def-ghi123', 'Authorization: <secret>'],
  ['curl -H "x: bearer abcdefgh12345"', 'curl -H "x: bearer <secret>"'],
  ['{"apiKey":"abcd1234","port":80}', '{"apiKey":"<secret>","port":80}'],
  ['PASSWORD=hunter22 npm start', 'PASSWORD=<secret> npm start'],
  [`-----BEGIN PRIVATE KEY-----\nAAAA\n-----END PRIVATE KEY-----\nnext`, '<secret>\nnext'],
  ['Unexpected token < in JSON at position 0', 'Unexpected token < in JSON at position 0'],
  ['the task-manager-of-the-harbour runs', 'the task-manager-of-the-harbour runs'],
])('%j is told as %j', (text, told) => expect(scrub(text).text).toBe(told));
