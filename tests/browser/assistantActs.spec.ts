/*
 * Plays the service's part towards the page, so that each test decides what the assistant asks for
 * and sees exactly what the page answers. An init script puts a proxy around the assistant part of
 * `platform`: it keeps the page's listeners, and collects its answers in `told` instead of passing
 * them on. The helpers call those listeners, and `ask` waits for the next entry in `told`. The
 * script works only from the next load on, so standBetween reloads the page before a test may use
 * it.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  AssistantAction,
  Bridge,
  WindowCommand,
  WindowCommandResult,
} from '@brenvik/shared-types';
import type { AppWindow } from '../support/runningApp';
import { expect, test } from '../support/test';

type Assistant = Record<string, (...args: unknown[]) => unknown>;
interface Spied {
  bridge?: Bridge;
  told: unknown[][];
  ask: (event: string, asked: unknown) => void;
}

/** Stands between the page and the service: it asks for acts, and hears the answers. */
async function standBetween({ page, app }: AppWindow) {
  await page.addInitScript(() => {
    const scope = globalThis as unknown as Spied;
    const heard: Record<string, (asked: unknown) => void> = {};
    let spied: object | undefined;
    scope.told = [];
    // An event that no listener has registered for is dropped without an error; `ask` then fails
    // when its poll runs out.
    scope.ask = (event, asked) => heard[event]?.(asked);
    const spyOn = (assistant: Assistant) =>
      new Proxy(assistant, {
        get(_real, name: string) {
          if (/^on(PerformAction|RevertAction|WindowCommand|AppCommand)$/.test(name))
            return (listener: (asked: unknown) => void) => {
              // One listener is kept per event, so a later registration replaces the earlier one.
              heard[name] = listener;
              return () => delete heard[name];
            };
          // These calls end here and do not reach the service. A call actionStarted('1', id) is
          // kept as ['actionStarted', '1', id].
          if (/^(action|windowCommand|appCommand)/.test(name))
            return (...args: unknown[]) => scope.told.push([name, ...args]);
          return assistant[name];
        },
      });
    Object.defineProperty(globalThis, 'platform', {
      configurable: true,
      // With a getter alone, an assignment to `platform` in strict code would throw. The empty
      // setter lets it pass without effect.
      set() {},
      get() {
        const { bridge } = scope;
        // Built once, so that each read of `platform` gives the same object and the same
        // listeners. While there is no bridge yet, the result stays undefined and the next read
        // tries again.
        spied ??= bridge && {
          ...Object.fromEntries(Object.entries(bridge)),
          assistant: spyOn({ ...bridge.assistant } as unknown as Assistant),
        };
        return spied;
      },
    });
  });
  await app.getByText('New shell').first().waitFor();
  await app.evaluate(() => location.reload());
  // On the old page `told` is undefined, which does not equal an empty list, so the check below
  // passes only on the page that ran the init script.
  const told = () => app.evaluate(() => (globalThis as unknown as Spied).told);
  // The old page may still be there for a moment.
  await expect(async () => expect(await told()).toEqual([])).toPass();
  await app.getByText('New shell').first().waitFor();

  /** Answers what the page has told the service since. */
  async function ask(event: string, asked: object): Promise<unknown[]> {
    // The count is taken before asking, and exactly one more entry is expected. Asks must
    // therefore not overlap, or one would read the other's answer.
    const before = (await told()).length;
    await app.evaluate(([name, value]) => (globalThis as unknown as Spied).ask(name, value), [
      event,
      asked,
    ] as const);
    await expect.poll(async () => (await told()).length).toBe(before + 1);
    return (await told()).at(-1) ?? [];
  }
  return {
    told,
    perform: (action: AssistantAction) => ask('onPerformAction', action),
    command: (id: string, command: WindowCommand['command']) =>
      ask('onWindowCommand', { id, command }),
    // Unlike the others this does not wait for an answer, so the caller has to look for the effect
    // on the page.
    revert: (action: AssistantAction) =>
      app.evaluate(
        (value) => (globalThis as unknown as Spied).ask('onRevertAction', value),
        action,
      ),
  };
}

