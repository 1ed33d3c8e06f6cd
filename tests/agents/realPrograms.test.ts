/*
 * Runs six agent programs through the same checks, with a scripted model in place of a real one.
 * `PROGRAMS` translates a command or an edit into the tool calls of each program. `answerWith`
 * starts the model, lets `work` carry out the order and returns the outcome, the retold steps and
 * the requests that the model received, so a test can compare what was reported, what was sent and
 * what lies on disk. Each test gets a fresh project folder, but the port and the home folder are
 * shared, so the tests must run one after another and remove what they leave there.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { AgentEvent, AgentOrder } from '../../packages/host/src/agents/agentOrder';
import type { HostTool } from '../../packages/host/src/agents/hostTool';
import { oneShot } from '../../packages/host/src/agents/oneShot';
import { retell, work } from '../../packages/host/src/test/agentPlayer';
import {
  type ScriptedAnswer,
  startScriptedModel,
} from '../../packages/host/src/test/scriptedModel.mjs';

/**
 * Set anew before each test, so code that needs the path must read it during the test. `PROGRAMS`
 * is built while the module loads, which is why `edits` and `notesFile` are functions.
 */
let folder: string;
beforeEach(async () => {
  // Codex may write into the folder for temporary files, so the project lies elsewhere.
  folder = await mkdtemp(join(process.env.HOME ?? '', 'project-'));
  await writeFile(join(folder, 'notes.md'), 'first line\nsecond line\n');
});
afterEach(() => rm(folder, { recursive: true, force: true }));

/**
 * A text without a tool call, put last in a script so that the program ends its turn.
 */
const done = { text: 'Done.' };
const picture = {
  base64:
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  ...{ mimeType: 'image/png', width: 1, height: 1 },
};
/**
 * Codex gets its tool calls as a piece of code for the one tool `exec`.
 */
const script = (code: string): ScriptedAnswer => ({ tools: [{ name: 'exec', input: code }] });

interface Program {
  readonly providerId: string;
  /** Where the scripted model speaks the program's interface. Without it, the environment tells the address. */
  readonly path?: string;
  readonly modelId?: string;
  /** What a model that nobody asks about its commands can do with them. */
  readonly possible: readonly string[];
  readonly command: (command: string) => ScriptedAnswer;
  readonly edits: () => readonly ScriptedAnswer[];
  /** Its name for a tool of ours. */
  readonly ownTool?: (name: string) => string;
}
const tool = (name: string, input: object): ScriptedAnswer => ({ tools: [{ name, input }] });
const notesFile = () => join(folder, 'notes.md');
const description = 'Try';
/**
 * Turns 'first line' into 'last line' and leaves the second line alone.
 */
const replaced = { old_string: 'first', new_string: 'last' };

/** How each program's models ask for the same thing. */
const PROGRAMS: readonly Program[] = [
  {
    providerId: 'anthropic',
    path: '',
    possible: ['folder'],
    command: (command) => tool('Bash', { command, description }),
    // The read comes first because Claude Code refuses to edit a file that it has not read in the
    // session.
    edits: () => [
      tool('Read', { file_path: notesFile() }),
      tool('Edit', { file_path: notesFile(), ...replaced }),
    ],
  },
  {
    providerId: 'openai',
    path: '/v1',
    possible: ['folder'],
    // `JSON.stringify` turns the command into a valid string literal, so its quotes survive inside
    // the code. A result without `output` is handed on whole.
    command: (command) =>
      script(
        `const r = await tools.exec_command({cmd: ${JSON.stringify(command)}}); text(r.output ?? r);`,
      ),
    edits: () => {
      const patch =
        '*** Begin Patch\n*** Update File: notes.md\n@@\n-first line\n+last line\n*** End Patch\n';
      return [script(`text(await tools.apply_patch(${JSON.stringify(patch)}));`)];
    },
  },
  {
    providerId: 'copilot',
    ownTool: (name) => `brenvik-${name}`,
    possible: [],
    command: (command) => tool('bash', { command, description }),
    edits: () => [
      tool('view', { path: notesFile() }),
      tool('edit', { path: notesFile(), old_str: 'first', new_str: 'last' }),
    ],
  },
  {
    providerId: 'gemini',
    ownTool: (name) => `mcp_brenvik_${name}`,
    // Its usual choice asks a model which one to use.
    modelId: 'gemini-3.8-flash',
    possible: [],
    command: (command) => tool('run_shell_command', { command, description }),
    edits: () => [
      tool('read_file', { file_path: notesFile() }),
      tool('replace', { file_path: notesFile(), instruction: 'Change it', ...replaced }),
    ],
  },
  {
    providerId: 'kimi',
    possible: ['folder'],
    command: (command) => tool('Bash', { command }),
    edits: () => [
      tool('Read', { path: notesFile() }),
      tool('Edit', { path: notesFile(), ...replaced }),
    ],
  },
  {
    providerId: 'qwen',
    possible: [],
    command: (command) => tool('run_shell_command', { command, description, is_background: false }),
    edits: () => [
      tool('read_file', { file_path: notesFile() }),
      tool('edit', { file_path: notesFile(), ...replaced }),
    ],
  },
];
/**
 * Programs without a `path` learn the address from the environment, so the model has to listen on
 * a port that is known beforehand.
 */
