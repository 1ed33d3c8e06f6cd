/*
 * Runs real shells in a new user's home and types commands into them through the host. The user's
 * own prompt must see exit codes as if no marks were printed, and bash must go on printing its
 * marks after the user sets PROMPT_COMMAND anew.
 */
import { appendFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { newUser, startTerminalHost } from '../test/terminalHost';

afterEach(() => vi.unstubAllEnvs());

/** Its prompt shows the exit codes, and the command that a debug trap saw last: the one that made the prompt. */
const BASH = `report() { PS1="$? \${PIPESTATUS[*]} $ran> "; }; trap 'ran=$BASH_COMMAND' DEBUG\n`;
/**
 * Shell, startup file below the home folder, and the text appended to it.
 */
const PROMPTS = {
  'bash with a text': ['/bin/bash', '.bashrc', `${BASH}PROMPT_COMMAND=report`],
  'bash with an array': ['/bin/bash', '.bashrc', `${BASH}PROMPT_COMMAND=(true report)`],
  zsh: ['/usr/bin/zsh', '.zshrc', 'precmd() { PS1="$? $pipestatus report> " }'],
  fish: [
    '/usr/bin/fish',
    '.config/fish/config.fish',
    'function fish_prompt; echo "$status $pipestatus report> "; end',
  ],
} as const;

test.each(Object.entries(PROMPTS))(
  'the prompt of %s sees how the last command ended',
  async (_, [shell, file, text]) => {
    const home = newUser(shell);
    appendFileSync(join(home, file), text);
    const host = startTerminalHost();
    await host.invoke('terminal:create', 't', home);
    await host.until('t', '0 0 report> ');

    await host.invoke('terminal:write', 't', "true | sh -c 'exit 7'\r");
    // The pipeline ends with 7, its parts with 0 and 7.
    await host.until('t', '7 0 7 report> ');
    if (shell === '/usr/bin/fish') return; // it has no such options
    // `!` turns the 0 of `true` into 1 without ending a shell under `set -e`, while the pipeline
    // status stays 0.
    await host.invoke('terminal:write', 't', 'set -eu\r! true\r');
    await host.until('t', '1 0 report> ');
  },
);

// The array form replaces all entries, the mark's too; from bash 5.1 on, PS0 puts it back before
// the next command.
test.each(['PROMPT_COMMAND="history -a"', 'PROMPT_COMMAND=("history -a")'])(
  'bash tells how commands end after it has read %s again',
  async (line) => {
    const home = newUser();
    const host = startTerminalHost();
    await host.invoke('terminal:create', 't', home);
    await host.until('t', 'mine> ');
    await host.invoke('terminal:write', 't', `${line}\r`);
    await host.invoke('terminal:write', 't', "sh -c 'exit 7'\r");
    await host.until('t', '133;D;7');
    expect(await host.invoke('terminal:isBusy', 't')).toBe(false);
  },
);
