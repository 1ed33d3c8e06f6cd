/*
 * Gives terminal tests their surroundings: a temporary home folder with start files for several
 * shells, and a test host that runs the terminal service alone. Events that the host sends pile up
 * in `heard`, and the helpers read a terminal's output back from that record instead of
 * subscribing themselves.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, vi } from 'vitest';
import { reopenTerminals } from '../terminal/hostTerminals';
import { startTerminals } from '../terminal/startTerminals';
import { startTestHost } from './testHost';

/** A user of our own, so that no file of the real one counts. */
export function newUser(shell = '/bin/bash'): string {
  const home = temporaryFolder();
  mkdirSync(join(home, '.config/fish'), { recursive: true });
  const files = {
    '.bashrc': 'PS1="mine> "\nHISTCONTROL=ignoreboth\n',
    '.profile': '. ~/.bashrc\n',
    '.zshrc': 'PS1="mine> "\n',
    '.config/fish/config.fish': 'function fish_prompt; echo "mine> "; end\n',
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(home, name), text);
  vi.stubEnv('HOME', home);
  vi.stubEnv('SHELL', shell);
  // These can lead a shell to files outside the new home, so they are unset and not merely left as
  // the real user has them.
  for (const name of ['ENV', 'ZDOTDIR', 'XDG_CONFIG_HOME', 'XDG_DATA_HOME']) {
    vi.stubEnv(name, undefined);
  }
  return home;
}

/** The terminals of a host, as pages use them. */
export function startTerminalHost(
  options: Omit<Parameters<typeof startTestHost>[0], 'services'> = {},
) {
  const host = startTestHost({ ...options, services: [startTerminals] });
  const payloads = (channel: string) =>
    host.heard.filter((event) => event.channel === channel).map(({ args }) => args[0]);
  /** What the terminal printed to the client of `invoke`. */
  const output = (id: string) =>
    host.heard
      .filter(({ channel, target }) => channel === `terminal:data:${id}` && target === 'window:1')
      .map(({ args }) => args[0])
      .join('');
  // Looks at the whole output each time, so a text that arrived in several pieces still matches.
  const until = (id: string, text: string | RegExp) =>
    vi.waitFor(() => expect(output(id)).toMatch(text), { timeout: 15_000, interval: 10 });
  return { ...host, payloads, output, until, reopen: reopenTerminals };
}
