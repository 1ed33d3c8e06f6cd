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

/** A tool that is a script runs under the name of its interpreter: "node /usr/bin/codex --resume". */
export function agentToolOf(command: readonly string[]): string | undefined {
  const [program = '', ...rest] = command;
  const name = programName(program);
  if (!INTERPRETERS.test(name)) return TOOLS[name];
  const script = rest.find((argument) => !argument.startsWith('-'));
  return script === undefined ? undefined : TOOLS[programName(script)];
}

/**
 * The task that an agent names in the window title. Agents put a sign before it that turns while they work. While they
 * have no task, the title is their own name, or the command that the shell has put there.
 */
export function taskOfTitle(title: string, tool: string, command = ''): string | undefined {
  const task = title.replace(/^[^\p{L}\p{N}"'(<[/~]+/u, '').trim();
  const isName = task.toLowerCase().startsWith(tool) && task.split(/\s+/).length <= 2;
  const isCommand = command !== '' && (task.includes(command) || command.includes(task));
  return task === '' || isName || isCommand ? undefined : task;
}
