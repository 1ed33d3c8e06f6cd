/*
 * Builds the tools through which the model acts on the app: terminals, agents, chats, menu
 * commands, projects and git. A tool's `proposes` turns the raw input into what the user reads
 * before agreeing, or returns undefined when no consent is needed. Its `run` sends a command to a
 * window through the `WindowAsker` and hands the window's answer back to the model. Four tools
 * describe their work as an `action` in the proposal instead, and their `run` throws. Both
 * functions read the same unchecked input, so the helpers at the top check it each time and throw
 * a message that the model can act on.
 */
import { basename } from 'node:path';
import {
  type AssistantGitOperation,
  COMMANDS,
  type CommandId,
  type Fields,
  type WindowCommand,
} from '@brenvik/shared-types';
import type { HostToolAnswer } from '../agents/hostTool';
import type { HostCore } from '../hostCore';
import type { WindowAsker } from './askWindow';
import type { AssistantTool } from './assistantTool';
import { isOpenProject, openProject, readablePath } from './openProjects';
import type { TerminalNames } from './terminalNames';
import { GIT_OPERATIONS, SHOWING_COMMANDS } from './whatNeedsAYes';
import { CHECKS_FIELD, checksIn } from './work/checks';

const PROJECT = { type: 'string', description: 'Its name. Default: the one in front.' } as const;
/**
 * Used twice in `start_agent`: as the choices shown to the model, and as the check in `oneOf`. A
 * name added here is offered and accepted at once.
 */
const AGENTS = ['claude', 'codex', 'gemini', 'copilot', 'cursor', 'grok', 'kimi', 'qwen'] as const;
const DIRECTIONS = ['left', 'right', 'up', 'down'] as const;

/** A field that the call cannot do without. */
function text(input: Fields, name: string): string {
  // Blank text counts as missing, but the value that is returned keeps its spaces: "  " throws,
  // while " ls " comes back as " ls ".
  const value = input[name];
  if (typeof value === 'string' && value.trim()) return value;
  throw new Error(`"${name}" is missing.`);
}
function oneOf<T extends string>(value: unknown, choices: readonly T[], what: string): T {
  // The comparison is strict, so "Left" does not match "left". Returning the matching choice, not
  // the input, is what gives the result its narrow type without a cast.
  const found = choices.find((choice) => choice === value);
  if (found) return found;
  // The choices are in the message so that the model can correct its call: a direction of "north"
  // gives: There is no direction "north". Choose: left, right, up, down.
  throw new Error(`There is no ${what} ${JSON.stringify(value)}. Choose: ${choices.join(', ')}.`);
}
/**
 * An empty string counts as not given, and so does anything that is not a string.
 */
const optional = (value: unknown) => (typeof value === 'string' && value ? value : undefined);
/**
 * Entries become strings, so [1, "a"] gives ["1", "a"]. An empty list stays a list, and therefore
 * counts as given in `gitCommand`.
 */
const listOf = (value: unknown) => (Array.isArray(value) ? value.map(String) : undefined);

/** A window carries these out, so that the user sees them happen. */
const byWindow = async (): Promise<HostToolAnswer> => {
  throw new Error('Only a window does this.');
};
/**
 * A refusal by the window is an answer with `isError`, not an exception, so its detail still
 * reaches the model.
 */
const answerOf = ({ ok, detail }: { ok: boolean; detail: string }): HostToolAnswer =>
  ok ? { text: detail } : { text: detail, isError: true };

/**
 * Both `proposes` and `run` of the git tool build their command here, so what is carried out
 * follows the same reading of the input as what was proposed.
 */
function gitCommand(stateDir: string, input: Fields, inFront: string | undefined) {
  const operations = Object.keys(GIT_OPERATIONS) as AssistantGitOperation[];
  const op = oneOf(input.op, operations, 'git operation');
  const { branch, ref, files, message, mode, tag } = input;
  const details = {
    ...{ branch: optional(branch), ref: optional(ref), files: listOf(files) },
    ...{ message: optional(message), mode: optional(mode), tag: optional(tag) },
  };
  // Fields without a value are dropped, so that `given` has just what the model filled in. A push
  // with an empty branch gives an empty list, while a branch of "main" gives one pair. The
  // proposal is checked and written from these pairs.
  const given = Object.entries(details).filter(([, value]) => value !== undefined);
  const projectPath = openProject(stateDir, input.project, inFront);
  return {
    given,
    command: { kind: 'git' as const, op, projectPath, ...Object.fromEntries(given) },
  };
}

