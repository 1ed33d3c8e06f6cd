/** All processes have to find the same folder, so each of them must use this function. */
type Environment = Readonly<Record<string, string | undefined>>;

export interface StateDirInput {
  readonly env: Environment;
  readonly homeDir: string;
  /** `path.join` of the platform. */
  readonly join: (folder: string, name: string) => string;
}

/**
 * Development instances and their profiles have folders of their own, so that they never change the state of the
 * installed app.
 */
export function brenvikStateDirName(env: Environment): string {
  if (env.BRENVIK_DEV !== '1') return '.brenvik';
  const profile = (env.BRENVIK_PROFILE ?? '').replace(/[^A-Za-z0-9-]/g, '');
  return profile ? `.brenvik-dev-${profile}` : '.brenvik-dev';
}

export function brenvikStateDir({ env, homeDir, join }: StateDirInput): string {
  const chosen = env.BRENVIK_STATE_DIR?.trim();
  if (chosen) return chosen;
  return join(env.BRENVIK_HOME?.trim() || homeDir, brenvikStateDirName(env));
}
