import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { MemoryCliStatus } from '@brenvik/shared-types';
import { writeFileWholeSync } from '@brenvik/state';
import { applyEdits, modify, type ParseError, parseTree } from 'jsonc-parser';
import { TOOL_SERVER, type ToolServerCall } from './toolServer';

/** Adds our entry to the text of a file, or takes it out. Everything else in the text stays byte by byte. */
type Change = (text: string, call: ToolServerCall | undefined) => string;

const SERVERS = 'mcpServers';

function changeClaude(text: string, call: ToolServerCall | undefined): string {
  const faults: ParseError[] = [];
  const tree = parseTree(text || '{}', faults, { disallowComments: true });
  if (faults.length > 0 || tree?.type !== 'object') throw new Error('it is no valid JSON.');
  const indent = /^\{\s*?\n([ \t]+)/.exec(text)?.[1] ?? '  ';
  // A file of one line would be written anew as many.
  const formattingOptions =
    text.trim().includes('\n') || !text
      ? {
          insertSpaces: !indent.startsWith('\t'),
          tabSize: indent.length,
          eol: text.includes('\r\n') ? '\r\n' : '\n',
        }
      : undefined;
  const set = (before: string, path: string[], value: unknown) =>
    applyEdits(before, modify(before, path, value, { formattingOptions }));
  if (call) return set(text || '{}', [SERVERS, TOOL_SERVER], { type: 'stdio', ...call });
  if (!claudeServers(text).includes(TOOL_SERVER)) return text;
  const without = set(text, [SERVERS, TOOL_SERVER], undefined);
  return claudeServers(without).length > 0 ? without : set(without, [SERVERS], undefined);
}
function claudeServers(text: string): string[] {
  try {
    return Object.keys(JSON.parse(text)[SERVERS] ?? {});
  } catch {
    return [];
  }
}

const TABLE = new RegExp(
  // The table, those inside it, and the empty line that we put before it.
  `(?:^|\\n)\\[mcp_servers\\.(?:"${TOOL_SERVER}"|${TOOL_SERVER})(?:\\.[^\\]\\n]*)?\\][^\\n]*\\n?(?:(?!\\s*(?:\\[|#|\\n|$)).*\\n?)*`,
  'gm',
);

function changeCodex(text: string, call: ToolServerCall | undefined): string {
  const without = text.replace(TABLE, '');
  if (!call) return without;
  // TOML forbids a table inside of a record that is written in one line.
  if (/^\s*mcp_servers\s*=/m.test(without)) {
    throw new Error('its "mcp_servers" is written in one line. Make it a table first.');
  }
  const lines = [
    `[mcp_servers.${TOOL_SERVER}]`,
    `command = ${JSON.stringify(call.command)}`,
    `args = ${JSON.stringify(call.args)}`,
    `env = { ${Object.entries(call.env)
      .map(([name, value]) => `${name} = ${JSON.stringify(value)}`)
      .join(', ')} }`,
  ];
  return `${endLine(without)}\n${lines.join('\n')}\n`;
}

const NOTE_START = `<!-- ${TOOL_SERVER} -->`;
const NOTE_END = `<!-- /${TOOL_SERVER} -->`;
const NOTE = `${NOTE_START}
## Project memory

The tools of "${TOOL_SERVER}" hold what earlier sessions learned about the project you work in. Search them before you begin (\`memory_search\`, \`memory_read\`). When you have learned something that later sessions should know, such as a decision with its reason, a trap or a convention, write it down (\`memory_write\`).
${NOTE_END}
`;
const WRITTEN_NOTE = new RegExp(`(?:^|\\n)${NOTE_START}[\\s\\S]*?${NOTE_END}\\n?`, 'g');

function changeGuide(text: string, call: ToolServerCall | undefined): string {
  const without = text.replace(WRITTEN_NOTE, '');
  return call ? `${endLine(without)}${without ? '\n' : ''}${NOTE}` : without;
}
const endLine = (text: string) => (text === '' || text.endsWith('\n') ? text : `${text}\n`);

const FILES: readonly (readonly [path: string, change: Change])[] = [
  ['.claude.json', changeClaude],
  ['.codex/config.toml', changeCodex],
  ['.claude/CLAUDE.md', changeGuide],
  ['.codex/AGENTS.md', changeGuide],
];

const textOf = (path: string) => (existsSync(path) ? readFileSync(path, 'utf8') : undefined);

/** The programs write these files, too, so a change starts again when the file has changed meanwhile. */
function changeFile(path: string, change: Change, call: ToolServerCall | undefined): void {
  for (;;) {
    const found = textOf(path);
    const text = change(found ?? '', call);
    if (text === (found ?? '')) return;
    // A file that held nothing else was made by us.
    if (!call && /^\s*(\{\s*\})?\s*$/.test(text)) {
      rmSync(path);
      return;
    }
    mkdirSync(dirname(path), { recursive: true });
    if (writeFileWholeSync(path, text, undefined, () => textOf(path) === found)) return;
  }
}

export function registrationStatus(home: string): MemoryCliStatus {
  const codex = textOf(join(home, '.codex/config.toml')) ?? '';
  return {
    claude: claudeServers(textOf(join(home, '.claude.json')) ?? '').includes(TOOL_SERVER),
    codex: codex.search(TABLE) >= 0,
  };
}

/** Offers the notes to the agents that the user starts in a terminal, or takes the offer back. */
export function changeRegistration(home: string, call: ToolServerCall | undefined): void {
  const changes = FILES.map(([name, change]) => ({ name, path: join(home, name), change }));
  // Nothing is written unless every file can be changed.
  for (const { name, path, change } of changes) {
    try {
      change(textOf(path) ?? '', call);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      throw new Error(`"~/${name}" was not changed: ${reason}`);
    }
  }
  for (const { path, change } of changes) changeFile(path, change, call);
}
