/*
 * Checks how shell signals are parsed from terminal output, and how an agent tool is recognised by
 * its command line and a task by a window title.
 */
import { expect, test } from 'vitest';
import { agentToolOf, taskOfTitle } from './agentTools';
import { ShellSignals } from './shellSignals';

test('signals are read wherever the output is cut', () => {
  // The colour change and the link sequence must yield nothing. Both ways to end a sequence occur,
  // BEL and ESC \.
  const output =
    'a\x1b]133;C\x07\x1b]133;E;make "x;y"\x1b\\b\x1b[31m\x1b]0;Roses\x07\x1b]8;;x\x07\x1b]133;D;2\x07';
  // Both ends count, so either piece may be empty. No cut may lose or double a signal.
  for (let cut = 0; cut <= output.length; cut += 1) {
    const signals = new ShellSignals();
    expect([...signals.read(output.slice(0, cut)), ...signals.read(output.slice(cut))]).toEqual([
      { kind: 'started' },
      { kind: 'command', text: 'make "x;y"' },
      { kind: 'title', text: 'Roses' },
      { kind: 'ended', exitCode: 2 },
    ]);
  }
});

test.each([
  [['claude', '--resume'], 'claude'],
  [['/usr/bin/node', '--no-warnings', '/opt/codex/bin/codex.js'], 'codex'],
  [['cursor-agent'], 'cursor'],
  [['vim', 'claude'], undefined],
  [['node'], undefined],
])('%j runs %s', (command, tool) => expect(agentToolOf(command)).toBe(tool));

test.each([
  ['✳ Plant the roses', 'Plant the roses'],
  ['✳ Claude Code', undefined],
  ['claude --resume ~/garden', undefined],
  ['⠐ ', undefined],
])('the title "%s" names the task "%s"', (title, task) =>
  expect(taskOfTitle(title, 'claude', 'claude --resume')).toBe(task),
);
