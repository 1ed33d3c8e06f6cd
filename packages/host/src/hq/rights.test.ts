/*
 * Checks how the project's scope, the person's mode and tools, the step and the user's reply
 * narrow each other down. Each row changes some facts of a developer who builds in a project with
 * the scope "run", and the resulting rights are compared as a string of letters.
 */
import { expect, test } from 'vitest';
import { BUILDING, READING, TRYING } from './briefs/facts';
import { rightsFor } from './rights';

type Facts = Parameters<typeof rightsFor>[0];
/**
 * The web tool is included, so a missing "w" comes from the grant and not from the tools.
 */
const ALL = ['Read', 'Edit', 'Write', 'Bash', 'WebSearch'];
const agent = { mode: 'edit', tools: ALL, position: 'developer' } as const;
const grant = { scope: 'run' } as const;
const room = { scope: 'run', kind: 'space' } as const;

/** "e" edits, "r" runs commands, "i" installs packages, "w" reads the web. */
test.each<[string, Partial<Facts>, string]>([
  ['a developer who builds', {}, 'er'],
  ['the same one who only plans', { step: READING }, ''],
  ['a tester', { agent: { ...agent, mode: 'plan' }, step: TRYING }, 'r'],
  ['anyone in a project for proposals', { grant: { scope: 'propose' } }, 'e'],
  ['anyone in a project for reading', { grant: { scope: 'read' } }, ''],
  ['anyone where packages may be installed', { grant: { ...grant, installs: true } }, 'eri'],
  ['someone who only reads', { agent: { ...agent, mode: 'plan' } }, 'r'],
  ['someone who asks first', { agent: { ...agent, mode: 'ask' } }, 'r'],
  ['the same one after a no', { agent: { ...agent, mode: 'ask' }, userReply: 'No!' }, 'r'],
  ['the same one after a yes', { agent: { ...agent, mode: 'ask' }, userReply: 'Go on.' }, 'er'],
  ['someone without commands', { agent: { ...agent, tools: ['Read', 'Edit'] } }, 'e'],
  ['the assistant', { agent: { ...agent, position: 'assistant' } }, ''],
  ['anyone in a room', { grant: room }, 'erw'],
  ['anyone in a room without the web', { grant: { ...room, web: false } }, 'er'],
  ['someone who knows nothing of the code', { isOutsider: true, step: READING }, 'w'],
])('%s has the rights that all sides allow', (_, facts, rights) => {
  // A row's agent or grant replaces the default as a whole, which is why rows spread `agent` or
  // `grant` again to change one field.
  const { edit, run, registries, web, network } = rightsFor({
    ...{ agent, grant, step: BUILDING },
    ...facts,
  });
  // No row expects "n", so a network that is opened by mistake fails the test.
  const has = { e: edit, r: run === 'freely', i: registries, w: web, n: network };
  // Rights that are left out count as not given. The letters follow the order of `has`, so rows
  // must write "eri" and not "ier".
  const marks = Object.entries(has).flatMap(([mark, isAllowed]) => (isAllowed ? mark : []));
  expect(marks.join('')).toBe(rights);
});
