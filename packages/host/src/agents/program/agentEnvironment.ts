import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { getLoginShellEnv } from '../../terminal/loginShellEnv';
import type { Environment } from '../../terminal/shellEnvironment';

/**
 * Keys and addresses in the user's environment would win over the sign-in of the program, and the user would pay twice.
 * Variables of an agent that started us would make the program believe that it is that agent's child.
 */
const NOT_INHERITED =
  /^(ANTHROPIC_.*|CLAUDECODE|CLAUDE_CODE_(OAUTH_TOKEN|ENTRYPOINT|SSE_PORT)|OPENAI_(API_KEY|BASE_URL)|CODEX_(API_KEY|SANDBOX.*)|BRENVIK_.*)$/;

/** The folders of the usual installers. A login shell does not always name them. */
function usualFolders(): readonly string[] {
  if (process.platform === 'win32') return [join(homedir(), '.local', 'bin')];
  const own = ['.local/bin', '.npm-global/bin', '.bun/bin', '.grok/bin'].map((folder) =>
    join(homedir(), folder),
  );
  return [...own, '/opt/homebrew/bin', '/usr/local/bin', '/usr/bin', '/bin'];
}

export async function agentEnvironment(): Promise<Environment> {
  const inherited = Object.entries(await getLoginShellEnv());
  const env = Object.fromEntries(inherited.filter(([name]) => !NOT_INHERITED.test(name)));
  const folders = new Set([
    ...(env.PATH ?? '').split(delimiter).filter(Boolean),
    ...usualFolders(),
  ]);
  return { ...env, PATH: [...folders].join(delimiter) };
}