/** Tools that use the app as the user would: its commands, its projects, git, its terminals and its chats. */
export function actingTools(
  { stateDir }: HostCore,
  window: WindowAsker,
  names: TerminalNames,
  givenFiles: () => readonly string[],
  inFront: string | undefined,
): readonly AssistantTool[] {
  const project = ({ project: named }: Fields) => openProject(stateDir, named, inFront);
  const commands = COMMANDS.map(({ id }) => id);

  // Turns the input of `use_terminals` into a window command. The first three kinds return before
  // a terminal is looked up, because they work without the name of one.
  async function terminalCommand(input: Fields): Promise<WindowCommand['command']> {
    const kind = oneOf(
      input.do,
      ['new', 'split', 'open-file', 'close', 'focus', 'clear', 'rename'],
      'terminal command',
    );
    if (kind === 'new') return { kind, projectPath: project(input), title: optional(input.title) };
    if (kind === 'split') {
      return { kind, direction: oneOf(input.direction ?? 'right', DIRECTIONS, 'direction') };
    }
    if (kind === 'open-file') {
      // A path from the model goes through `readablePath` before a window gets it. `givenFiles` is
      // called here and not earlier, so files that were added since the tools were built count
      // too.
      const file = await readablePath(stateDir, text(input, 'file'), inFront, givenFiles());
      return { kind, file };
    }
    // Close, focus, clear and rename need an existing terminal. The model knows terminals by name,
    // the window by id, and this is where one becomes the other.
    const { id: terminalId } = names.find(input.terminal);
    return kind === 'rename'
      ? { kind, terminalId, title: text(input, 'title') }
      : { kind, terminalId };
  }

  return [
    {
      name: 'type_in_terminal',
      description:
        'Types a line into a terminal and presses Enter: an answer for a program that waits, or a task for an agent there.',
      input: { terminal: { type: 'string', description: 'Its name.' }, text: { type: 'string' } },
      required: ['terminal', 'text'],
      proposes: (input) => {
        // `now` keeps the remaining fields of the terminal, which tell what is running in it at
        // this moment.
        const { id: terminalId, title: terminalTitle, cwd, ...now } = names.find(input.terminal);
        const action = { tool: 'type_in_terminal', terminalId, terminalTitle } as const;
        return {
          ...{ summary: `Type into ${terminalTitle}`, task: text(input, 'text'), cwd, action },
          // A shell would run what was meant for a program that has ended meanwhile.
          during: now.isBusy ? (now.program ?? now.lastCommand ?? 'a program') : '',
        };
      },
      run: byWindow,
    },
    {
      name: 'run_command',
      description: 'Runs a shell command in a new terminal, where the user sees it.',
      input: {
        command: { type: 'string' },
        title: { type: 'string', description: 'A short name for the terminal.' },
        project: PROJECT,
      },
      required: ['command'],
      proposes: (input) => ({
        ...{ summary: 'Run a command', task: text(input, 'command'), cwd: project(input) },
        action: { tool: 'run_command', title: optional(input.title)?.trim().slice(0, 60) },
      }),
      run: byWindow,
    },
    {
      name: 'start_agent',
      description: 'Starts an agent program with a task in a new terminal.',
      input: {
        task: { type: 'string', description: 'All that the agent must know.' },
        agent: { type: 'string', enum: AGENTS, description: 'Default: claude.' },
        title: { type: 'string', description: 'A short name for the terminal.' },
        project: PROJECT,
        checks: CHECKS_FIELD,
      },
      required: ['task'],
      proposes: (input) => {
        // An unknown agent throws here, before there is a proposal, so the user is not asked about
        // a program that cannot be chosen.
        const cli = oneOf(input.agent ?? 'claude', AGENTS, 'agent');
        const title = optional(input.title)?.trim().slice(0, 60);
        const summary = `Start ${cli}`;
        const checks = checksIn(input.checks);
        const action = { tool: 'start_agent', cli, title, checks } as const;
        return { summary, task: text(input, 'task'), cwd: project(input), action };
      },
      run: byWindow,
    },
    {
      name: 'send_to_chat',
      description: 'Gives a task to a new chat of a project, whose agent changes the code.',
      input: {
        task: { type: 'string', description: 'All that the agent must know.' },
        project: PROJECT,
        checks: CHECKS_FIELD,
      },
      required: ['task'],
      proposes: (input) => ({
        ...{ summary: 'Send to the project chat', task: text(input, 'task'), cwd: project(input) },
        action: { tool: 'send_to_chat', checks: checksIn(input.checks) },
      }),
      run: byWindow,
    },
    {
      name: 'use_app',
      description: "Runs one of the app's own commands, as its menu does.",
      input: { command: { type: 'string', enum: commands } },
      required: ['command'],
      proposes: ({ command }) => {
        const id = oneOf(command, commands, 'command') as CommandId;
        // Commands in this set need no consent and go straight to `run`. The others are proposed
        // under their menu label, with the id as the task.
        if (SHOWING_COMMANDS.has(id)) return undefined;
        const label = COMMANDS.find((one) => one.id === id)?.label ?? id;
        return { summary: `Use “${label}”`, task: id };
      },
      run: async ({ command }, signal) => {
        // The id is checked again, because `run` gets the raw input and not the result of
        // `proposes`.
        const id = oneOf(command, commands, 'command') as CommandId;
        return answerOf(await window.app({ kind: 'command', command: id }, signal));
      },
    },
    {
      name: 'switch_project',
      description: 'Shows another project that the user has opened before.',
      input: { name: { type: 'string' } },
      required: ['name'],
      // From then on, the assistant can read the files in a project that was closed.
      proposes: (input) =>
        isOpenProject(stateDir, text(input, 'name'))
          ? undefined
          : { summary: 'Open a project', task: text(input, 'name') },
      run: async (input, signal) =>
        answerOf(await window.app({ kind: 'switch-project', name: text(input, 'name') }, signal)),
    },
    {
      name: 'open_folder',
      description: 'Opens a folder as a project.',
      input: { path: { type: 'string', description: 'The full path.' } },
      required: ['path'],
      // From then on, the assistant can read the files in it.
      proposes: (input) => ({ summary: 'Open a folder as a project', task: text(input, 'path') }),
      run: async (input, signal) => {
        const path = text(input, 'path');
        return answerOf(await window.app({ kind: 'open-project-path', path }, signal));
      },
    },
    {
      name: 'git',
      description: 'Does something with git. Conflicts are resolved by the user, not by you.',
      input: {
        op: { type: 'string', enum: Object.keys(GIT_OPERATIONS) },
        project: PROJECT,
        branch: { type: 'string' },
        ref: { type: 'string', description: 'A commit.' },
        files: { type: 'array', items: { type: 'string' } },
        message: { type: 'string' },
        mode: { type: 'string', enum: ['soft', 'mixed', 'hard'], description: 'For a reset.' },
        tag: { type: 'string' },
      },
      required: ['op'],
      proposes: (input) => {
        const { command, given } = gitCommand(stateDir, input, inFront);
        const change = GIT_OPERATIONS[command.op];
        if (change === 'looks') return undefined;
        // An operation without `uses` accepts no details at all: the optional call gives
        // undefined, so the first pair is already unused. That is how a push with a branch is
        // refused.
        const unused = given.find(([name]) => !change.uses?.includes(name));
        // The user would read what is not done.
        if (unused) throw new Error(`"${command.op}" cannot use "${unused[0]}". Leave it out.`);
        // Wrapping and flattening treats a single value and a list alike: files of a.ts and b.ts
        // become "files: a.ts, b.ts". Without details, the task below is the bare name of the
        // operation.
        const details = given.map(([name, value]) => `${name}: ${[value].flat().join(', ')}`);
        return {
          summary: `${change.ask} in ${basename(command.projectPath)}`,
          task: details.join('\n') || command.op,
          warning: change.warning,
          cwd: command.projectPath,
        };
      },
      run: async (input, signal) =>
        answerOf(await window.app(gitCommand(stateDir, input, inFront).command, signal)),
    },
    {
      name: 'use_terminals',
      description:
        'Opens, splits, closes, shows, clears or renames terminals of the window, or opens a file in the editor.',
      input: {
        do: {
          type: 'string',
          enum: ['new', 'split', 'open-file', 'close', 'focus', 'clear', 'rename'],
        },
        terminal: { type: 'string', description: 'Its name.' },
        title: { type: 'string' },
        direction: { type: 'string', enum: DIRECTIONS },
        file: { type: 'string' },
        project: PROJECT,
      },
      required: ['do'],
      proposes: (input) => {
        // Closing is the one terminal command that asks first, since it ends what is running
        // there. The other kinds go directly to `run`.
        if (input.do !== 'close') return undefined;
        const { title, cwd } = names.find(input.terminal);
        const warning = 'What runs in it is stopped.';
        return { summary: `Close the terminal ${title}`, task: title, cwd, warning };
      },
      run: async (input, signal) =>
        answerOf(await window.terminals(await terminalCommand(input), signal)),
    },
  ];
}
