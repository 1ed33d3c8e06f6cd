import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import type { AgentRights, ToolServer } from '../agentOrder';
import type { AgentProgramName } from '../program/findProgram';
import { type Message, recordOf } from '../program/startProgram';
import { textOf } from './acpCall';

export interface AcpProgram {
  readonly name: string;
  readonly command: AgentProgramName;
  readonly args: readonly string[];
  /** The variable of the environment that holds a key. */
  readonly keyVariable?: string;
  /** The sign-in that the program wants to be told before each session. */
  readonly authMethod?: string;
  /** It lets us run all its commands. The others run them by themselves. */
  readonly leavesCommandsToUs?: true;
  /** The tool of a server that it asks about: "mcp__brenvik__look_at_page". Its models cannot write it. */
  readonly serverToolOf?: (toolCall: Message) => string | undefined;
  /** It takes tool servers as arguments, and not from us. */
  readonly serverArguments?: (servers: readonly ToolServer[], may: AgentRights) => string[];
  /** What its environment must say in this folder, so that it takes tool servers. */
  readonly environmentForServers?: (folder: string) => Readonly<Record<string, string>>;
  /** Its errors come as a reply, and the turn then ends as a good one. */
  readonly repliesWithErrors?: true;
}

function copilotServers(servers: readonly ToolServer[], may: AgentRights): string[] {
  if (servers.length === 0) return [];
  const entries = servers.map(({ name, command, args, env }) => [
    name,
    { type: 'local', command, args, env, tools: ['*'] },
  ]);
  const config = JSON.stringify({ mcpServers: Object.fromEntries(entries) });
  const allowed = servers.flatMap(({ name, readingTools }) =>
    may.edit ? [name] : readingTools.map((tool) => `${name}(${tool})`),
  );
  return ['--additional-mcp-config', config, ...allowed.map((tool) => `--allow-tool=${tool}`)];
}

/**
 * Gemini takes tool servers only in a folder that it trusts. It then also starts programs and sets variables that files of
 * the folder name, so we say so only where there are none. Otherwise the user's own choice counts.
 */
function geminiTrust(folder: string): Readonly<Record<string, string>> {
  for (let path = folder; path !== homedir(); path = dirname(path)) {
    if (['.gemini', '.agents', '.env'].some((name) => existsSync(join(path, name)))) return {};
    if (path === dirname(path)) break;
  }
  return { GEMINI_CLI_TRUST_WORKSPACE: 'true' };
}

function geminiTool({ _meta }: Message): string | undefined {
  const { server_name, tool_name } = recordOf(recordOf(recordOf(_meta)['gemini-cli']).mcp);
  return server_name ? `mcp__${server_name}__${tool_name}` : undefined;
}

/** The programs that speak the Agent Client Protocol, by provider. */
export const ACP_PROGRAMS: Readonly<Record<string, AcpProgram>> = {
  copilot: {
    name: 'Copilot',
    command: 'copilot',
    args: ['--acp'],
    serverArguments: copilotServers,
    repliesWithErrors: true,
  },
  cursor: {
    name: 'Cursor',
    command: 'cursor-agent',
    args: ['acp'],
    keyVariable: 'CURSOR_API_KEY',
    authMethod: 'cursor_login',
  },
  gemini: {
    name: 'Gemini CLI',
    command: 'gemini',
    args: ['--acp'],
    keyVariable: 'GEMINI_API_KEY',
    serverToolOf: geminiTool,
    environmentForServers: geminiTrust,
  },
  grok: {
    name: 'Grok',
    command: 'grok',
    args: ['agent', '--no-leader', 'stdio'],
    leavesCommandsToUs: true,
  },
  kimi: {
    name: 'Kimi Code',
    command: 'kimi',
    args: ['acp'],
    serverToolOf: ({ title }) => textOf(title),
    leavesCommandsToUs: true,
  },
  qwen: {
    name: 'Qwen Code',
    command: 'qwen',
    args: ['--acp'],
    serverToolOf: ({ _meta }) => textOf(recordOf(_meta).toolName),
  },
};
