import { createReadStream } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { knownProjectAround } from '@brenvik/memory';
import { fieldsOf, type Stop, textOf } from '@brenvik/shared-types';
import { loadRecord, loadSettings, updateRecord } from '@brenvik/state';
import { linesOf } from '../agents/program/linesOf';
import type { HostCore } from '../hostCore';
import type { FinishedWork } from './mineWork';

/** Sessions that are older were forgotten by the user, too. */
const RECENT_MS = 7 * 24 * 60 * 60 * 1000;
/** A session has ended, or pauses, when nothing was written for so long. */
const QUIET_MS = 5 * 60 * 1000;
const LOOK_MS = 60 * 1000;
const RECORD = 'memorySessions';
/** How much of each file is known, by its path. */
type Known = Readonly<Record<string, number>>;

const FOLDERS = [
  { agent: 'claude', path: ['.claude', 'projects'] },
  { agent: 'codex', path: ['.codex', 'sessions'] },
] as const;

interface Said {
  readonly folder?: string | null;
  readonly role?: 'user' | 'assistant';
  readonly text?: string;
  /** Brenvik has started this session, and learns from it elsewhere. */
  readonly isOurs?: boolean;
}

function wordsOf(content: unknown): string {
  if (typeof content === 'string') return content;
  const parts = Array.isArray(content) ? content.map(fieldsOf) : [];
  const texts = parts.flatMap(({ type, text }) =>
    /^(input_|output_)?text$/.test(String(type)) ? [textOf(text) ?? ''] : [],
  );
  // The programs add messages of their own, which begin with a tag.
  return texts.filter((text) => !text.startsWith('<')).join('\n');
}
const roleOf = (role: unknown) => (role === 'user' || role === 'assistant' ? role : undefined);

/** One line of a session's file, in the form of either program. */
function readLine(line: string): Said {
  const entry = fieldsOf(parse(line));
  const payload = fieldsOf(entry.payload);
  if (entry.type === 'session_meta') {
    return { folder: textOf(payload.cwd), isOurs: payload.originator === 'brenvik' };
  }
  const message = entry.type === 'response_item' ? payload : fieldsOf(entry.message);
  if (entry.isSidechain === true || entry.isMeta === true) return {};
  return {
    ...{ folder: textOf(entry.cwd), role: roleOf(message.role), text: wordsOf(message.content) },
    // This is how programs start it. People have "cli".
    isOurs: String(entry.entrypoint).startsWith('sdk'),
  };
}
function parse(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    return undefined; // still being written
  }
}

/** What was said after `start`, and where. */
async function readSession(path: string, start: number) {
  const texts = { user: [] as string[], assistant: [] as string[] };
  let folder: string | null | undefined;
  let position = 0;
  for await (const line of linesOf(createReadStream(path, 'utf8'))) {
    position += Buffer.byteLength(line) + 1;
    const said = readLine(line);
    if (said.isOurs) return undefined;
    folder ??= said.folder;
    if (position > start && said.role && said.text) texts[said.role].push(said.text);
  }
  return { folder, request: texts.user.join('\n\n'), reply: texts.assistant.join('\n\n') };
}

/** Learns from sessions of Claude Code and Codex that the user runs in a terminal, when the settings say so. */
export function createTerminalSessions(
  { stateDir }: Pick<HostCore, 'stateDir'>,
  home: string,
  learn: (work: FinishedWork) => void,
) {
  async function sweep(now = Date.now()): Promise<void> {
    const { enabled, sources } = loadSettings(stateDir).memory ?? {};
    if (enabled === false || sources?.externalClis !== true) return;
    const known = loadRecord<Known>(stateDir, RECORD) ?? {};
    const seen: Record<string, number> = {};
    for (const { agent, path: names } of FOLDERS) {
      const top = join(home, ...names);
      const files = await readdir(top, { recursive: true }).catch(() => []);
      for (const name of files.filter((one) => one.endsWith('.jsonl'))) {
        const path = join(top, name);
        const { size, mtimeMs } = (await stat(path).catch(() => undefined)) ?? {
          size: 0,
          mtimeMs: 0,
        };
        if (now - mtimeMs > RECENT_MS) continue;
        const start = known[path] ?? 0;
        seen[path] = start;
        if (size === start || now - mtimeMs < QUIET_MS) continue;
        seen[path] = size;
        const session = await readSession(path, start).catch(() => undefined);
        const projectPath = session?.folder && knownProjectAround(stateDir, session.folder);
        if (session && projectPath)
          learn({ source: 'externalClis', agent, projectPath, ...session });
      }
    }
    if (JSON.stringify(seen) !== JSON.stringify(known)) {
      updateRecord<Known>(stateDir, RECORD, () => seen);
    }
  }
  return {
    sweep,
    start(): Stop {
      let running = Promise.resolve();
      const timer = setInterval(() => {
        running = running.then(() => sweep()).catch((error) => console.error('[memory]', error));
      }, LOOK_MS);
      return () => clearInterval(timer);
    },
  };
}
