/*
 * Starts an agent that explores a project in the background and saves the notes found in its text
 * while it is still running. Starting returns as soon as the run is under way; progress, the end
 * and errors are told through events. The map of runs allows one run for each project, and its
 * controllers are what stopping uses.
 */
import type { RequestContext } from '@brenvik/host-core';
import { agentName } from '@brenvik/memory';
import { done, failure, IPC, type LearnState, messageOf, type Result } from '@brenvik/shared-types';
import { loadSettings } from '@brenvik/state';
import { runAgent } from '../agents/runAgent';
import type { HostCore } from '../hostCore';
import { modelParameters } from '../providers/modelParameters';
import { providerAccess } from '../providers/providerAccess';
import { createTextWriter } from '../texts/createTextWriter';
import { createBlockReader, NOTE_FORM, noteOf } from './noteBlocks';
import { vaultsOf } from './vaults';

const LONGEST_MS = 30 * 60 * 1000;
const TASK = `Get to know this project, and write the notes from which later sessions start. Look at the documentation, the manifest, the entry points, the main parts and the tests. Change nothing. Write 5 to 20 notes, each as soon as you know enough for it.\n\n${NOTE_FORM}`;

/** Lets an agent explore projects, one run for each, and keeps the notes that it writes. */
export function createLearning(core: HostCore) {
  const { events, stateDir } = core;
  const runs = new Map<string, AbortController>();
  const vaults = vaultsOf(core);
  const writer = createTextWriter(core);

  const tell = (state: LearnState) => events.emit(IPC.memory.learnState, state);

  async function explore(
    projectPath: string,
    { providerId, modelId }: { readonly providerId: string; readonly modelId: string },
    signal: AbortSignal,
  ): Promise<Result> {
    const vault = await vaults.of(projectPath);
    const agent = agentName(providerId);
    // The agent sees the slugs and titles that exist, so it can link to them and need not write
    // them again.
    const known = vault.list().map(({ slug, title }) => `- ${slug}: ${title}`);
    // The task stands before the list. The cut to 40,000 characters therefore takes the last
    // titles and leaves the instructions whole.
    const content = known.length > 0 ? `${TASK}\n\nKnown already:\n${known.join('\n')}` : TASK;
    const read = createBlockReader('note');
    const run = runAgent({
      ...{ providerId, modelId, folder: projectPath, signal },
      parameters: modelParameters(stateDir, providerId, modelId),
      access: await providerAccess(stateDir, providerId, modelId),
      messages: [{ role: 'user', content: content.slice(0, 40_000) }],
      may: { edit: false, run: 'never', network: false },
      // Whatever the run asks gets false at once, so it does not wait for a user.
      ask: async () => false,
    });
    for (;;) {
      // The generator's return value tells how the run ended. A for await loop would throw that
      // value away, so next() is called by hand.
      const { done: isOver, value } = await run.next();
      if (isOver) return value.success ? done : failure(value.error);
      if (value.kind === 'activity' && value.phase === 'tool-start') {
        const detail = [value.tool, value.detail].filter(Boolean).join(' ').slice(0, 200);
        tell({ projectPath, state: 'activity', detail });
      }
      // A piece of text can complete no note, one or several. Blocks that noteOf cannot use drop
      // out through the empty list.
      const notes =
        value.kind === 'text' ? read(value.text).flatMap((one) => noteOf(one) ?? []) : [];
      for (const note of notes) {
        // Saved at once and not at the end, so notes written before a stop or a timeout remain.
        vault.write(note, agent);
        vaults.changed(projectPath);
        tell({ projectPath, state: 'activity', detail: `Saved “${note.title}”` });
      }
    }
  }

  async function start(context: RequestContext, projectPath: string): Promise<Result> {
    if (runs.has(projectPath)) return failure('An agent is exploring this project already.');
    if (loadSettings(stateDir).memory?.enabled === false) {
      return failure('Memory is switched off in the settings.');
    }
    const stopping = new AbortController();
    // The place is taken before the first await. Were it taken after the model is found, two quick
    // calls could both pass the check above. Each way out from here on has to free it again.
    runs.set(projectPath, stopping);
    const model = await writer.modelFor(context, 'memory').catch(() => undefined);
    if (!model) {
      runs.delete(projectPath);
      return failure('No model is connected. Connect a provider in the settings.');
    }
    tell({ projectPath, state: 'running' });
    const signal = AbortSignal.any([stopping.signal, AbortSignal.timeout(LONGEST_MS)]);
    // Not awaited, so the caller hears of success when the run begins. A thrown error becomes a
    // failure first, so the last step runs in either case and frees the project.
    void explore(projectPath, model, signal)
      .catch((error) => failure(messageOf(error)))
      .then((end) => {
        runs.delete(projectPath);
        // The joined signal aborts for both reasons. If the run's own controller was not used, it
        // was the 30 minutes that ran out.
        const isLate = signal.aborted && !stopping.signal.aborted;
        const error = isLate ? 'The agent took too long.' : end.success ? '' : end.error;
        tell(
          end.success
            ? { projectPath, state: 'done' }
            : { projectPath, state: 'error', error: error || 'The agent was stopped.' },
        );
      });
    return done;
  }

  return {
    start,
    isRunning: (projectPath: string) => runs.has(projectPath),
    // Only aborts. Each run removes its own entry when it ends, so isRunning can stay true for a
    // moment.
    stop(): void {
      for (const run of runs.values()) run.abort();
    },
  };
}
