import type { VerificationCheck } from '@brenvik/shared-types';

/** The program that starts an agent in a shell, by the agent's name. */
const AGENT_CLI_COMMANDS: Readonly<Record<string, string>> = {
  antigravity: 'antigravity',
  claude: 'claude',
  codex: 'codex',
  copilot: 'copilot',
  cursor: 'cursor-agent',
  gemini: 'gemini',
  grok: 'grok',
  kimi: 'kimi',
  qwen: 'qwen',
};

/** In a shell, a typed tab completes a name, and other control characters edit the line. */
const asLine = (text: string) => text.replace(/\r\n?/g, '\n').replace(/[^\n\P{Cc}]/gu, ' ');

export const commandLine = (command: string) => `${asLine(command)}\r`;

/** The task is one argument. bash, zsh and fish read a quote and a backslash outside of the quotes alike. */
export function agentCommand(cli: string | undefined, task: string): string {
  const name = cli && Object.hasOwn(AGENT_CLI_COMMANDS, cli) ? cli : 'claude';
  return commandLine(`${AGENT_CLI_COMMANDS[name]} '${task.replace(/['\\]/g, "'\\$&'")}'`);
}

function describeCheck(check: VerificationCheck): string {
  if (check.kind === 'command')
    return `- ${check.title}: \`${[check.executable, ...check.args].join(' ')}\``;
  const steps = check.steps.map(({ kind, text, into }) => {
    if (kind === 'type') return `type "${text}" into ${into}`;
    return `${kind === 'expect' ? 'expect' : 'click'} "${text}"`;
  });
  return `- ${check.title}: open ${check.url} and ${steps.join(', then ')}`;
}

/** The agent learns how its work is judged. */
export function withVerificationChecks(
  task: string,
  checks: readonly VerificationCheck[] = [],
): string {
  if (checks.length === 0) return task;
  const intro =
    'Done when these checks pass — Brenvik runs them after you finish, so run the ones you can yourself first:';
  return [task, '', intro, ...checks.map(describeCheck)].join('\n');
}
