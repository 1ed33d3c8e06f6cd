import { programName } from './processes';

/** Agent command-line tools, by the names under which they run. */
const TOOLS: Readonly<Record<string, string>> = {
  antigravity: 'antigravity',
  claude: 'claude',
  codex: 'codex',
  copilot: 'copilot',
  'cursor-agent': 'cursor',
  gemini: 'gemini',
  grok: 'grok',
  kimi: 'kimi',
  qwen: 'qwen',
};
const INTERPRETERS = /^(node|bun|deno|python[\d.]*|ruby|sh|bash|zsh|env)$/;

/** Tools written as scripts show as their interpreter: "node /usr/bin/codex --resume". */
export function agentToolOf(command: readonly string[]): string | undefined {
  const [program = '', ...rest] = command;
  const name = programName(program);
  if (!INTERPRETERS.test(name)) return TOOLS[name];
  const script = rest.find((argument) => !argument.startsWith('-'));
  return script === undefined ? undefined : TOOLS[programName(script)];
}

/**
 * The task in a window title: agents put a mark before it that turns while they work, and their own name while there
 * is no task. Before them, many shells put the command there.
 */
export function taskOfTitle(title: string, tool: string, command = ''): string | undefined {
  const task = title.replace(/^[^\p{L}\p{N}"'(<[/~]+/u, '').trim();
  const isName = task.toLowerCase().startsWith(tool) && task.split(/\s+/).length <= 2;
  const isCommand = command !== '' && (task.includes(command) || command.includes(task));
  return task === '' || isName || isCommand ? undefined : task;
}
