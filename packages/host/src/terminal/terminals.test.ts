/*
 * Runs real shells in real terminals against a host and checks what its clients are told and
 * shown. A test sends requests with host.invoke, or as another client with host.as, and then looks
 * at the events the host has sent. Output arrives whenever the shell gets to it, so tests wait for
 * the prompt "mine> " before they type, and for a mark, a file or an event before they compare.
 * Headless terminals stand for pages, so that screens are compared rather than raw output.
 */
import { type ChildProcess, spawn as startProcess } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import headless, { type Terminal } from '@xterm/headless';
import { spawn } from 'node-pty';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { newUser, startTerminalHost } from '../test/terminalHost';
import {
  dropIdleTerminals,
  getTerminalIds,
  listTerminals,
  pinTerminal,
  prepareTerminalRestart,
} from './hostTerminals';
import { isAlive } from './processes';
import { inheritedEnvironment, terminalEnvironment } from './shellEnvironment';
import { LOSS_NOTE } from './terminals';

const SHELLS = [['/bin/bash'], ['/usr/bin/zsh'], ['/usr/bin/fish']];

// One test points SHELL to a program that does not exist. No later test may inherit that.
afterEach(() => vi.unstubAllEnvs());

test.each(SHELLS)('%s keeps its prompt and tells each command with its end', async (shell) => {
  const home = newUser(shell);
  const host = startTerminalHost();

  expect(await host.invoke('terminal:create', 't', home, 100, 30)).toEqual({
    success: true,
    cols: 100,
    rows: 30,
  });
  await host.until('t', /mine> /);
  await host.invoke('terminal:write', 't', "sh -c 'exit 7'\r");

  // Two events are expected, the start and the end. The second must not repeat the command.
  await vi.waitFor(() => expect(host.payloads('terminal:busy')).toHaveLength(2), 10_000);
  expect(host.payloads('terminal:busy')).toEqual([
    { id: 't', busy: true, command: "sh -c 'exit 7'", startedAt: expect.any(Number) },
    { id: 't', busy: false },
  ]);
  // Each match stops at the control character that ends its sequence. Marks from before the first
  // command are cut off. Without any mark the index is -1, and slice(-1) leaves [''], which fails
  // the comparison.
  const marks = host.output('t').match(/133;[CDE][^\p{Cc}]*/gu) ?? [''];
  expect(marks.slice(marks.indexOf('133;C'))).toEqual(['133;C', "133;E;sh -c 'exit 7'", '133;D;7']);
});

/**
 * Each line asks a shell for its options, environment, aliases and the like, so that anything the
 * integration scripts leave behind shows up as a difference.
 */
const ASK_ALL = {
  '/bin/bash': 'shopt; set -o; echo $-; env; declare -p HISTFILE HISTCONTROL; trap; alias',
  '/usr/bin/zsh': 'setopt; env; echo $HISTFILE $ZDOTDIR $-; [[ -o login ]]; echo $?; alias',
  '/usr/bin/fish': 'env; status is-login; echo $status; functions; abbr; echo $fish_features',
};
test.each(Object.entries(ASK_ALL))(
  '%s differs in nothing from a plain login shell',
  async (shell, ask) => {
    const home = newUser(shell);
    const answer = async (name: string, write: (line: string) => unknown) => {
      // The .done file is created only after the answer is complete. Waiting for the answer file
      // itself could read it half written.
      write(`echo "$(${ask})" > ~/${name}; touch ~/${name}.done\r`);
      await vi.waitFor(() => readFileSync(join(home, `${name}.done`)), { timeout: 10_000 });
      // fish does not keep the order of what it runs and what it does itself.
      return readFileSync(join(home, name), 'utf8').split('\n').filter(Boolean).sort();
    };
    // The same environment that startShell builds, but without the arguments and variables that
    // startWithMarks adds. So only those can cause a difference.
    const env = terminalEnvironment(inheritedEnvironment(), 'en');
    const plain = spawn(shell, ['--login'], { cwd: home, env });
    const expected = await answer('plain', (line) => plain.write(line));
    plain.kill();

    const host = startTerminalHost();
    await host.invoke('terminal:create', 't', home);
    await host.until('t', 'mine> ');
    expect(await answer('ours', (line) => host.invoke('terminal:write', 't', line))).toEqual(
      expected,
    );
  },
);

