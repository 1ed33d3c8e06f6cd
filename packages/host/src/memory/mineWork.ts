import { agentName, type Vault } from '@brenvik/memory';
import { type MemorySettings, messageOf } from '@brenvik/shared-types';
import { loadSettings } from '@brenvik/state';
import type { HostCore } from '../hostCore';
import { OWN_REQUEST } from '../ownRequest';
import { createTextWriter } from '../texts/createTextWriter';
import { createBlockReader, NOTE_FORM, noteOf } from './noteBlocks';
import { vaultsOf } from './vaults';

/** What an agent has done, as far as notes can come of it. */
export interface FinishedWork {
  readonly source: keyof NonNullable<MemorySettings['sources']>;
  readonly projectPath: string;
  /** The id of a provider, or the name of a program. */
  readonly agent: string;
  readonly request: string;
  readonly reply: string;
}

/** A greeting or a short answer teaches nobody. */
const LEAST_CHARS = 400;
const MOST_CHARS = 12_000;
const RELATED = 12;
const MOST_NOTES = 3;
const FORM = `You keep the memory of a software project. From this piece of work, write down only what a later session must know and cannot see in the code: decisions with their reason, traps, conventions that the user asked for. Most work teaches nothing new: then answer "Nothing." Write at most ${MOST_NOTES} notes, and none that is known already.\n\n${NOTE_FORM}`;

const clip = (text: string) =>
  text.length <= MOST_CHARS
    ? text
    : `${text.slice(0, MOST_CHARS / 2)}\n…\n${text.slice(-MOST_CHARS / 2)}`;

/** Writes notes about finished work, one piece after the other, as far as the settings allow it. */
export function createMining(core: HostCore) {
  const vaults = vaultsOf(core);
  const writer = createTextWriter(core);
  const stopping = new AbortController();
  let last = Promise.resolve();

  function isWanted({ source, request, reply }: FinishedWork): boolean {
    const { enabled, sources } = loadSettings(core.stateDir).memory ?? {};
    if (enabled === false || request.length + reply.length < LEAST_CHARS) return false;
    return source === 'externalClis' ? sources?.externalClis === true : sources?.[source] !== false;
  }

  async function mine(work: FinishedWork): Promise<void> {
    if (stopping.signal.aborted || !isWanted(work)) return;
    const { projectPath, agent, request, reply } = work;
    const vault: Vault = await vaults.of(projectPath);
    const related = vault.search(`${request} ${reply}`.slice(0, 2000), RELATED);
    const known = related.map(({ slug, title }) => `- ${slug}: ${title}`).join('\n');
    const answer = await writer.write(OWN_REQUEST, 'memory', {
      instructions: FORM,
      prompt: `<known-notes>\n${known}\n</known-notes>\n<request>\n${clip(request)}\n</request>\n<reply>\n${clip(reply)}\n</reply>`,
      signal: stopping.signal,
      mostChars: 20_000,
    });
    // Without a model there is nothing to learn from, and nobody has asked for this.
    if (!answer.success) return;
    const titles = new Set(vault.list().map(({ title }) => title.toLowerCase()));
    const notes = createBlockReader('note')(answer.text)
      .flatMap((block) => noteOf(block) ?? [])
      .filter(({ title }) => !titles.has(title.toLowerCase()))
      .slice(0, MOST_NOTES);
    for (const note of notes) vault.write(note, agentName(agent));
    if (notes.length > 0) vaults.changed(projectPath);
  }

  return {
    /** Nobody waits for it. */
    add(work: FinishedWork): void {
      last = last
        .then(() => mine(work))
        .catch((error) => console.error(`[memory] ${messageOf(error)}`));
    },
    stop: () => stopping.abort(),
  };
}
