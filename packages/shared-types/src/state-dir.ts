/** Every process finds the files of the others by this one rule, so none may decide on its own. */
type Environment = Readonly<Record<string, string | undefined>>;

export interface StateDirInput {
  readonly env: Environment;
  readonly homeDir: string;
  /** The platform's own way to join two paths. */
  readonly join: (folder: string, name: string) => string;
}

/** A developer's instance, and each named profile of it, stays clear of the installed application. */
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