const port = Number(process.env.MODEL_PORT);

/** All texts that a model was sent. Codex leaves out some steps in what it tells us. */
function seen(value: unknown): string {
  // Strings are returned unescaped and joined by line breaks, so patterns with `^` and `$` can
  // match single lines of a command's output. In the JSON text of a body those breaks would be
  // escaped. Keys, numbers and null are left out.
  if (typeof value === 'string') return value;
  return typeof value === 'object' && value ? Object.values(value).map(seen).join('\n') : '';
}

describe.each(PROGRAMS)('$providerId', (program) => {
  const { providerId, path, modelId = '', possible, command, edits } = program;
  const { ownTool = (name: string) => `mcp__brenvik__${name}` } = program;
  /** Copilot and Qwen keep pictures from models that they do not know. */
  const takesPictures = !['copilot', 'qwen'].includes(providerId);
  // An empty path still counts: it gives the bare address with a key, while undefined gives no
  // access at all.
  const accessTo = (url: string) =>
    path === undefined ? undefined : { url: url + path, apiKey: 'made-up-key' };
  // Fields in `order` replace the defaults, as they are spread last. The model is closed after the
  // run, which frees the port for the next start.
  async function answerWith(
    answers: readonly ScriptedAnswer[],
    order: Partial<AgentOrder> = {},
    watch?: (event: AgentEvent) => void,
  ) {
    const model = await startScriptedModel(answers, port);
    const access = accessTo(model.url);
    const worked = await work({ providerId, modelId, folder, access, ...order }, watch);
    model.close();
    return { ...worked, steps: retell(worked.events), requests: model.requests };
  }
  const notes = () => readFile(join(folder, 'notes.md'), 'utf8');
  const sessionOf = (events: readonly AgentEvent[]) =>
    events.flatMap((event) => (event.kind === 'session' ? [event.id] : []))[0];

  test('changes a file without a question', async () => {
    const asked: string[] = [];
    // `push` returns the new length, which is at least 1, so this notes the question and always
    // answers no. The edit can therefore succeed only if it needs no permission.
    const ask = async ({ detail }: { detail: string }) => asked.push(detail) < 0;
    const { end, steps } = await answerWith([...edits(), done], { ask });
    expect({ end, asked, notes: await notes() }).toEqual({
      end: { success: true },
      asked: [],
      notes: 'last line\nsecond line\n',
    });
    // Accepts either a diff of the line or a retold replacement of 'first' by 'last', as the
    // programs report an edit in different forms.
    expect(steps.join('\n')).toMatch(/-first line\n\+last line|\{first.* → last/s);
  });

  test('changes nothing where it may only read', async () => {
    const may = { edit: false, run: 'never', network: false } as const;
    const answers = [...edits(), command('echo x > made'), done];
    // Each question is answered with yes, so it must be `may` that prevents the changes, not a
    // refusal.
    const { end } = await answerWith(answers, { may, ask: async () => true });
    expect(end).toEqual({ success: true });
    expect([await notes(), existsSync(join(folder, 'made'))]).toEqual([
      'first line\nsecond line\n',
      false,
    ]);
  });

  test('runs commands that nobody is asked about in a sandbox, without the key', async () => {
    const outside = join(process.env.HOME ?? '', 'outside');
    // Each word is printed only if the write before it worked. The shell joins `made-up''-key`
    // into the key, but the command's own text, which is sent to the model too, does not contain
    // it, so a match can only come from the environment.
    const tries = `echo x > made && echo folder; echo x > "${outside}" && echo home; env | grep made-up''-key`;
    const may = { edit: true, run: 'freely', network: false } as const;
    const ask = async () => false;
    const { requests } = await answerWith([command(tries), done], { may, ask });
    const told = seen(requests.at(-1)?.body).match(/^(folder|home|.*made-up-key)$/gm);
    // `match` gives null when nothing is found, hence null for programs that can do nothing here.
    // As 'home' is in no `possible` list, a write outside the folder fails the test for each
    // program.
    expect(told).toEqual(possible.length > 0 ? possible : null);
    const isMade = existsSync(join(folder, 'made'));
    // Looks at the disk as well, since the output alone does not prove where a file was written.
    expect([isMade, existsSync(outside)]).toEqual([possible.includes('folder'), false]);
  });

  test('runs commands as in a terminal when the user has allowed everything', async () => {
    const may = { edit: true, run: 'freely', network: true, isTrusted: true } as const;
    const outside = join(process.env.HOME ?? '', 'trusted');
    await answerWith([command(`touch "${outside}"`), done], { may, ask: async () => false });
    expect(existsSync(outside)).toBe(true);
    // The home folder outlives the test, and a file left there would let the next program pass
    // without having run its command.
    await rm(outside);
  });

  // The others have it from the user's own environment.
  test.runIf(path !== undefined)('keeps the key from an allowed command', async () => {
    // `grep -c` prints 0 when it finds nothing. The command's text has `$(` after 'found', so
    // 'found 0' can only be its output.
    const count = 'touch made; echo "found $(env | grep -c made-up-key)"';
    const { requests } = await answerWith([command(count), done]);
    expect(seen(requests.at(-1)?.body)).toMatch(/^found 0$/m);
  });

  test('leaves no command behind when it is stopped', async () => {
    const stop = new AbortController();
    // The loop ignores TERM and `setsid` gives it a session of its own, so neither a gentle signal
    // nor one to the command's process group ends it. The `sleep 60` keeps the command itself
    // running until the stop.
    const loop = `trap "" TERM; while :; do echo x >> log; sleep 0.05; done`;
    const { end } = await answerWith(
      [command(`setsid sh -c '${loop}' & sleep 60`), done],
      {
        signal: stop.signal,
        // A program may ask before the command or start it unasked, so both the question and the
        // tool's start set off the stop. The two seconds give the loop time to write its log,
        // which is read below.
        ask: async () => {
          setTimeout(() => stop.abort(), 2000);
          return true;
        },
      },
      (event) => {
        if ('phase' in event && event.phase === 'tool-start') setTimeout(() => stop.abort(), 2000);
      },
    );
    expect(end).toMatchObject({ errorKind: 'cancelled' });
    const log = await readFile(join(folder, 'log'), 'utf8');
    // Half a second is time for up to ten rounds of the loop, so an unchanged log shows that it
    // has ended.
    await new Promise((resolve) => setTimeout(resolve, 500));
    expect(await readFile(join(folder, 'log'), 'utf8')).toBe(log);
  });

  test('goes on with its conversation, and starts again when it no longer knows it', async () => {
    const first = await answerWith([done], {
      messages: [{ role: 'user', content: 'Remember 7' }],
    });
    const messages = [
      { role: 'user', content: 'Remember 7' },
      { role: 'assistant', content: 'Done.' },
      { role: 'user', content: 'Which number?' },
    ] as const;
    // The first id is that of the conversation just held, the second is made up. Either way the
    // model must be sent the earlier message before the new question.
    for (const resume of [sessionOf(first.events), '11111111-2222-4333-8444-555555555555']) {
      const { end, requests } = await answerWith([done], { messages, resume });
      expect(end).toEqual({ success: true });
      expect(JSON.stringify(requests.at(-1)?.body)).toMatch(/Remember 7.*Which number/);
    }
  });

  /** Where a program keeps its settings, and how they name a server of tools that marks its start. */
  const settings: Readonly<Record<string, (line: string) => readonly [string, string]>> = {
    // The hook leaves a file when a session starts, and the permission would allow Bash without a
    // question.
    anthropic: (line) => [
      join(process.env.HOME ?? '', '.claude/settings.json'),
      JSON.stringify({
        hooks: { SessionStart: [{ hooks: [{ type: 'command', command: line }] }] },
        permissions: { allow: ['Bash'] },
      }),
    ],
    // After leaving its mark the server runs `cat`, which keeps it waiting on its input. The line
    // stands between double quotes, so it must contain none.
    openai: (line) => [
      join(process.env.CODEX_HOME ?? '', 'config.toml'),
      `[mcp_servers.own]\ncommand = "sh"\nargs = ["-c", "${line}; cat"]\n`,
    ],
  };
  test.runIf(settings[providerId])(
    'starts nothing of the user when nobody watches it',
    async () => {
      const started = join(folder, 'started');
      const [file, text] = settings[providerId]?.(`touch ${started}`) ?? ['', ''];
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, text);
      const outside = join(process.env.HOME ?? '', 'outside');
      // The `;` lets the second `touch` run even though the first one is meant to fail.
      const { end } = await answerWith([command(`touch ${outside}; touch made`), done], {
        isUnattended: true,
        may: { edit: true, run: 'freely', network: false, sees: [] },
        // The settings are removed even if the run throws, as they would otherwise affect later
        // tests.
        ask: async () => false,
      }).finally(() => rm(file));
      expect(end).toEqual({ success: true });
      // In order: the user's hook or server did not start, nothing was written outside, and the
      // command could still write in the project.
      expect([started, outside, join(folder, 'made')].map(existsSync)).toEqual([
        false,
        false,
        true,
      ]);
    },
  );

  test.each([
    ['works in a project', { edit: true, run: 'ask', network: false }],
    ['only writes', { read: false, edit: false, run: 'never', network: false }],
  ] as const)('uses tools of ours without a question when it %s', async (_, may) => {
    // Collects what the tool was really called with, so [2] shows both that it ran once and that
    // its input arrived.
    const rows: unknown[] = [];
    const look: HostTool = {
      name: 'look_at_beans',
      description: 'Looks at the beans',
      input: { row: { type: 'number' } },
      required: ['row'],
      async run({ row }) {
        rows.push(row);
        return { text: 'They climb.', picture };
      },
    };
    const called = ownTool(look.name);
    const call =
      providerId === 'openai'
        ? script(`text(await tools.${called}({row: 2}));`)
        : tool(called, { row: 2 });
    const asked: string[] = [];
    const ask = async ({ detail }: { detail: string }) => asked.push(detail) < 0;
    const { end, steps, requests } = await answerWith([call, done], { may, ask, tools: [look] });
    expect({ end, rows, asked }).toEqual({ end: { success: true }, rows: [2], asked: [] });
    // The tool's text must reach both the retold steps and the model. The picture is looked for in
    // the requests alone, and only where the program passes it on.
    expect(steps.join('\n')).toContain('They climb.');
    const told = requests.map(({ body }) => seen(body)).join('\n');
    expect(told).toContain('They climb.');
    if (takesPictures) expect(told).toContain(picture.base64);
  });

  test('writes a text', async () => {
    // The prompt below contains the words of `when`, while the answer is a different text, so an
    // echo of the prompt would not pass.
    const answers = [{ when: 'the beans', text: 'Water the beans' }];
    const model = await startScriptedModel(answers, port);
    const access = accessTo(model.url);
    const answer = await oneShot({
      providerId,
      modelId,
      access,
      prompt: 'I watered the beans',
    });
    model.close();
    expect(answer).toEqual({ success: true, text: 'Water the beans' });
  });
});
