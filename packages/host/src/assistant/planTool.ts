/*
 * Builds one text from three sources, so that a model can plan a day with a single call that takes
 * no input. The issues are awaited first, and the work and the notes are read after that, as they
 * stand at that moment.
 */
import { basename } from 'node:path';
import { messageOf } from '@brenvik/shared-types';
import { fromOutside } from '../untrustedMarks';
import type { AssistantTool } from './assistantTool';
import { describeIssue, type Jira } from './jira/jiraSite';
import type { Memory } from './memory/createMemory';
import { globalStateOf } from './openProjects';
import type { AssistantWork } from './work/createWork';
import { describeWork } from './work/workTools';

/** All that a day can be planned from: assigned issues, tracked work, and what is noted for the open projects. */
export const planTool = (
  stateDir: string,
  memory: Memory,
  work: AssistantWork,
  jira: Jira,
): AssistantTool => ({
  name: 'plan_today',
  description:
    'What the user could do today: the Jira issues assigned to them, tracked work that is not done, and the notes of the open projects. Put what waits for the user and what is due first.',
  input: {},
  run: async (_, signal) => {
    // Each outcome gives a sentence, so the section is never blank. The second argument of `then`
    // covers a failed request only: an error while the issues are described would still reject the
    // run.
    const issues = jira.isConnected()
      ? await jira.assigned(signal).then(
          (found) => found.map(describeIssue).join('\n') || 'No issue is assigned to the user.',
          // The rest of the plan is still worth something.
          (error) => `The issues could not be read: ${messageOf(error)}`,
        )
      : 'Jira is not connected. The user can connect it in Settings › Integrations.';
    // Only these two states are left out. Work in any other state stays in the plan.
    const open = work.shown().filter(({ state }) => state !== 'completed' && state !== 'cancelled');
    // Each project gets its own heading. With no open project the joined text is empty, and the
    // fallback below takes its place.
    const notes = globalStateOf(stateDir).openProjectPaths.map(
      (path) => `## ${basename(path)}\n${memory.notesOf(path)}`,
    );
    return {
      text: [
        `# Jira\n${fromOutside('assigned issues', issues)}`,
        `# Tracked work\n${fromOutside('tracked work', describeWork(open))}`,
        `# Notes\n${notes.join('\n') || 'No project is open.'}`,
      ].join('\n\n'),
    };
  },
});