test('an agent that the assistant starts gets its task whole and once, and undo ends it', async ({
  home,
  workspace,
}) => {
  const { app, page } = workspace;
  const program = join(home.folder, 'claude');
  const heard = join(home.folder, 'heard');
  // Stands in for the agent. Each argument is written in its own brackets, so a task split in two
  // would read [a][b], and appending makes a second start visible. The sleep keeps the program
  // alive until the undo.
  await writeFile(program, `#!/bin/sh\nprintf '[%s]' "$@" >> ${heard}; sleep 100\n`, {
    mode: 0o755,
  });
  // The home folder comes first in PATH, so a shell that reads this profile finds the script above
  // as `claude`.
  await writeFile(join(home.folder, '.bash_profile'), `PATH=${home.folder}:$PATH\n`);
  const service = await standBetween(workspace);
  // The settings are open when the act arrives, so it has to work without the shells in view.
  await page.keyboard.press('Control+,');
  await app.getByRole('button', { name: 'Back to app' }).waitFor();

  // Quotes, a backslash, $(…), a line break and backticks would each be changed or run by a shell
  // if the task were not quoted well.
  const task = "don't drop C:\\ or $(this),\nnor `that`";
  const action = { id: '1', tool: 'start_agent', task, title: 'Helper' } as const;
  const answer = await service.perform(action);
  expect(answer).toEqual(['actionStarted', '1', expect.any(String)]);
  // The connection broke, and the service asks once more.
  expect(await service.perform(action)).toEqual(answer);

  const row = app.getByRole('button', { name: 'Helper', exact: true });
  await expect(row).toBeVisible();
  await expect.poll(() => readFile(heard, 'utf8').catch(() => '')).toBe(`[${task}]`);
  await service.revert({ ...action, terminalId: String(answer[2]) });
  await expect(row).toBeHidden();
});

test('the assistant arranges shells in another project, and is told what did not work', async ({
  project,
  workspace,
}) => {
  const service = await standBetween(workspace);
  const { path } = project;
  const other = join(path, '..', 'pond');
  await mkdir(other);
  // The page is handed a second folder, while the first command below names the first project by
  // its path.
  await workspace.app.evaluate(
    (folder) =>
      dispatchEvent(new CustomEvent('brenvik:open-in-editor', { detail: { path: folder } })),
    other,
  );
  const title = 'A title that is far too long for the narrow list of shells beside them';
  const opened = await service.command('1', { kind: 'new', projectPath: path, title });
  expect(opened).toEqual([
    'windowCommandResult',
    { id: '1', ok: true, detail: `Opened "${title}".`, terminalId: expect.any(String) },
  ]);
  const { terminalId } = opened[1] as WindowCommandResult;
  // The title has 70 characters. The answer repeats it whole, but the button carries the first 60,
  // ending in "shells b".
  await expect(
    workspace.app.getByRole('button', { name: title.slice(0, 60), exact: true }),
  ).toBeVisible();

  // A blank title, an unknown terminal and a missing folder have to be refused with an answer. The
  // last command must still work after those three.
  const commands: [WindowCommand['command'], object][] = [
    [{ kind: 'rename', terminalId: terminalId ?? '', title: ' ' }, { ok: false }],
    [{ kind: 'close', terminalId: 'elsewhere' }, { ok: false }],
    [
      { kind: 'new', cwd: '/nowhere' },
      { ok: false, detail: 'The folder "/nowhere" does not exist.' },
    ],
    [{ kind: 'open-file', file: join(path, 'notes.md') }, { ok: true }],
  ];
  for (const [index, [command, told]] of commands.entries())
    expect(await service.command(`c${index}`, command)).toMatchObject([expect.anything(), told]);
});

test('what the user types while the assistant runs a command does not get into its shell', async ({
  workspace,
}) => {
  const { app, page } = workspace;
  const service = await standBetween(workspace);
  await app.getByRole('button', { name: 'Assistant', exact: true }).click();
  const field = app.getByRole('textbox', { name: 'Ask the assistant' });
  await expect(field).toBeFocused();

  // The shell has to work out the sum: "sum: 42" is not in the command's own text, so only its
  // output can match.
  const task = 'echo sum: $((40 + 2))';
  const action = { id: '1', tool: 'run_command', task, title: 'Sum' } as const;
  // Not awaited yet, so that the typing overlaps with the start of the shell. The 56 characters at
  // 40 ms each take over two seconds.
  const acts = service.perform(action);
  const typed = 'and then water the beans, but only where the soil is dry';
  await page.keyboard.type(typed, { delay: 40 });
  await acts;

  await expect(app.getByRole('region', { name: 'Sum' })).toContainText('sum: 42');
  // The whole sentence in the field means that no key went to the new shell, even if that shell
  // took the focus briefly.
  await expect(field).toHaveValue(typed);
  await expect(field).toBeFocused();
});
