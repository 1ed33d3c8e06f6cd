/*
 * Tests that the memory tools can be entered into the files of two command line programs and taken
 * out again without a trace. Each case fills a temporary home folder with four files, changes the
 * registration there and compares the texts as a whole, so a single lost space or line end would
 * show.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { changeRegistration, registrationStatus } from './registration';

/**
 * The order counts: the texts of each case belong to these names by position.
 */
const NAMES = ['.claude.json', '.codex/config.toml', '.claude/CLAUDE.md', '.codex/AGENTS.md'];
const on = { claude: true, codex: true };
/**
 * The space and the quotes in the path check that values are escaped in both JSON and TOML.
 */
const call = { command: 'node', args: ['/a b/"tools".js'], env: { BRENVIK_STATE_DIR: '/state' } };
const off = { claude: false, codex: false };

function homeWith(texts: readonly (string | undefined)[]) {
  const home = temporaryFolder();
  const read = () =>
    NAMES.map((name) => {
      // A missing file reads as `undefined`, which keeps it apart from an empty one.
      const path = join(home, name);
      return existsSync(path) ? readFileSync(path, 'utf8') : undefined;
    });
  for (const [index, text] of texts.entries()) {
    const path = join(home, NAMES[index] ?? '');
    mkdirSync(dirname(path), { recursive: true });
    if (text !== undefined) writeFileSync(path, text);
  }
  return { home, read };
}

test.each([
  ['no files', [undefined, undefined, undefined, undefined]],
  [
    'the files of someone who uses both programs',
    [
      '{\n    "numStartups":   7,\n    "projects": { "/a": {"mcpServers": {}} },\n    "last": 1.0\n}\n',
      '# mine\nmodel = "gpt-5"  # fast\n\n[mcp_servers.other]\ncommand = "x"\n\n# tools\n[tools]\nweb = true\n',
      '# Rules\n\nBe kind.\n',
      'No tabs.\n',
    ],
  ],
  [
    'files with other servers, and with line ends of Windows',
    ['{"mcpServers":{"other":{"command":"x"}},"a":1}', 'a = 1\r\n', 'Hello.\r\n', ''],
  ],
])('registering changes nothing else, and is undone: %s', (_, texts) => {
  const { home, read } = homeWith(texts);
  changeRegistration(home, call);
  const registered = read();
  expect(registrationStatus(home)).toEqual(on);
  expect(JSON.parse(registered[0] ?? '').mcpServers['brenvik-memory']).toEqual({
    type: 'stdio',
    ...call,
  });
  for (const [index, text] of texts.entries()) {
    // In the last three files the entry is appended, so the old text must still be the beginning.
    // The JSON file gets it inside its object and is checked above.
    if (index > 0) expect(registered[index]?.startsWith(text ?? '')).toBe(true);
  }
  // Registering twice must not add a second entry.
  changeRegistration(home, call);
  expect(read()).toEqual(registered);

  changeRegistration(home, undefined);
  expect(registrationStatus(home)).toEqual(off);
  // An empty file counts as one that held nothing else, so it is gone afterwards, like those that
  // were never there.
  expect(read()).toEqual(texts.map((text) => text || undefined));
});

test.each([
  ['{ "a": 1, ', '', '"~/.claude.json" was not changed'],
  ['{}', 'mcp_servers = { a = { command = "x" } }\n', '"~/.codex/config.toml" was not changed'],
])('a file that cannot take the entry stops the whole registration', (json, toml, problem) => {
  const { home, read } = homeWith([json, toml]);
  expect(() => changeRegistration(home, call)).toThrow(problem);
  // In the second case the JSON could take the entry, yet it stays "{}" because the TOML file
  // cannot.
  expect(read()).toEqual([json, toml, undefined, undefined]);
});

test('what was added after the entry stays when the entry goes', () => {
  const { home, read } = homeWith([undefined, 'a = 1\n']);
  changeRegistration(home, call);
  const path = join(home, '.codex/config.toml');
  // A table inside of our entry goes with it, while the comment and the table after it stay.
  const own = '\n[mcp_servers.brenvik-memory.env]\nA = "b"\n';
  writeFileSync(path, `${readFileSync(path, 'utf8')}${own}\n# next\n[tools]\nweb = true\n`);
  changeRegistration(home, undefined);
  expect(read()[1]).toBe('a = 1\n\n# next\n[tools]\nweb = true\n');
});
