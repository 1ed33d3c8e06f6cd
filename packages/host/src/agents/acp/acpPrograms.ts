import type { AgentProgramName } from '../program/findProgram';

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
  /** Its errors come as a reply, and the turn then ends as a good one. */
  readonly repliesWithErrors?: true;
}

/** The programs that speak the Agent Client Protocol, by provider. */
export const ACP_PROGRAMS: Readonly<Record<string, AcpProgram>> = {
  copilot: { name: 'Copilot', command: 'copilot', args: ['--acp'], repliesWithErrors: true },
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
  },
  grok: {
    name: 'Grok',
    command: 'grok',
    args: ['agent', '--no-leader', 'stdio'],
    leavesCommandsToUs: true,
  },
  kimi: { name: 'Kimi Code', command: 'kimi', args: ['acp'], leavesCommandsToUs: true },
  qwen: { name: 'Qwen Code', command: 'qwen', args: ['--acp'] },
};
