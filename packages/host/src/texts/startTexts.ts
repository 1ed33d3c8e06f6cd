/*
 * Registers the channels through which pages get short texts from a model. A handler gathers its
 * material, such as changes, a conflict or a project's readme, asks through the text writer, and
 * tidies the answer into the form its caller needs. Features go through `write`, which chooses a
 * model for them, while the title and the summary of a chat go through `writeWith` with the model
 * named in the request. Errors from reading the changes or from the model are handed on as they
 * are.
 */
import { join } from 'node:path';
import type { RequestContext } from '@brenvik/host-core';
import { failure, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import { listPaths } from '../files/listFiles';
import { readTextFile } from '../files/textFile';
import { runGit } from '../git/runGit';
import type { HostCore } from '../hostCore';
import { GROUPS_FORM, readChangeGroups } from './changeGroups';
import { createTextWriter, unwrapped } from './createTextWriter';
import { readChanges } from './readChanges';

/** A long conversation takes a model on this computer minutes to read. */
const SUMMARY_SECONDS = 280;

/**
 * Files after this one get no number in the prompt, so the model cannot place them by number.
 */
const MOST_LISTED = 1000;

/**
 * Opens a fence first, so that its opening line is not taken for the text. Quotes go from both
 * ends and full stops from the end, so `"Dry / beans."` gives `Dry / beans`. The cut to `most`
 * comes last and can leave a space at the end.
 */
const oneLine = (text: string, most: number) =>
  (unwrapped(text).trim().split('\n')[0] ?? '').replace(/^["'“]+|["'”.]+$/g, '').slice(0, most);

/**
 * An empty text drops its tags too, so a prompt shows no empty sections.
 */
const section = (name: string, text: string) => (text ? `<${name}>\n${text}\n</${name}>\n` : '');

/** What a newcomer would look at first. */
async function describeProject(folder: string): Promise<string> {
  // Neither the readme nor the list of files is required: if one cannot be read, its section is
  // left out and the task is still written.
  const readme = await readTextFile(join(folder, 'README.md')).catch(() => undefined);
  // Takes only the first batch of paths. If there is none, `value` is undefined and the default
  // makes it an empty list.
  const { value: paths = [] } = await listPaths(folder)
    .next()
    .catch(() => ({ value: [] }));
  const about = readme?.success ? readme.content.slice(0, 6000) : '';
  return section('readme', about) + section('files', paths.slice(0, 200).join('\n'));
}

/** Short texts by a model: names, summaries, commit messages and merged conflicts. */
export function startTexts(core: HostCore): Stop {
  const { router } = core;
  const { write, writeWith } = createTextWriter(core);

  // Both conflict channels end here and differ only in the prompt that they build.
  const merged = async (context: RequestContext, prompt: string) => {
    const answer = await write(context, 'conflicts', {
      instructions:
        'You merge two versions of a piece of a file so that the intent of both is kept. Answer with the merged piece alone, with its indentation: no markers, no comment. If nothing of it stays, answer with an empty code fence.',
      prompt,
    });
    if (!answer.success) return answer;
    // The start is not trimmed, because the piece goes back into a file with its indentation. A
    // line that starts with seven `<` or `>`, followed by a space or the line's end, is a leftover
    // marker and refuses the whole answer. A line of `=======` does not, as Markdown may have one
    // under a heading.
    const resolved = unwrapped(answer.text);
    return /^(<{7}|>{7})( |$)/m.test(resolved)
      ? failure('The model did not settle the conflict.')
      : { success: true as const, resolved };
  };
  return stopAll([
    router.register(IPC.ai.generateCommitMessage, async (context, dirPath) => {
      const [changes, last] = await Promise.all([
        readChanges(dirPath),
        runGit(dirPath, ['log', '-5', '--format=%s']),
      ]);
      // Only the changes are required. Before the first commit `git log` fails, and then the
      // prompt goes without examples of style.
      if (!changes.success) return changes;
      // `readChanges` has already limited and scrubbed the diff, but not limited the names, so
      // they are cut here.
      const answer = await write(context, 'commitMessage', {
        instructions:
          'Write the message of a git commit for these changes: a first line of at most 72 characters that says what changes for its readers, and only where the reason is not plain, a blank line and a few short sentences. Answer with the message alone.',
        prompt: `${section('examples-of-style', last.success ? last.stdout : '')}Files:\n${changes.names.join('\n').slice(0, 8000)}\n${changes.diff}`,
        mostChars: 5000,
      });
      return answer.success
        ? { success: true as const, message: unwrapped(answer.text).trim() }
        : answer;
    }),
    router.register(IPC.ai.analyzeChanges, async (context, dirPath, excluded) => {
      // Excluded files are missing from `paths` as well as from the prompt, so no group can take
      // them in.
      const changes = await readChanges(dirPath, excluded);
      if (!changes.success) return changes;
      const { paths, names, diff } = changes;
      // What is not listed becomes the last commit.
      const list = names
        .slice(0, MOST_LISTED)
        .map((name, index) => `${index + 1}. ${name}`)
        .join('\n');
      const answer = await write(context, 'commitGroups', {
        instructions: GROUPS_FORM,
        prompt: `${list}\n${diff}`,
      });
      if (!answer.success) return answer;
      // Gets all the paths, in the same order as the numbered names, since the number 1 in the
      // answer stands for `paths[0]`.
      const groups = readChangeGroups(answer.text, paths);
      return groups
        ? { success: true as const, groups }
        : failure('The model did not divide the changes. Try again, or choose another model.');
    }),
    router.register(IPC.ai.generateBranchName, async (context, text) => {
      const answer = await write(context, 'branchName', {
        instructions:
          'Name a git branch for this task: two to five words in lower case, joined by "-". Answer with the name alone.',
        prompt: text.slice(0, 4000),
        mostChars: 500,
      });
      if (!answer.success) return answer;
      // The order of the steps matters: "Dry / beans" becomes "dry / beans", then "dry-/-beans",
      // and only then can the last step close it up to "dry/beans".
      const name = oneLine(answer.text, 60)
        .toLowerCase()
        .replace(/[^a-z0-9/]+/g, '-')
        .replace(/-*\/[-/]*/g, '/');
      // Dashes and slashes at the ends go last. An answer written wholly in another script leaves
      // nothing, and the name is then "task".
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
    router.register(IPC.ai.enhanceTaskDescription, async (context, text, projectPath) => {
      // The project is described only when a path is given; otherwise the prompt holds the task
      // alone.
      const answer = await write(context, 'taskDescription', {
        instructions:
          'Write this task out so that a developer who does not know the talk before it can begin: what should be different for the users, what belongs to it and what does not, and how one sees that it is done. Invent nothing: where something is open, say so. Use the language of the task, in Markdown without a heading. Answer with the description alone.',
        prompt: `${projectPath ? await describeProject(projectPath) : ''}Task:\n${text.slice(0, 20_000)}`,
        mostChars: 20_000,
      });
      return answer.success
        ? { success: true as const, text: unwrapped(answer.text).trim() }
        : answer;
    }),
    router.register(IPC.chatRuntime.title, async (_, { providerId, modelId, exchange }) => {
      const answer = await writeWith(
        { providerId, modelId },
        {
          instructions:
            'Name this conversation in at most six words, in its own language, without quotes. Answer with the name alone.',
          prompt: exchange,
          mostChars: 500,
        },
      );
      // Trimmed once more because the cut at 48 characters may fall just after a space.
      return answer.success
        ? { success: true as const, title: oneLine(answer.text, 48).trim() }
        : answer;
    }),
    router.register(IPC.chatRuntime.summarize, async (_, { providerId, modelId, transcript }) => {
      // The only order here that sets its own `seconds`.
      const answer = await writeWith(
        { providerId, modelId },
        {
          instructions:
            'Summarise this conversation between a user and a coding agent so that the agent can go on from the summary alone: what is wanted, what was decided and why, which files were changed, what is open. Plain prose, nothing invented.',
          prompt: transcript,
          mostChars: 20_000,
          seconds: SUMMARY_SECONDS,
        },
      );
      return answer.success ? { success: true as const, text: answer.text.trim() } : answer;
    }),
  ]);
}