/** What a page shows: it follows the events for all and those for itself. */
function page(host: ReturnType<typeof startTerminalHost>, clientId: string, id: string) {
  // Tests that compare two pages create their terminal with the same 90 columns and 30 rows,
  // because another width would wrap lines elsewhere.
  const terminal = new headless.Terminal({
    cols: 90,
    rows: 30,
    allowProposedApi: true,
    scrollback: 10_000,
  });
  // Earlier events are not repeated, so a page has to exist before its client calls
  // 'terminal:create'. Otherwise it would miss the first screen, which is sent to that client
  // alone.
  host.events.subscribe(({ channel, args, target }) => {
    if (channel !== `terminal:data:${id}` || (target && target !== clientId)) return;
    terminal.write(String(args[0]));
  });
  return terminal;
}
/** What a page shows that joins now. */
async function shownTo(host: ReturnType<typeof startTerminalHost>, clientId: string, id: string) {
  const terminal = page(host, clientId, id);
  // The terminal runs already, so this call joins it, and the folder "/" has no effect.
  await host.as(clientId)('terminal:create', id, '/');
  await readAll(terminal);
  return terminal;
}
/**
 * Takes the normal buffer with its history and the active one, which differs while an editor or
 * tmux fills the screen. The last entry of each is the cursor, with its row counted from the start
 * of the history: baseY 1970 and cursorY 29 give row 1999.
 */
const linesOf = ({ buffer }: Terminal) =>
  [buffer.normal, buffer.active].map((shown) => [
    ...Array.from({ length: shown.length }, (_, row) =>
      shown.getLine(row)?.translateToString(true),
    ),
    `cursor ${shown.cursorX} ${shown.baseY + shown.cursorY}`,
  ]);
/**
 * A terminal parses what is written to it later, in order. The callback of an empty write
 * therefore comes after everything written before it.
 */
const readAll = (terminal: Terminal) => new Promise<void>((done) => terminal.write('', done));

test.each([
  ['a flood', 'seq 1 30000', '9000'],
  ['an editor', 'vim -u NONE -c "set mouse=a nu" /etc/passwd', 'root:'],
  [
    'tmux',
    "tmux -L brenvik-test -f /dev/null new 'for n in $(seq 300); do echo $n; sleep 0.005; done; sleep 3'",
    '200',
  ],
])('a page that joins during %s shows what the first one shows', async (_, command, seen) => {
  const host = startTerminalHost();
  const home = newUser();
  const first = page(host, 'window:1', 't');
  await host.invoke('terminal:create', 't', home, 90, 30);
  await host.until('t', /mine> /);
  await host.invoke('terminal:write', 't', `${command}\r`);
  // Only output after the start mark of the command counts. [^] also matches line breaks, which a
  // dot would not.
  await host.until('t', new RegExp(`133;C[^]*${seen}`));

  const second = page(host, 'window:2', 't');
  // No size is given, so the answer has to name the 90 by 30 that the terminal already has.
  const joined = await host.as('window:2')('terminal:create', 't', home);
  // Lets the output come to rest. In tmux about 100 numbers remain after 200, which takes some 0.5
  // s, and the final sleep of 3 s keeps tmux on the screen during the comparison.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  await Promise.all([readAll(first), readAll(second)]);

  expect(joined).toEqual({ success: true, cols: 90, rows: 30 });
  expect(linesOf(second)).toEqual(linesOf(first));
  // Modes do not show in the lines. The mouse reporting that vim turns on would be missed without
  // this.
  expect(second.modes).toEqual(first.modes);
});

const SERVICE = fileURLToPath(new URL('../test/terminalService.ts', import.meta.url));

