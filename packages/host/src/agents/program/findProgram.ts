import { constants } from 'node:fs';
import { access, realpath, stat } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { agentEnvironment } from './agentEnvironment';

export type AgentProgramName =
  'claude' | 'codex' | 'copilot' | 'cursor-agent' | 'gemini' | 'grok' | 'kimi' | 'qwen';

const EXTENSIONS = process.platform === 'win32' ? ['.exe', '.cmd'] : [''];

/** Looks for a command of any name where agents would find it. */
export async function findCommand(name: string): Promise<string | undefined> {
  const { PATH = '' } = await agentEnvironment();
  for (const folder of PATH.split(delimiter)) {
    for (const extension of EXTENSIONS) {
      const path = join(folder, name + extension);
      const isProgram = await access(path, constants.X_OK).then(
        async () => (await stat(path)).isFile(),
        () => false,
      );
      if (isProgram) return path;
    }
  }
  return undefined;
}

/** Where the program is, or nothing when it is not installed. */
export async function findProgram(name: AgentProgramName): Promise<string | undefined> {
  const found = await findCommand(name);
  if (found || name !== 'cursor-agent') return found;
  // Newer versions are called "agent", as programs of others are, too.
  const other = await findCommand('agent');
  return other && (await realpath(other)).includes('cursor-agent') ? other : undefined;
}
