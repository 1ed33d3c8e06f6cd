import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../test/temporaryFolder';
import { startTestHost } from '../test/testHost';
import { startTerminals } from './startTerminals';

let home: string;

/** A user of our own, so that no file of the real one counts. */
beforeEach(() => {
  home = temporaryFolder();
  writeFileSync(join(home, '.bashrc'), 'PS1="mine> "\n');
  writeFileSync(join(home, '.profile'), '. ~/.bashrc\n');
  writeFileSync(join(home, '.zshrc'), 'PS1="mine> "\n');
  mkdirSync(join(home, '.config/fish'), { recursive: true });
  writeFileSync(
    join(home, '.config/fish/config.fish'),
    'function fish_prompt; echo "mine> "; end\n',
  );
  for (const [name, value] of Object.entries({
    HOME: home,
    ZDOTDIR: '',
    ENV: '',
    XDG_CONFIG_HOME: '',
  })) {
    vi.stubEnv(name, value || undefined);
  }
  vi.stubEnv('SHELL', '/bin/bash');
  return () => vi.unstubAllEnvs();
});

function startHost() {
  const host = startTestHost({ services: [startTerminals] });
  const eventsOf = (channel: string) =>
    host.heard.filter((event) => event.channel === channel).map(({ args }) => args[0]);
  const shown = (id: string) => eventsOf(`terminal:data:${id}`).join('');
  const until = (id: string, text: string | RegExp) =>
    vi.waitFor(() => expect(shown(id)).toMatch(text), { timeout: 10_000, interval: 10 });
  return { ...host, eventsOf, shown, until };
}

test.each([['/bin/bash'], ['/usr/bin/zsh'], ['/usr/bin/fish']])(
  '%s keeps its prompt and tells each command with its end',
  async (shell) => {
    vi.stubEnv('SHELL', shell);
    const host = startHost();

    expect(await host.invoke('terminal:create', 't', home, 100, 30)).toEqual({
      success: true,
      cols: 100,
      rows: 30,
    });
    await host.until('t', /mine> /);
    await host.invoke('terminal:write', 't', "sh -c 'exit 7'\r");

    await vi.waitFor(() => expect(host.eventsOf('terminal:busy')).toHaveLength(2), 10_000);
    expect(host.eventsOf('terminal:busy')).toEqual([
      { id: 't', busy: true, command: "sh -c 'exit 7'", startedAt: expect.any(Number) },
      { id: 't', busy: false },
    ]);
    const marks = host.shown('t').match(/133;[CDE][^\p{Cc}]*/gu) ?? [];
    expect(marks.slice(marks.indexOf('133;C'))).toEqual([
      '133;C',
      "133;E;sh -c 'exit 7'",
      '133;D;7',
    ]);
  },
);