test('terminals of a killed service come back with a new shell under what they showed', async () => {
  const home = newUser();
  const folder = join(home, 'garden');
  mkdirSync(folder);
  const stateDir = temporaryFolder();
  const args = ['--import', 'tsx', SERVICE, stateDir, folder, 'seq 1 2000; pwd; vim'];
  // The service needs a process of its own, since SIGKILL would otherwise end the test run too.
  const service: ChildProcess = startProcess(process.execPath, args, { stdio: 'inherit' });
  onTestFinished(() => void service.kill('SIGKILL'));
  const saved = () =>
    readdirSync(join(stateDir, 'terminals'))
      .filter((name) => name.endsWith('.json')) // what is still being written does not count
      .map((name) => readFileSync(join(stateDir, 'terminals', name), 'utf8'))
      .join();
  // The folder name may also be saved as the place where the terminal was opened. Only with the
  // escaped line break after it is it the output of pwd, so the screen itself has been saved.
  await vi.waitFor(() => expect(saved()).toContain('garden\\r\\n'), { timeout: 15_000 });
  service.kill('SIGKILL');
  await once(service, 'exit');
  // The new shell cannot start in a folder that is gone. It has to fall back to the nearest
  // parent, which is the home folder.
  rmSync(folder, { recursive: true });

  const host = startTerminalHost({ stateDir });
  host.clients.attach('window:1', 'window', ['ui']);
  await host.reopen();
  expect(await host.invoke('terminal:isBusy', 't')).toBe(false);
  await host.until('t', 'mine> ');

  const lines = linesOf(await shownTo(host, 'window:1', 't'))[0]?.map((line) => line?.trim());
  // The slice leaves out the last entry, which is the cursor. vim has drawn on the other buffer
  // and must not appear here.
  expect(lines?.slice(lines.indexOf('1999'), -1).filter(Boolean)).toEqual([
    '1999',
    '2000',
    folder,
    LOSS_NOTE,
    'mine>',
  ]);
  // The list keeps the folder the terminal was opened in, although it is gone. The next request
  // tells where the new shell really is.
  expect(await host.invoke('terminal:list')).toEqual([{ id: 't', cwd: folder }]);
  expect(await host.invoke('terminal:queryCwd', 't')).toBe(home);
});

test('a new terminal is written down before its answer, and copies that a kill left are removed', async () => {
  const home = newUser();
  const stateDir = temporaryFolder();
  const folder = join(stateDir, 'terminals');
  mkdirSync(folder);
  const leftByKill = join(folder, `.brenvik-${randomUUID()}.tmp`);
  writeFileSync(leftByKill, 'half');
  // With its times set back to 1970 the copy looks long abandoned, not like a file that is just
  // being written.
  utimesSync(leftByKill, 0, 0);
  const host = startTerminalHost({ stateDir });
  await host.reopen();
  await host.invoke('terminal:create', 'busy', home);
  await host.until('busy', 'mine> ');
  // Endless output keeps the first terminal from ever falling quiet while the second one is
  // created.
  await host.invoke('terminal:write', 'busy', 'yes\r');
  await host.until('busy', 'y\r\ny');

  await host.invoke('terminal:create', 'new', home);
  // Nothing is awaited between the answer and this look. The two files belong to "busy" and "new";
  // a copy left behind would make three.
  expect(readdirSync(folder)).toHaveLength(2);
});

test('a terminal prepared for a restart ends unheard, and one that was closed does not come back', async () => {
  const home = newUser();
  const stateDir = temporaryFolder();
  const first = startTerminalHost({ stateDir });
  await first.reopen();
  await first.invoke('terminal:create', 'kept', home);
  await first.invoke('terminal:create', 'closed', home);
  await first.until('kept', 'mine> ');
  await first.invoke('terminal:kill', 'closed');
  // 129 is 128 plus 1, the number of the hangup signal: the shell was ended by it and did not exit
  // by itself.
  await vi.waitFor(() => expect(first.payloads('terminal:exit:closed')).toEqual([129]), 5000);
  await prepareTerminalRestart();
  first.stop();

  const next = startTerminalHost({ stateDir });
  await next.reopen();
  await next.invoke('terminal:create', 'kept', home);
  // The saved screen already contains an old prompt. Only one that follows the note about the new
  // shell proves that the new shell is ready.
  await next.until('kept', /new shell.*[\r\n]+.*mine> /);
  expect(await next.invoke('terminal:list')).toEqual([{ id: 'kept', cwd: home }]);
  expect(first.payloads('terminal:exit:kept')).toEqual([]);
});

