import { userInfo } from 'node:os';
import { delimiter } from 'node:path';

/** The user's login shell. A service that the system started has no SHELL, so the user database is asked. */
export function userShell(env: NodeJS.ProcessEnv = process.env): string {
  if (process.platform === 'win32') return 'powershell.exe';
  return env.SHELL || userInfo().shell || '/bin/sh';
}

/** Set by the terminal or the script that started Brenvik: in a new shell they would be wrong. */
const NOT_INHERITED =
  /^(npm_.*|INIT_CWD|NODE|NODE_ENV|NODE_OPTIONS|NODE_CHANNEL_FD|TMUX|TMUX_PANE|STY|WINDOWID|TERMCAP|COLUMNS|LINES|SHLVL|OLDPWD|PWD|_|TERM_PROGRAM.*|TERM_SESSION_ID)$/;
/** npm puts its own folders before the user's while a script runs. */
const NPM_FOLDER = /node_modules\/\.bin\/?$|node-gyp-bin\/?$/;

export type Environment = Record<string, string>;

export function inheritedEnvironment(env: NodeJS.ProcessEnv = process.env): Environment {
  const kept: Environment = {};
  for (const [name, value] of Object.entries(env)) {
    if (value !== undefined && !NOT_INHERITED.test(name)) kept[name] = value;
  }
  if (kept.PATH) {
    const folders = kept.PATH.split(delimiter).filter((folder) => !NPM_FOLDER.test(folder));
    kept.PATH = folders.join(delimiter);
  }
  return kept;
}

/** The environment of all programs in our terminals. */
export function terminalEnvironment(base: Environment, locale: string): Environment {
  const env: Environment = {
    ...base,
    TERM: 'xterm-256color',
    COLORTERM: 'truecolor',
    TERM_PROGRAM: 'Brenvik',
  };
  // A service that the system started has no language, and shells then misread all letters beyond ASCII.
  if (!env.LC_ALL && !env.LC_CTYPE && !env.LANG) {
    const language = locale.replace('-', '_');
    env.LANG = process.platform === 'darwin' ? `${language}.UTF-8` : 'C.UTF-8';
  }
  return env;
}
