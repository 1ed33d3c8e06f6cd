import { relative, resolve } from 'node:path';
import type { TraceEdit } from '@brenvik/shared-types';
import type { AgentAction } from '../mayAct';
import { type Message, recordOf } from '../program/startProgram';
import { clipEdit } from '../traceEdit';

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);

const EDITING = new Set(['Edit', 'Write', 'MultiEdit', 'NotebookEdit']);
/** They keep the list of tasks, which the user sees as a list. */
export const TASK_TOOLS = new Set(['TaskCreate', 'TaskUpdate', 'TaskGet', 'TaskList', 'TodoWrite']);
/** They ask the user in a form of their own, wait for a time of day, or leave the folder. */
export const UNUSED_TOOLS = [
  ...['AskUserQuestion', 'EnterPlanMode', 'ExitPlanMode', 'EnterWorktree', 'ExitWorktree'],
  ...['CronCreate', 'CronDelete', 'CronList', 'ScheduleWakeup'],
];

/** "Task" is the older name of the tool that delegates. */
export const toolName = (name: string) => (name === 'Agent' ? 'Task' : name);

export function actionOf(tool: string, input: Message, isSandboxed: boolean): AgentAction {
  const paths = [input.file_path, input.notebook_path].flatMap((path) => textOf(path) ?? []);
  if (EDITING.has(tool)) return { kind: 'edit', paths };
  if (tool === 'WebFetch' || tool === 'WebSearch') return { kind: 'network' };
  return { kind: 'run', isSandboxed };
}

/** What a tool works on, as short as possible. */
export function detailOf(folder: string, input: Message): string | undefined {
  const path = textOf(input.file_path ?? input.notebook_path ?? input.path);
  if (path && !input.pattern) {
    const inside = relative(folder, resolve(folder, path));
    return inside.startsWith('..') ? path : inside || path;
  }
  const { command, pattern, url, query, description, prompt, skill } = input;
  const subject = [command, pattern, url, query, description, prompt, skill].find(textOf);
  if (subject !== undefined) return textOf(subject);
  const text = JSON.stringify(input);
  return text === '{}' ? undefined : text.slice(0, 400);
}

/** The change as the tool was asked to make it. */
export function plannedEdit(tool: string, input: Message): TraceEdit | undefined {
  const path = textOf(input.file_path ?? input.notebook_path);
  if (!path || !EDITING.has(tool)) return undefined;
  if (tool === 'Write') return clipEdit({ path, before: '', after: textOf(input.content) ?? '' });
  const edits = Array.isArray(input.edits) ? input.edits.map(recordOf) : [input];
  const joined = (name: string) => edits.map((edit) => textOf(edit[name]) ?? '').join('\n');
  const after = tool === 'NotebookEdit' ? (textOf(input.new_source) ?? '') : joined('new_string');
  return clipEdit({ path, before: joined('old_string'), after });
}

/** The change as it was made, with its lines around. */
export function madeEdit(result: Message): TraceEdit | undefined {
  const path = textOf(result.filePath);
  const hunks = Array.isArray(result.structuredPatch) ? result.structuredPatch.map(recordOf) : [];
  if (!path || hunks.length === 0) return undefined;
  const diff = hunks.map(({ oldStart, oldLines, newStart, newLines, lines }) => {
    const text = Array.isArray(lines) ? lines.join('\n') : '';
    return `@@ -${oldStart},${oldLines} +${newStart},${newLines} @@\n${text}\n`;
  });
  return clipEdit({ path, diff: diff.join('') });
}