test('a closed terminal takes everything with it that was started in it', async () => {
  const home = newUser();
  const host = startTerminalHost();
  await host.invoke('terminal:create', 't', home);
  // Both jobs ignore the hangup, one through nohup and one through an empty trap, so closing the
  // terminal alone would not end them.
  const command = 'nohup sleep 98 & (trap "" HUP; sleep 99) & echo pids $(jobs -p)';
  await host.until('t', 'mine> ');
  await host.invoke('terminal:write', 't', `${command}\r`);
  // The echoed command has "$(jobs -p)" after "pids", so digits there can only come from its
  // output.
  await host.until('t', /pids \d+ \d+/);
  const pids = /pids (\d+) (\d+)/.exec(host.output('t'))?.slice(1).map(Number) ?? [];
  expect(pids.map(isAlive)).toEqual([true, true]);

  await host.as('window:2')('terminal:kill', 't');

  await vi.waitFor(() => expect(pids.map(isAlive)).toEqual([false, false]), 5000);
  expect(await host.invoke('terminal:write', 't', 'x')).toBe(false);
});

test('every accepted size is announced once and in order, a nonsense one never', async () => {
  const home = newUser();
  const host = startTerminalHost();
  await host.invoke('terminal:create', 't', home);
  // A repeated size is announced again. Zero columns and a fraction of a column are refused, which
  // leaves three of the five.
  const sizes = [
    [100, 30],
    [100, 30],
    [0, 5],
    [80.5, 20],
    [60, 20],
  ] as const;
  for (const [cols, rows] of sizes) await host.invoke('terminal:resize', 't', cols, rows);

  expect(host.payloads('terminal:sizeChanged')).toEqual([
    { id: 't', cols: 100, rows: 30 },
    { id: 't', cols: 100, rows: 30 },
    { id: 't', cols: 60, rows: 20 },
  ]);
  await host.until('t', 'mine> ');
  await host.invoke('terminal:write', 't', 'stty size\r');
  // stty names the rows first, so 60 columns and 20 rows read "20 60".
  await host.until('t', '20 60');
});

test('a size that meets the end of its shell is no failure', async () => {
  const host = startTerminalHost();
  await host.invoke('terminal:create', 't', newUser());
  await host.until('t', 'mine> ');
  await host.invoke('terminal:write', 't', 'exit\r');
  // Resizes without a break until the exit is reported, to meet the moment when the shell is gone
  // but nobody has been told. A request that fails there would fail the test.
  while (host.payloads('terminal:exit:t').length === 0) {
    await host.invoke('terminal:resize', 't', 90, 30);
    // Gives the event loop a full turn, in which the exit can arrive. Awaiting settled promises
    // alone might not let it through.
    await new Promise(setImmediate);
  }
});

test('a question of a silent program is told until somebody answers', async () => {
  const home = newUser();
  const host = startTerminalHost();
  await host.invoke('terminal:create', 't', home);
  await host.until('t', 'mine> ');
  await host.invoke('terminal:write', 't', 'read -p "Overwrite notes.md? [y/N] " answer\r');
  await vi.waitFor(() => expect(host.payloads('terminal:waiting')).toHaveLength(1), 5000);
  // The first request of a page that has just loaded makes the host send it the current state:
  // busy, waiting and activity, in the order of retell.
  await host.as('window:2')('terminal:list');
  expect(
    host.heard.filter(({ target }) => target === 'window:2').map(({ args }) => args[0]),
  ).toEqual([
    {
      id: 't',
      busy: true,
      command: expect.stringContaining('read -p'),
      startedAt: expect.any(Number),
    },
    { id: 't', waiting: true, question: 'Overwrite notes.md? [y/N]' },
    { id: 't', active: false },
  ]);
  host.heard.length = 0;
  // This is what a terminal sends by itself when its window gets the focus. Nobody has typed
  // anything yet.
  await host.invoke('terminal:write', 't', '\x1b[I');
  await host.invoke('terminal:write', 't', 'y\r');

  await vi.waitFor(() => expect(host.payloads('terminal:busy')).toHaveLength(1), 5000);
  // Both the typed answer and the output after it withdraw the question, but setWaiting tells only
  // a change, so one event is left.
  expect(host.payloads('terminal:waiting')).toEqual([{ id: 't', waiting: false }]);
});

