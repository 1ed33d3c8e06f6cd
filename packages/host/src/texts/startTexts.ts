import type { RequestContext } from '@brenvik/host-core';
import {
  type ConnectedModel,
  type FeatureModel,
  failure,
  type GitResult,
  IPC,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { oneShot, type TextOrder } from '../agents/oneShot';
import { PLAIN_DIFF } from '../git/readDiff';
import { runGit } from '../git/runGit';
import type { HostCore } from '../hostCore';
import { providerAccess } from '../providers/providerAccess';
import { featureModel } from '../providers/startAiFeatures';

const DIFF_CHARS = 40_000;
const NO_MODEL = failure('No model is connected. Connect a provider in the settings.');

/** What a commit of the whole working tree would hold, cut where a model would read no further. */
async function changesOf(dirPath: string): Promise<GitResult<{ readonly text: string }>> {
  const [status, diff, last] = await Promise.all([
    runGit(dirPath, ['status', '--short', '--untracked-files=all']),
    runGit(dirPath, ['diff', ...PLAIN_DIFF, 'HEAD']),
    runGit(dirPath, ['log', '-5', '--format=%s']),
  ]);
  if (!status.success) return status;
  if (!status.stdout) return failure('Nothing has changed.');
  const shown = diff.success ? diff.stdout.slice(0, DIFF_CHARS) : ''; // there is no commit yet
  const before = last.success ? `The last commits, as examples of style:\n${last.stdout}\n` : '';
  return { success: true, text: `${before}Files:\n${status.stdout.slice(0, 8000)}\n${shown}` };
}

/** Models like to wrap what they were asked for. */
const unwrapped = (text: string) => /^```[^\n]*\n([\s\S]*?)\n?```$/.exec(text.trim())?.[1] ?? text;
const oneLine = (text: string, most: number) =>
  (unwrapped(text).trim().split('\n')[0] ?? '').replace(/^["'“]+|["'”.]+$/g, '').slice(0, most);

/** Short texts by a model: names, summaries, commit messages and merged conflicts. */
export function startTexts({ router, stateDir }: HostCore): Stop {
  async function modelFor(
    context: RequestContext,
    feature: string,
  ): Promise<FeatureModel | undefined> {
    const chosen = featureModel(stateDir, feature);
    if (chosen) return chosen;
    const connected = (await router.invoke(
      context,
      IPC.providers.listConnectedModels,
      [],
    )) as readonly ConnectedModel[];
    // These texts need no thought, and the user waits for them.
    const best = connected.find(({ model }) => model.tier === 'fast') ?? connected[0];
    return best && { providerId: best.providerId, modelId: best.model.id };
  }
  async function write(
    model: FeatureModel | undefined,
    order: Pick<TextOrder, 'instructions' | 'prompt' | 'mostChars'>,
  ): Promise<Result<{ readonly text: string }>> {
    if (!model) return NO_MODEL;
    const { providerId, modelId } = model;
    const access = await providerAccess(stateDir, providerId, modelId);
    const answer = await oneShot({ providerId, modelId, access, ...order });
    return answer.success ? answer : failure(answer.error);
  }
  const merged = async (context: RequestContext, prompt: string) => {
    const answer = await write(await modelFor(context, 'conflicts'), {
      instructions:
        'You merge two versions of a piece of a file so that the intent of both is kept. Answer with the merged piece alone: no markers, no code fence, no comment.',
      prompt,
    });
    return answer.success ? { success: true as const, resolved: unwrapped(answer.text) } : answer;
  };
  const section = (name: string, text: string) => (text ? `<${name}>\n${text}\n</${name}>\n` : '');

  return stopAll([
    router.register(IPC.ai.generateCommitMessage, async (context, dirPath) => {
      const changes = await changesOf(dirPath);
      if (!changes.success) return changes;
      const answer = await write(await modelFor(context, 'commitMessage'), {
        instructions:
          'Write the message of a git commit for these changes: a first line of at most 72 characters that says what changes for its readers, and only where the reason is not plain, a blank line and a few short sentences. Answer with the message alone.',
        prompt: changes.text,
        mostChars: 5000,
      });
      return answer.success
        ? { success: true as const, message: unwrapped(answer.text).trim() }
        : answer;
    }),
    router.register(IPC.ai.generateBranchName, async (context, text) => {
      const answer = await write(await modelFor(context, 'branchName'), {
        instructions:
          'Name a git branch for this task: two to five words in lower case, joined by "-". Answer with the name alone.',
        prompt: text.slice(0, 4000),
        mostChars: 500,
      });
      if (!answer.success) return answer;
      const name = oneLine(answer.text, 60)
        .toLowerCase()
        .replace(/[^a-z0-9/]+/g, '-');
      return { success: true as const, name: name.replace(/^[-/]+|[-/]+$/g, '') || 'task' };
    }),
    router.register(IPC.ai.resolveConflictBlock, (context, block, before, after, fileName) =>
      merged(
        context,
        `File: ${fileName}\n${section('before', before)}${section('base', block.base)}${section('current', block.ours)}${section('incoming', block.theirs)}${section('after', after)}`,
      ),
    ),
    router.register(IPC.ai.resolveConflict, (context, ours, theirs, base, fileName) =>
      merged(
        context,
        `File: ${fileName}\n${section('base', base)}${section('current', ours)}${section('incoming', theirs)}`,
      ),
    ),
    router.register(IPC.chatRuntime.title, async (_, { providerId, modelId, exchange }) => {
      const answer = await write(
        { providerId, modelId },
        {
          instructions:
            'Name this conversation in at most six words, in its own language, without quotes. Answer with the name alone.',
          prompt: exchange,
          mostChars: 500,
        },
      );
      return answer.success
        ? { success: true as const, title: oneLine(answer.text, 48).trim() }
        : answer;
    }),
    router.register(IPC.chatRuntime.summarize, (_, { providerId, modelId, transcript }) =>
      write(
        { providerId, modelId },
        {
          instructions:
            'Summarise this conversation between a user and a coding agent so that the agent can go on from the summary alone: what is wanted, what was decided and why, which files were changed, what is open. Plain prose, nothing invented.',
          prompt: transcript,
          mostChars: 20_000,
        },
      ),
    ),
  ]);
}
