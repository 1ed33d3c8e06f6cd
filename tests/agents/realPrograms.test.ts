import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { AgentEvent, AgentOrder } from '../../packages/host/src/agents/agentOrder';
import { oneShot } from '../../packages/host/src/agents/oneShot';
import { retell, work } from '../../packages/host/src/test/agentPlayer';
import {
  type ScriptedAnswer,
  startScriptedModel,
} from '../../packages/host/src/test/scriptedModel.mjs';

let folder: string;
beforeEach(async () => {
  // Codex may write into the folder for temporary files, so the project lies elsewhere.
  folder = await mkdtemp(join(process.env.HOME ?? '', 'project-'));
  await writeFile(join(folder, 'notes.md'), 'first line\nsecond line\n');
});
afterEach(() => rm(folder, { recursive: true, force: true }));

const done = { text: 'Done.' };
const script = (code: string): ScriptedAnswer => ({ tools: [{ name: 'exec', input: code }] });

/** How each program's models ask for the same thing. */
const PROGRAMS = [
  {
    providerId: 'anthropic',
    path: '',
    command: (command: string): ScriptedAnswer => ({
      tools: [{ name: 'Bash', input: { command, description: 'Try' } }],
    }),
    edits: (): ScriptedAnswer[] => {
      const file_path = join(folder, 'notes.md');
      const input = { file_path, old_string: 'first', new_string: 'last' };
      return [
        { tools: [{ name: 'Read', input: { file_path } }] },
        { tools: [{ name: 'Edit', input }] },
      ];
    },
  },
  {
    providerId: 'openai',
    path: '/v1',
    command: (command: string) =>
      script(
        `const r = await tools.exec_command({cmd: ${JSON.stringify(command)}}); text(r.output ?? r);`,
      ),
    edits: () => {
      const patch =
        '*** Begin Patch\n*** Update File: notes.md\n@@\n-first line\n+last line\n*** End Patch\n';
      return [script(`text(await tools.apply_patch(${JSON.stringify(patch)}));`)];
    },
  },
];

describe.each(PROGRAMS)('$providerId', ({ providerId, path, command, edits }) => {
  async function answerWith(
    answers: readonly ScriptedAnswer[],
    order: Partial<AgentOrder> = {},
    watch?: (event: AgentEvent) => void,
  ) {
    const model = await startScriptedModel(answers);
    const access = { url: model.url + path, apiKey: 'made-up-key' };
    const worked = await work({ providerId, folder, access, ...order }, watch);
    model.close();
    return { ...worked, steps: retell(worked.events), requests: model.requests };
  }
  const notes = () => readFile(join(folder, 'notes.md'), 'utf8');
  const sessionOf = (events: readonly AgentEvent[]) =>
    events.flatMap((event) => (event.kind === 'session' ? [event.id] : []))[0];

  test('changes a file without a question', async () => {
    const asked: string[] = [];
    const ask = async ({ detail }: { detail: string }) => asked.push(detail) < 0;
    const { end, steps } = await answerWith([...edits(), done], { ask });
    expect({ end, asked, notes: await notes() }).toEqual({
      end: { success: true },
      asked: [],
      notes: 'last line\nsecond line\n',
    });
    expect(steps.join('\n')).toContain('-first line\n+last line');
  });

  test('changes nothing where it may only read', async () => {
    const may = { edit: false, run: 'never', network: false } as const;
    const answers = [...edits(), command('echo x > made'), done];
    const { end } = await answerWith(answers, { may, ask: async () => true });
    expect(end).toEqual({ success: true });
    expect([await notes(), existsSync(join(folder, 'made'))]).toEqual([
      'first line\nsecond line\n',
      false,
    ]);
  });

  test('runs commands that nobody is asked about in a sandbox, without the key', async () => {
    const outside = join(process.env.HOME ?? '', 'outside');
    const tries = `echo x > made && echo folder; echo x > "${outside}" && echo home; env | grep made-up-key`;
    const may = { edit: true, run: 'freely', network: false } as const;
    const ask = async () => false;
    const { events } = await answerWith([command(tries), done], { may, ask });
    const told = events.flatMap((event) => ('result' in event ? (event.result ?? '') : []));
    expect(told.join('\n').match(/^(folder|home|.*(made-up-key|<secret>))$/gm)).toEqual(['folder']);
    expect([existsSync(join(folder, 'made')), existsSync(outside)]).toEqual([true, false]);
  });

  test('runs commands as in a terminal when the user has allowed everything', async () => {
    const may = { edit: true, run: 'freely', network: true, isTrusted: true } as const;
    const outside = join(process.env.HOME ?? '', 'trusted');
    await answerWith([command(`touch "${outside}"`), done], { may, ask: async () => false });
    expect(existsSync(outside)).toBe(true);
    await rm(outside);
  });

  test('keeps the key from a command that the user allowed', async () => {
    const { events } = await answerWith([command('touch made; env | grep -c made-up-key'), done]);
    const told = events.flatMap((event) => ('result' in event ? (event.result ?? '') : []));
    expect(told.join('\n')).toMatch(/^0$/m);
  });

  test('leaves no command behind when it is stopped', async () => {
    const stop = new AbortController();
    const loop = `trap "" TERM; while :; do echo x >> log; sleep 0.05; done`;
    const { end } = await answerWith(
      [command(`setsid sh -c '${loop}' & sleep 60`), done],
      {
        signal: stop.signal,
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
    await new Promise((resolve) => setTimeout(resolve, 500));
    expect(await readFile(join(folder, 'log'), 'utf8')).toBe(log);
  });

  test('goes on with its conversation, and starts again when it no longer knows it', async () => {
    const first = await answerWith([done], { messages: [{ role: 'user', content: 'Remember 7' }] });
    const messages = [
      { role: 'user', content: 'Remember 7' },
      { role: 'assistant', content: 'Done.' },
      { role: 'user', content: 'Which number?' },
    ] as const;
    for (const resume of [sessionOf(first.events), '11111111-2222-4333-8444-555555555555']) {
      const { end, requests } = await answerWith([done], { messages, resume });
      expect(end).toEqual({ success: true });
      expect(JSON.stringify(requests.at(-1)?.body)).toMatch(/Remember 7.*Which number/);
    }
  });

  test('writes a text', async () => {
    const model = await startScriptedModel([{ when: 'the beans', text: 'Water the beans' }]);
    const access = { url: model.url + path, apiKey: 'made-up-key' };
    const answer = await oneShot({
      providerId,
      modelId: '',
      access,
      prompt: 'I watered the beans',
    });
    model.close();
    expect(answer).toEqual({ success: true, text: 'Water the beans' });
  });
});