test('an agent tool is recognised, with the task it names', async () => {
  const home = newUser();
  const host = startTerminalHost();
  // Sets three titles that differ only in their leading mark. All name the same task, so a single
  // event may follow. The timer keeps the program in the foreground for the later questions.
  const script = `for (const mark of "✳⠂⠐") process.stdout.write("\\x1b]0;" + mark + " Plant the roses\\x07"); setTimeout(() => {}, 60000)`;
  writeFileSync(join(home, 'claude.js'), script);
  await host.invoke('terminal:create', 't', home);
  await host.until('t', 'mine> ');
  expect(await host.invoke('terminal:program', 't')).toBeNull();
  await host.invoke('terminal:write', 't', `${process.execPath} ~/claude.js\r`);

  await vi.waitFor(
    () =>
      expect(host.payloads('terminal:taskTitle')).toEqual([{ id: 't', title: 'Plant the roses' }]),
    5000,
  );
  expect(await host.invoke('terminal:program', 't')).toBe('claude');
  expect(await host.invoke('terminal:taskTitles')).toEqual({ t: 'Plant the roses' });
});

test('a terminal that cannot start says why', async () => {
  const home = newUser();
  const host = startTerminalHost();
  expect(await host.invoke('terminal:create', 't', `${home}/gone`)).toEqual({
    success: false,
    error: `The folder "${home}/gone" does not exist.`,
  });
  // The folder exists this time, so the checks go on to the shell and fail there.
  vi.stubEnv('SHELL', '/bin/no-shell');
  expect(await host.invoke('terminal:create', 't', home)).toMatchObject({
    error: expect.stringContaining('"/bin/no-shell" cannot be started'),
  });
});

test('idle shells that nobody uses are dropped, pinned and busy ones stay', async () => {
  const home = newUser();
  const host = startTerminalHost();
  for (const id of ['idle', 'busy', 'pinned', 'used']) {
    await host.invoke('terminal:create', id, home);
    await host.until(id, 'mine> ');
  }
  await host.invoke('terminal:write', 'busy', 'sleep 60\r');
  // Until the command runs, this shell would count as idle and be dropped as well.
  await vi.waitFor(async () => expect(await host.invoke('terminal:isBusy', 'busy')).toBe(true));
  pinTerminal('pinned', true);
  host.clients.attach('window:9', 'window', ['ui']);
  // Having created a terminal does not count as using it, as "idle" shows. This client is attached
  // and has joined, which keeps "used" alive.
  await host.as('window:9')('terminal:create', 'used', home);

  expect(dropIdleTerminals()).toBe(1);
  // The count comes back at once, but the shell takes a moment to end.
  await vi.waitFor(() => expect(getTerminalIds()).toEqual(['busy', 'pinned', 'used']), 5000);
  expect(listTerminals()).toMatchObject([
    { sessionId: 'busy', hasShellChildren: true, lastCommand: 'sleep 60' },
    { sessionId: 'pinned', hasShellChildren: false, pinned: true },
    { sessionId: 'used', hasShellChildren: false, lastActivityAt: expect.any(Number) },
  ]);
});

