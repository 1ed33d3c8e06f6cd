import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { installationOf } from '@brenvik/state';

export const TOOL_SERVER = 'brenvik-memory';
export const READING_TOOLS = ['memory_search', 'memory_read'];
const PROGRAM = join('packages', 'agent-server', 'dist', 'memoryTools.js');

export interface ToolServerCall {
  readonly command: string;
  readonly args: readonly string[];
  readonly env: Readonly<Record<string, string>>;
}

/** How any program on this computer starts the tool server. Undefined when it is not built. */
export function toolServerCall(stateDir: string): ToolServerCall | undefined {
  const env = { BRENVIK_STATE_DIR: stateDir };
  // This code runs in the service, in the desktop process or from its source, each in a folder of its own.
  for (let top = dirname(fileURLToPath(import.meta.url)); ; top = dirname(top)) {
    const program = join(top, PROGRAM);
    if (existsSync(program)) {
      // Other programs write this down, and an update removes the version that runs now.
      const installed = installationOf(top);
      const lasting = installed ? join(installed.folder, 'current', PROGRAM) : program;
      return { command: process.execPath, args: [lasting], env };
    }
    if (dirname(top) === top) return undefined;
  }
}
