import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { PRIVATE_FILE, PRIVATE_FOLDER } from '@brenvik/state';

/*
 * The shells print a mark when a command begins (C, then E with its text) and when it has ended (D with its exit code).
 * The user's files, prompts, traps and options work as in a shell without marks. In bash the marks come from subshells:
 * a debug trap does not see them.
 */

/** A login bash in POSIX mode reads only the file that ENV names, so this one does what bash would have done. */
const BASH = `
set +o posix
shopt -u inherit_errexit 2>/dev/null
if [ -n "$BRENVIK_ENV" ]; then ENV=$BRENVIK_ENV; else unset ENV; fi
unset BRENVIK_ENV
[ "$HISTFILE" = "$HOME/.sh_history" ] && HISTFILE=$HOME/.bash_history

[ -r /etc/profile ] && . /etc/profile
if [ -r "$HOME/.bash_profile" ]; then . "$HOME/.bash_profile"
elif [ -r "$HOME/.bash_login" ]; then . "$HOME/.bash_login"
elif [ -r "$HOME/.profile" ]; then . "$HOME/.profile"
fi

__brenvik_begins() {
  local text
  text=$(HISTTIMEFORMAT= builtin history 1)
  text="\${text#*[0-9]  }"
  text="\${text//[[:cntrl:]]/ }"
  builtin printf '\\e]133;C\\a\\e]133;E;%s\\a' "\${text:0:400}"
}
if ((BASH_VERSINFO[0] * 100 + BASH_VERSINFO[1] >= 501)); then
  # Each entry of the array sees the exit code. Entry 0 is the user's text. PS0 is expanded before each command, so the
  # mark comes back when the user's files are read again and empty the array; replacing in an empty text prints nothing.
  __brenvik_ended='(builtin printf "\\e]133;D;%s\\a" "$?") 2>/dev/null'
  __brenvik_empty=
  PS0="\${PS0-}"'\${__brenvik_empty/\${PROMPT_COMMAND[1000]:=$__brenvik_ended}/}'
else
  __brenvik_ended() {
    local code=$?
    builtin printf '\\e]133;D;%s\\a' "$code"
    return "$code"
  }
  # "&& :" keeps the code from ending a shell in which "set -e" holds.
  PROMPT_COMMAND="__brenvik_ended && :\${PROMPT_COMMAND:+$'\\n'$PROMPT_COMMAND}"
fi
PS0="\${PS0-}"'$({ __brenvik_begins; } 2>/dev/null)'
`;

/** zsh reads this first, in place of the user's .zshenv. From then on it finds the user's files by itself. */
const ZSH = `
if [[ -n "$BRENVIK_ZDOTDIR" ]]; then export ZDOTDIR="$BRENVIK_ZDOTDIR"; else unset ZDOTDIR; fi
unset BRENVIK_ZDOTDIR

if [[ -o interactive ]]; then
  __brenvik_begins() {
    emulate -L zsh
    local text="\${\${1:-$3}//[[:cntrl:]]/ }"
    builtin printf '\\e]133;C\\a\\e]133;E;%s\\a' "\${text[1,400]}"
  }
  __brenvik_ended() {
    builtin printf '\\e]133;D;%s\\a' "$?"
  }
  typeset -ga precmd_functions preexec_functions
  precmd_functions+=(__brenvik_ended)
  preexec_functions+=(__brenvik_begins)
fi
[[ -r "\${ZDOTDIR:-$HOME}/.zshenv" ]] && . "\${ZDOTDIR:-$HOME}/.zshenv"
`;

const FISH = `
function __brenvik_begins --on-event fish_preexec
  set -l text (string replace -ra '[[:cntrl:]]' ' ' -- $argv[1] | string join ' ' | string sub -l 400)
  printf '\\e]133;C\\a\\e]133;E;%s\\a' "$text"
end
function __brenvik_ended --on-event fish_postexec
  printf '\\e]133;D;%s\\a' $status
end
`;

const FILES = { 'bash/env.bash': BASH, 'zsh/.zshenv': ZSH, 'fish/marks.fish': FISH };

export interface ShellStart {
  readonly args: readonly string[];
  readonly env: Readonly<Record<string, string | undefined>>;
}

/** Writes the scripts into the state folder, where they stay after an update. */
export function writeIntegrationScripts(stateDir: string): string {
  const folder = join(stateDir, 'shell-integration');
  for (const [name, text] of Object.entries(FILES)) {
    const path = join(folder, name);
    mkdirSync(dirname(path), { recursive: true, mode: PRIVATE_FOLDER });
    if (readIfThere(path) !== text) writeFileSync(path, text, { mode: PRIVATE_FILE });
  }
  return folder;
}

function readIfThere(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return undefined;
  }
}

/** How to start a login shell so that it prints the marks. Without the scripts, and for unknown shells: without marks. */
export function startWithMarks(
  shell: string,
  folder: string | undefined,
  env: NodeJS.ProcessEnv,
): ShellStart {
  const plain = { args: process.platform === 'win32' ? [] : ['-l'], env: {} };
  if (folder === undefined) return plain;
  const name = basename(shell);
  // The bash that comes with macOS is too old: it neither reads ENV here nor knows PS0.
  if (name === 'bash' && !(process.platform === 'darwin' && shell === '/bin/bash')) {
    const marks = { ENV: join(folder, 'bash/env.bash'), BRENVIK_ENV: env.ENV };
    return { args: ['--posix', '--login'], env: marks };
  }
  if (name === 'zsh') {
    const marks = { ZDOTDIR: join(folder, 'zsh'), BRENVIK_ZDOTDIR: env.ZDOTDIR };
    return { args: ['--login'], env: marks };
  }
  if (name === 'fish') {
    // Newer versions print marks of their own, but without the text of the command.
    const script = `source '${join(folder, 'fish/marks.fish').replace(/['\\]/g, '\\$&')}'`;
    return { args: ['--login', '--features=no-mark-prompt', '--init-command', script], env: {} };
  }
  return plain;
}