test('nobody waits for a client that is behind: it sees the latest screen, and in the end has it all', async () => {
  const home = newUser();
  const host = startTerminalHost();
  const slow = page(host, 'window:slow', 't');
  let [sent, isReading] = [0, false];
  const waiting: (() => void)[] = [];
  // The second function tells whether a client can take more: undefined means yes, a promise means
  // wait. The slow page is held until its promises are resolved below.
  host.events.subscribe(
    ({ target, args }) => {
      if (target === 'window:slow') sent += String(args[0]).length;
    },
    (clientId) => {
      if (isReading || clientId !== 'window:slow') return undefined;
      return new Promise((resolve) => waiting.push(resolve));
    },
  );
  await host.invoke('terminal:create', 't', home, 90, 30);
  await host.until('t', 'mine> ');
  await host.as('window:slow')('terminal:create', 't', home);
  // The file "over" appears once the whole flood has been printed. Then read holds the shell until
  // Enter, and exit 5 gives an end that can be recognised.
  const flood = 'yes "Gänseblümchen 🌼" | head -c 20000000; seq 5000; touch over; read; exit 5\r';
  await host.invoke('terminal:write', 't', flood);
  await vi.waitFor(() => readFileSync(join(home, 'over')), 15_000);
  // The flood has some 17 million characters. A client that is behind must have them skipped, not
  // kept for later.
  expect(sent).toBeLessThan(200_000);

  // Set before the waiting promises are resolved, so that the next question about this client is
  // answered with yes.
  isReading = true;
  for (const readOn of waiting) readOn();
  const fast = page(host, 'window:fast', 't');
  await host.as('window:fast')('terminal:create', 't', home);
  await vi.waitFor(async () => {
    await Promise.all([readAll(slow), readAll(fast)]);
    expect(linesOf(slow)).toEqual(linesOf(fast));
  }, 5000);

  // The page falls behind once more, now while the shell ends. It still has to receive the last
  // output, the "logout" of a login shell.
  isReading = false;
  await host.invoke('terminal:write', 't', '\r');
  await vi.waitFor(() => expect(host.payloads('terminal:exit:t')).toEqual([5]), 10_000);
  await readAll(slow);
  expect(linesOf(slow)[0]).toContain('logout');
});

test('a page whose connection was down gets the screen anew with its next word', async () => {
  const home = newUser();
  const host = startTerminalHost();
  await host.invoke('terminal:create', 't', home);
  await host.until('t', 'mine> ');
  // Collects who was sent output of this terminal. Output sent to all would put undefined into the
  // set and fail the comparison.
  const targets = () =>
    new Set(
      host.heard.flatMap(({ channel, target }) => (channel === 'terminal:data:t' ? [target] : [])),
    );

  host.clients.attach('window:new', 'window', ['ui']);
  // A page that asks for the list first has just loaded and gets no screen before it joins. The
  // other one starts with a question about the terminal, as a page does that had it before.
  await host.as('window:new')('terminal:list');
  await host.as('window:new')('terminal:isBusy', 't');
  host.clients.attach('window:back', 'window', ['ui']);
  await host.as('window:back')('terminal:isBusy', 't');

  await vi.waitFor(() => expect(targets()).toEqual(new Set(['window:1', 'window:back'])));
});

test('a tab that moves to another window keeps its terminal', async () => {
  const home = newUser();
  const host = startTerminalHost();
  await host.invoke('terminal:create', 't', home);
  await host.until('t', 'mine> ');
  const other = host.as('window:2');
  // Another window gets nothing until the terminal has been marked for transfer.
  expect(await other('terminal:attach', 't')).toBeNull();

  await host.invoke('terminal:markForTransfer', ['t']);
  const { data, cursor } = (await other('terminal:attach', 't')) ?? { data: '', cursor: 0 };
  // The old window closes its tab after the other one has taken over. This must not end the shell,
  // as the next command proves.
  await host.invoke('terminal:kill', 't');
  await other('terminal:write', 't', 'echo moved\r');
  await host.until('t', /E;echo moved.*moved\r\n/);

  expect(data).toContain('mine> ');
  // Reading on from the cursor starts exactly where the attached data ended, so the first new text
  // is the echo of the typed command, with nothing repeated or lost.
  expect((await other('terminal:readOutput', 't', cursor)).data).toMatch(/^echo moved/);
});

test('commands outside a terminal run in the environment of the user', async () => {
  const home = newUser();
  // The greeting must not get into the output of a command, while the exported variable has to
  // reach it.
  writeFileSync(join(home, '.bashrc'), 'echo hello; export GARDEN="roses $HOME"\n');
  const host = startTerminalHost();
  const run = (command: string) => host.invoke('terminal:executeCommand', home, command);

  // Success means that the command could be run. Its own failure shows only in the exit code.
  expect(await run('echo "$GARDEN"; pwd; exit 3')).toEqual({
    success: true,
    output: `roses ${home}\n${home}\n`,
    exitCode: 3,
  });
});
