/*
 * Offers searching, reading and writing notes as three MCP tools. Each handler first awaits
 * currentVault, which checks the user's switch, finds the right folders, keeps one vault open and
 * refreshes it. Reading and writing also share a map of the bodies this session has seen, which
 * gives a later write its base for joining. The tools are registered before the server connects,
 * and the process ends with its input.
 */
import { loadSettings, userStateDir } from '@brenvik/state';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { z } from 'zod';
import { agentName } from './agentNames';
import { NOTE_TYPES } from './noteText';
import { openVault, type Vault } from './vault';
import { projectAround, vaultFolders } from './vaultFolders';

/*
 * The notes of the project in which this program starts, as tools for an agent. It speaks MCP on its standard input and
 * output, and needs neither the app nor the service.
 */

const stateDir = userStateDir();
/** Brenvik names both for the agents of its chats. */
const { BRENVIK_MEMORY_PROJECT: givenProject, BRENVIK_MEMORY_AGENT: givenAgent } = process.env;

/** Problems with stored state go to the standard error output, as the other one belongs to the agent. */
console.log = console.info = console.error;

const server = new McpServer(
  { name: 'brenvik-memory', version: '1.0.0' },
  {
    instructions:
      'The memory of this project: notes of earlier sessions. Search it before you begin, and write down what later sessions should know.',
  },
);
/**
 * Asked anew with each use, because the client tells its name only when it connects, after this
 * line has run.
 */
const agent = () => givenAgent ?? agentName(server.server.getClientVersion()?.name ?? 'unknown');

let opened: { readonly notes: string; readonly vault: Vault } | undefined;

/** The user may have moved the notes, or changed them, since the last call. */
async function currentVault(): Promise<Vault> {
  // Only an explicit false switches the memory off. A missing setting leaves it on.
  if (loadSettings(stateDir).memory?.enabled === false) {
    throw new Error('The user has switched the memory of projects off.');
  }
  const project = givenProject ?? projectAround(stateDir, process.cwd());
  const folders = vaultFolders(stateDir, project);
  // The folder of the notes tells whether the open vault is still the right one. If it has
  // changed, the old vault is closed before another is opened, so at most one is held.
  if (opened?.notes !== folders.notes) {
    opened?.vault.close();
    opened = { notes: folders.notes, vault: openVault(folders) };
  }
  // Searches use the index, so changes by other programs must be taken in before a handler gets
  // the vault.
  await opened.vault.refresh();
  return opened.vault;
}

const answer = (text: string) => ({ content: [{ type: 'text' as const, text }] });
/** What this session has read. A note that it writes is joined with what others wrote since. */
const read = new Map<string, string>();

server.registerTool(
  'memory_search',
  {
    description:
      'Finds notes about this project by words: decisions, gotchas, conventions and insights of earlier sessions.',
    inputSchema: { query: z.string(), limit: z.number().int().min(1).max(50).optional() },
    annotations: { readOnlyHint: true, openWorldHint: false },
  },
  async ({ query, limit = 10 }) => {
    const vault = await currentVault();
    const found = vault.search(query, limit);
    // One entry for each note found, so that the log tells when a note last turned up. A search
    // without results hands over an empty list.
    vault.log(found.map(({ slug }) => ({ agent: agent(), kind: 'searched', noteSlug: slug })));
    const lines = found.map(({ slug, title, type, updatedAt, supersededBy }) => {
      const state = supersededBy ? `, replaced by ${supersededBy}` : '';
      return `- ${slug}: ${title} (${type}, ${updatedAt.slice(0, 10)}${state})`;
    });
    // With no results the joined text is empty, and the sentence takes its place.
    return answer(lines.join('\n') || 'No note has these words.');
  },
);

server.registerTool(
  'memory_read',
  {
    description: 'Reads one note.',
    inputSchema: { slug: z.string() },
    annotations: { readOnlyHint: true, openWorldHint: false },
  },
  async ({ slug }) => {
    const vault = await currentVault();
    const note = vault.read(slug);
    if (!note) throw new Error(`There is no note "${slug}".`);
    // Only the body is remembered, without the heading and tags that the answer adds. It has to be
    // the stored text to serve as the base of a later write.
    read.set(slug, note.body);
    vault.log([{ agent: agent(), kind: 'read', noteSlug: slug }]);
    const { title, type, tags, supersededBy } = note.frontmatter;
    const state = supersededBy ? `Replaced by [[${supersededBy}]].\n` : '';
    return answer(`# ${title}\n${[type, ...tags].join(', ')}\n${state}\n${note.body}`);
  },
);

server.registerTool(
  'memory_write',
  {
    description:
      'Keeps what later sessions should know: a decision with its reason, a trap, a convention, or how something works. One short note for each matter, in Markdown, linked to others by [[slug]]. Nothing that the code or its history tells, and no secrets. To change a note, read it first and give its slug.',
    inputSchema: {
      title: z.string().min(1).max(200),
      type: z.enum(NOTE_TYPES),
      body: z.string().min(1).max(100_000),
      tags: z.array(z.string()).optional(),
      slug: z.string().optional().describe('The note to change. Without it, a new one is made.'),
      replaces: z.string().optional().describe('An outdated note that this one replaces.'),
    },
    annotations: { destructiveHint: false, openWorldHint: false },
  },
  async ({ replaces, ...note }) => {
    const vault = await currentVault();
    // Undefined for a new note and for one that this session has not seen. The vault then has no
    // base and cannot tell which lines the agent meant to remove.
    const basedOn = note.slug === undefined ? undefined : read.get(note.slug);
    const slug = vault.write({ ...note, basedOn }, agent());
    // The stored body can differ from the given one: secrets are taken out and lines of others are
    // joined in. Remembering the given text would make the next write compare with something that
    // was never in the file.
    const written = vault.read(slug);
    if (written) read.set(slug, written.body);
    // The new note is written first, as supersede demands that both exist. A note is not marked as
    // replaced by itself.
    if (replaces !== undefined && replaces !== slug) vault.supersede(replaces, slug);
    return answer(`Saved as [[${slug}]].`);
  },
);

await server.connect(new StdioServerTransport());
// When the agent closes its end, nobody can call the tools any more, so the process does not
// linger.
process.stdin.on('end', () => process.exit());
