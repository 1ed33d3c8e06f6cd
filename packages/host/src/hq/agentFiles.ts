/*
 * Keeps one Markdown file of instructions per agent in step with the roster, and exchanges agents
 * with the `.claude/agents` folders of granted projects. Roster changes go out through `writeAll`,
 * and edits in the folder come back through `readBack`. Both share the map `known`, which keeps
 * one direction from echoing the other. At the start files are read back before they are written,
 * so that edits on disk win over the roster.
 */
import { mkdir, readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import {
  createTurns,
  done,
  failure,
  type ImportableAgent,
  IPC,
  messageOf,
  STARTER_SPECIALIST,
  type StaffAgent,
  type Stop,
  stopAll,
  suggestName,
} from '@brenvik/shared-types';
import { PRIVATE_FILE, PRIVATE_FOLDER, writeFileWhole } from '@brenvik/state';
import { readPlainFile } from '../files/readPlainFile';
import { watchFolder } from '../files/watchFolder';
import type { HostCore } from '../hostCore';
import type { CompanyLog } from './companyLog';
import { readProjectText } from './projectText';
import { frontMatter } from './skills/previewSkill';

const MOST_BYTES = 256 * 1024;
const AGENTS = '.claude/agents';

/** Ids become names of files, branches and folders. */
export const isAgentId = (id: unknown): id is string =>
  typeof id === 'string' && /^[a-z0-9-]{1,80}$/.test(id);

/** Each agent's instructions lie in a file that the user may edit. */
export function startAgentFiles({ router }: HostCore, log: CompanyLog): Stop {
  const folder = join(log.folder, 'agents');
  const fileOf = (id: string) => join(folder, `${id}.md`);
  const roster = () => log.record('roster') ?? [];
  const grants = () => log.record('company')?.grants ?? [];

  /** What each file held when it was last read or written. */
  const known = new Map<string, string>();
  // Both directions pass through the same `inTurn`, since each waits for the disk between looking
  // at `known` and setting it.
  const inTurn = createTurns();
  let isStopped = false;

  /** Writes instructions that were changed elsewhere. A file that the user is editing stays. */
  const writeAll = () =>
    inTurn(async () => {
      if (isStopped || roster().length === 0) return;
      await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER });
      for (const { id, prompt } of roster()) {
        // The prompt is compared with the text last seen, not with the disk. After an edit by the
        // user, `known` still equals the old prompt, so the file is skipped and the edit stays
        // until `readBack` takes it over.
        if (known.get(id) === prompt) continue;
        await writeFileWhole(fileOf(id), prompt, PRIVATE_FILE);
        // Set only after the write has succeeded, so a failed one is tried again at the next call.
        known.set(id, prompt);
      }
    });
  const keep = () =>
    writeAll().catch((error) => isStopped || console.error(`[hq] ${messageOf(error)}`));

  const readBack = (ids: readonly string[]) =>
    inTurn(async () => {
      for (const id of ids) {
        // A file that cannot be read gives undefined and is passed over, so deleting a file does
        // not empty the agent's prompt.
        const bytes = await readPlainFile(fileOf(id), MOST_BYTES).catch(() => undefined);
        // Looked up after the read, because the roster may have changed in the meantime. Nothing
        // is awaited from here to the write, so `agent` is still the member that the map replaces.
        const agent = roster().find((member) => member.id === id);
        const prompt = bytes?.toString();
        if (isStopped || !agent || prompt === undefined || prompt === known.get(id)) continue;
        // The roster write below sets off `writeAll` through the listener, which then finds this
        // text known and leaves the file alone.
        known.set(id, prompt);
        if (prompt === agent.prompt) continue;
        log.write([{ kind: 'agent.updated', agentId: id }], {
          roster: roster().map((member) => (member === agent ? { ...agent, prompt } : member)),
        });
      }
    });

  async function importable(projects: readonly string[]): Promise<ImportableAgent[]> {
    const granted = grants().filter(({ projectId }) => projects.includes(projectId));
    const found = granted.map(async ({ projectId, path = '' }) => {
      const names = await readdir(join(path, AGENTS)).catch(() => []);
      const files = names.filter((name) => name.endsWith('.md'));
      return Promise.all(
        files.map(async (name) => {
          const file = join(path, AGENTS, name);
          const text = await readProjectText(path, file, MOST_BYTES).catch(() => '');
          const description = frontMatter(text, 'description');
          // Without a name in its front matter, `reviewer.md` is offered as `reviewer`.
          return {
            ...{ file, projectId, name: frontMatter(text, 'name') ?? basename(name, '.md') },
            ...(description && { description }),
          };
        }),
      );
    });
    return (await Promise.all(found)).flat();
  }

  // The user may have edited them while the service was not running.
  void readBack(roster().map(({ id }) => id)).then(keep);
  return stopAll([
    () => {
      isStopped = true;
    },
    watchFolder(
      folder,
      (paths) => void readBack([...paths].map((path) => basename(path, '.md')).filter(isAgentId)),
    ),
    log.onWrite(({ records }) => {
      if (records.includes('roster')) keep();
    }),
    router.register(IPC.hq.agentFile, async (_, id) => {
      if (!roster().some((agent) => agent.id === id)) return null;
      // Awaited so that a new agent's file exists before its place is told. Unlike in `keep`, a
      // failure reaches the caller.
      await writeAll();
      return { dir: folder, file: `${id}.md` };
    }),
    router.register(IPC.hq.exportAgent, async (_, { agentId, projectId }) => {
      const agent = roster().find(({ id }) => id === agentId);
      const grant = grants().find((other) => other.projectId === projectId);
      if (!agent || !grant?.path) return failure('This person or this project is gone.');
      try {
        await mkdir(join(grant.path, AGENTS), { recursive: true });
        await writeFileWhole(join(grant.path, AGENTS, `${agentId}.md`), subagentText(agent));
        return done;
      } catch (error) {
        return failure(`The file could not be written: ${messageOf(error)}`);
      }
    }),
    router.register(IPC.hq.importable, (_, projects) => importable(projects)),
    router.register(IPC.hq.importAgent, async (_, file) => {
      // Only files that were offered are read.
      const offered = await importable(grants().map(({ projectId }) => projectId));
      const found = offered.find((agent) => agent.file === file);
      if (!found) return failure('This file is no agent of one of your projects.');
      const { path = '' } = grants().find((one) => one.projectId === found.projectId) ?? {};
      // Arguments are evaluated in order, so the roster is read after the file, and the new id is
      // chosen against the same roster that the write extends.
      const agent = importedAgent(found, await readProjectText(path, file, MOST_BYTES), roster());
      log.write([{ kind: 'agent.hired', agentId: agent.id, by: 'user' }], {
        roster: [...roster(), agent],
      });
      return { ...done, id: agent.id };
    }),
  ]);
}

