import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fieldsOf } from '@brenvik/shared-types';
import { writeFileWhole } from '@brenvik/state';

/** How a user has set up the agents, for another computer of theirs. */
interface AgentSetup {
  /** The text of each file, by its path in the home folder: instructions and skills. */
  readonly files: Readonly<Record<string, string>>;
  /** The tool servers of Claude Code, without their keys. */
  readonly servers: Readonly<Record<string, unknown>>;
}

const INSTRUCTIONS = ['.claude/CLAUDE.md', '.codex/AGENTS.md'];
const SKILLS = '.claude/skills';
const CLAUDE = '.claude.json';
const MOST_BYTES = 1024 * 1024;
/** Nothing else in the home folder is written. */
const ALLOWED =
  /^\.(claude\/CLAUDE\.md|codex\/AGENTS\.md|claude\/skills\/(?!\.)[\w. -]+\/([\w -][\w. -]*\/)*[\w -][\w. -]*)$/;

const read = (path: string) => readFile(path, 'utf8').catch(() => undefined);
const readJson = async (path: string) => fieldsOf(JSON.parse((await read(path)) ?? '{}'));

export async function exportAgentSetup(home: string): Promise<AgentSetup> {
  const skills = await readdir(join(home, SKILLS), { recursive: true, withFileTypes: true }).catch(
    () => [],
  );
  const skillFiles = skills
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(home.length + 1));
  const files: Record<string, string> = {};
  for (const name of [...INSTRUCTIONS, ...skillFiles]) {
    const text = await read(join(home, name));
    if (text !== undefined && text.length <= MOST_BYTES && ALLOWED.test(name)) files[name] = text;
  }
  const { mcpServers } = await readJson(join(home, CLAUDE));
  const servers = Object.entries(fieldsOf(mcpServers)).map(([name, server]) => {
    const { env: _keys, headers: _alsoKeys, ...rest } = fieldsOf(server);
    return [name, rest];
  });
  return { files, servers: Object.fromEntries(servers) };
}

/** A file that differs is kept beside the new one, with ".before" after its name. Known tool servers stay as they are. */
export async function importAgentSetup(home: string, setup: unknown): Promise<void> {
  const { files, servers } = fieldsOf(setup);
  const texts = Object.entries(fieldsOf(files));
  const wrong = texts.find(([name, text]) => !ALLOWED.test(name) || typeof text !== 'string');
  if (wrong) throw new Error(`“${wrong[0]}” does not belong to the setup of agents.`);
  for (const [name, text] of texts) {
    const path = join(home, name);
    const before = await read(path);
    if (before === text) continue;
    await mkdir(dirname(path), { recursive: true });
    if (before !== undefined) await copyFile(path, `${path}.before`);
    await writeFileWhole(path, String(text));
  }
  const path = join(home, CLAUDE);
  const known = existsSync(path) ? await readJson(path) : {};
  const own = fieldsOf(known.mcpServers);
  const added = Object.entries(fieldsOf(servers)).filter(([name]) => !Object.hasOwn(own, name));
  if (added.length === 0) return;
  const mcpServers = { ...own, ...Object.fromEntries(added) };
  await writeFileWhole(path, JSON.stringify({ ...known, mcpServers }, null, 2));
}
