import { relative } from 'node:path';
import type { TraceEdit } from '@brenvik/shared-types';
import type { AgentAction } from '../mayAct';
import { type Message, recordOf } from '../program/startProgram';
import { listOf } from '../told';
import { clipEdit } from '../traceEdit';

export const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined);

/** The names by which pages know the tools. */
const TOOLS: Readonly<Record<string, string>> = {
  read: 'Read',
  edit: 'Edit',
  delete: 'Delete',
  move: 'Move',
  search: 'Search',
  execute: 'Bash',
  fetch: 'WebFetch',
};
/** They keep the list of tasks, which comes as an event of its own. */
const TASK_TOOL = /^(todo_?(write|list)|update_?todos?|update_?plan)$/i;
/** Copilot keeps that list in a database. */
const TASK_QUERY = /^\s*(INSERT INTO|UPDATE|DELETE FROM|SELECT\b.*\bFROM)\s+todos\b/is;
/** Copilot adds it to the output of commands. */
const SHELL_MARK = /\n?<shellId: \d+ completed with exit code \d+>\s*$/;
const CONTEXT_LINES = 3;

/** A call of a tool, put together from everything that was told about it. */
export type AcpCall = Message;

/** An update holds only what has changed. */
export function mergeCall(known: AcpCall | undefined, update: Message): AcpCall {
  const told = Object.entries(update).filter(([, value]) => value !== undefined && value !== null);
  const call: Message = { ...known, ...Object.fromEntries(told) };
  const rawInput = inputOf(call) ?? known?.rawInput;
  const isTask =
    known?.isTask === true ||
    TASK_TOOL.test(String(update.title)) ||
    TASK_QUERY.test(String(recordOf(rawInput).query));
  return { ...call, isTask, rawInput };
}

/** Kimi first tells the arguments as a text, while the model still writes them. */
function inputOf({ rawInput, status, content }: AcpCall): Message | undefined {
  if (Object.keys(recordOf(rawInput)).length > 0) return recordOf(rawInput);
  const text = contentText(content);
  if (status !== 'in_progress' || !text.startsWith('{')) return undefined;
  try {
    return recordOf(JSON.parse(text));
  } catch {
    return undefined; // not yet complete
  }
}

export function contentText(content: unknown): string {
  return listOf(content)
    .flatMap((part) => textOf(recordOf(part.content).text) ?? [])
    .join('\n');
}

const diffsOf = ({ content }: AcpCall) => listOf(content).filter(({ type }) => type === 'diff');

export function pathsOf(call: AcpCall): string[] {
  const { path, file_path, fileName, absolute_path } = recordOf(call.rawInput);
  const told = [...listOf(call.locations), ...diffsOf(call)].map((entry) => entry.path);
  const paths = [...told, path, file_path, fileName, absolute_path];
  return [...new Set(paths.flatMap((one) => textOf(one) ?? []))];
}

export const commandOf = (call: AcpCall) => textOf(recordOf(call.rawInput).command);

export function toolOf(call: AcpCall): string {
  const [diff] = diffsOf(call);
  if (call.kind === 'edit' && diff && !diff.oldText) return 'Write';
  return TOOLS[String(call.kind)] ?? (textOf(call.title) ?? 'Tool').slice(0, 60);
}

/** What a call works on, as short as possible. */
export function detailOf(folder: string, call: AcpCall): string {
  const { url, query, pattern } = recordOf(call.rawInput);
  const [path] = pathsOf(call);
  const title = textOf(call.title) ?? '';
  switch (call.kind) {
    case 'execute':
      // Until the model has written the command, some titles are the name of the tool.
      return commandOf(call) ?? title.replace(/^(Bash|Shell)$/, '');
    case 'fetch':
    case 'search':
      return textOf(url) ?? textOf(query) ?? textOf(pattern) ?? title;
    default:
      if (path) return relative(folder, path);
      return call.rawInput ? JSON.stringify(call.rawInput).slice(0, 400) : '';
  }
}

/** The changed lines with a few around them. Some programs tell whole files. */
function passages(before: string, after: string): Pick<TraceEdit, 'before' | 'after'> {
  const [old, now] = [before.split('\n'), after.split('\n')];
  const most = Math.min(old.length, now.length);
  let start = 0;
  while (start < most && old[start] === now[start]) start += 1;
  let end = 0;
  while (end < most - start && old.at(-1 - end) === now.at(-1 - end)) end += 1;
  const cut = (lines: readonly string[]) =>
    lines
      .slice(Math.max(0, start - CONTEXT_LINES), lines.length - Math.max(0, end - CONTEXT_LINES))
      .join('\n');
  return { before: cut(old), after: cut(now) };
}

export function editOf(call: AcpCall): TraceEdit | undefined {
  const [diff, ...others] = diffsOf(call);
  const path = textOf(diff?.path);
  if (!path) return undefined;
  const same = [diff, ...others].filter((one) => one?.path === path);
  const texts = same.map((one) => passages(textOf(one?.oldText) ?? '', textOf(one?.newText) ?? ''));
  const join = (side: 'before' | 'after') => texts.map((one) => one[side]).join('\n');
  return clipEdit({ path, before: join('before'), after: join('after') });
}

export function resultOf({ rawOutput, content }: AcpCall): string {
  const { text, content: told, message } = recordOf(rawOutput);
  const output = textOf(rawOutput) ?? textOf(text) ?? textOf(told) ?? textOf(message);
  return (output ?? contentText(content)).replace(SHELL_MARK, '');
}

export function actionOf(call: AcpCall, isSandboxed: boolean): AgentAction {
  if (call.kind === 'edit') return { kind: 'edit', paths: pathsOf(call) };
  return call.kind === 'fetch' ? { kind: 'network' } : { kind: 'run', isSandboxed };
}