function importedAgent(
  { name, description = '' }: ImportableAgent,
  text: string,
  roster: readonly StaffAgent[],
): StaffAgent {
  // "API & Docs" becomes `api-docs`. If that is taken, `api-docs-2` is tried, then `api-docs-3`.
  // The cut at 60 leaves room for the number within the 80 characters that `isAgentId` allows.
  const start =
    name
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .slice(0, 60) || 'agent';
  let id = start;
  for (let number = 2; roster.some((agent) => agent.id === id); number += 1)
    id = `${start}-${number}`;
  // Later keys replace those of the starter, which supplies the rest. The prompt loses its front
  // matter up to the next line that begins with `---`; a text that does not open with such a block
  // is kept whole.
  return {
    ...STARTER_SPECIALIST,
    ...{ id, description, role: name, skill: description || name },
    name: suggestName(roster.map((agent) => agent.name)),
    prompt: text.replace(/^\uFEFF?---\r?\n[\s\S]*?\r?\n---\s*/, ''),
  };
}

/** A subagent of Claude Code. Every text is quoted, because a colon or a hash would change its meaning. */
function subagentText({ id, role, description, tools, prompt }: StaffAgent): string {
  // The tools become one quoted string: `Read` and `Bash` give `tools: "Read, Bash"`.
  const lines = [
    `name: ${JSON.stringify(id)}`,
    `description: ${JSON.stringify(description || role)}`,
    `tools: ${JSON.stringify(tools.join(', '))}`,
  ];
  return `---\n${lines.join('\n')}\n---\n\n${prompt.trim()}\n`;
}
