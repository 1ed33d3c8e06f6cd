import { chmod, copyFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { HistoryMessage } from '@brenvik/shared-types';
import type { AgentEnd, AgentEvent, AgentOrder } from '../agents/agentOrder';
import { runAgent } from '../agents/runAgent';

const recordings = join(import.meta.dirname, '../agents/recordings');

const PROVIDERS: Readonly<Record<string, string>> = { claude: 'anthropic', codex: 'openai' };

/** Puts programs on the search path that play recordings. */
export async function installPlayers(): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-players-'));
  const player = join(import.meta.dirname, 'playRecording.mjs');
  for (const name of ['claude', 'codex', 'copilot', 'gemini', 'grok', 'kimi', 'qwen']) {
    await writeFile(join(folder, name), `#!/bin/sh\nexec "${process.execPath}" "${player}" "$@"\n`);
    await chmod(join(folder, name), 0o755);
  }
  process.env.PATH = `${folder}:${process.env.PATH}`;
  // The startup files of a login shell would set another search path.
  process.env.SHELL = '/bin/false';
  return () => rm(folder, { recursive: true });
}

/** Runs an order to its end. What it does not say is as in a chat that asks before commands. */
export async function work(
  order: Partial<AgentOrder> & Pick<AgentOrder, 'providerId' | 'folder'>,
  watch: (event: AgentEvent) => void = () => {},
): Promise<{ readonly events: readonly AgentEvent[]; readonly end: AgentEnd }> {
  const run = runAgent({
    modelId: '',
    parameters: {},
    messages: [{ role: 'user', content: 'Go' }],
    may: { edit: true, run: 'ask', network: false },
    ask: async () => true,
    signal: new AbortController().signal,
    ...order,
  });
  const events: AgentEvent[] = [];
  for (;;) {
    const { done, value } = await run.next();
    if (done) return { events, end: value };
    events.push(value);
    watch(value);
  }
}

/**
 * Runs an order against a recording. With several names, the program is expected to be started as often. `told` holds the
 * arguments of the program, and the messages that it was sent.
 */
export async function play(
  names: string,
  order: Partial<AgentOrder> = {},
  watch?: (event: AgentEvent) => void,
) {
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-play-'));
  for (const [index, name] of names.split(' ').entries()) {
    const recording = join(recordings, `${name}.jsonl`);
    await copyFile(recording, join(folder, `recording-${index + 1}.jsonl`));
  }
  const [program = ''] = names.replace(/^acp-/, '').split('-');
  const providerId = PROVIDERS[program] ?? program;
  const worked = await work({ providerId, folder, ...order }, watch);
  const lines = (await readFile(join(folder, 'told.jsonl'), 'utf8')).trim().split('\n');
  await rm(folder, { recursive: true });
  const told = lines.map((line): Record<string, unknown> => JSON.parse(line));
  return { ...worked, told };
}

/** A message of the user with a picture. */
export const withPicture: HistoryMessage = {
  role: 'user',
  content: 'What is this?',
  attachments: [
    {
      ...{ id: 'a', name: 'icon.png', mimeType: 'image/png', kind: 'image', size: 1 },
      path: join(import.meta.dirname, '../../../../renderer/app/look/icon.png'),
      provenance: 'picker' as never,
    },
  ],
};

/** The events as lines that a reader can check. Pieces of text are put together. */
export function retell(events: readonly AgentEvent[]): string[] {
  const lines: string[] = [];
  const add = (start: string, text: string) => {
    const last = lines.at(-1);
    if (last?.startsWith(start)) lines[lines.length - 1] = last + text;
    else lines.push(start + text);
  };
  for (const event of events) {
    if (event.kind === 'text') add('says ', event.text);
    if (event.kind === 'tasks') {
      lines.push(
        `tasks ${event.steps.map(({ title, status }) => `${title}: ${status}`).join(', ')}`,
      );
    }
    if (event.kind !== 'activity') continue;
    const { phase, tool, detail, edit, result, isError, delta, parentCallId } = event;
    const change = edit ? ` {${edit.diff ?? `${edit.before} → ${edit.after}`}}` : '';
    if (phase === 'thinking') add('thinks ', delta ?? '');
    if (phase === 'tool-start') {
      lines.push(`${parentCallId ? '  ' : ''}${tool} ${detail ?? ''}${change}`);
    }
    if (phase === 'tool-update') lines.push(`changed${detail ? ` to ${detail}` : ''}${change}`);
    if (phase === 'tool-output') add('output ', delta ?? '');
    if (phase === 'tool-end')
      lines.push(`${isError ? 'failed' : 'ended'} ${(result ?? '').slice(0, 60)}`);
  }
  return lines;
}
