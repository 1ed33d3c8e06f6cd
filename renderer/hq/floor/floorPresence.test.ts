/*
 * Checks where floorPresences puts one agent, kai, for different views of their work. A table row
 * lays a few fields over an idle view, and the presence that comes back is folded into one short
 * string, the project first and then the names of the flags that are set.
 */
import {
  type HqCompany,
  type OfficeAgentView,
  type ProjectGrant,
  STARTER_TEAM,
} from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { floorPresences } from './floorPresence';

/**
 * Without team names the project is still granted, so it counts as a place although nobody is
 * bound to it.
 */
const grant = (projectId: string, ...team: string[]): ProjectGrant => ({
  ...{ projectId, name: projectId, scope: 'run', team, budgetUsdPerDay: 0, branches: [] },
  grantedAt: 0,
});
const company: HqCompany = {
  ...{ name: 'Vik', departments: [], connections: [] },
  grants: [grant('home', 'kai'), grant('other')],
};
const roster = STARTER_TEAM.map((agent) => ({ ...agent, homeProject: 'home' }));
const model = { provider: 'anthropic', model: 'm1' };

// A project without a grant drops out and nothing replaces it: 'gone' leaves just 'busy', not
// 'home busy'.
test.each<[string, Partial<OfficeAgentView>, string]>([
  ['rests at home', { phase: 'idle' }, 'home waiting'],
  ['edits in another project', { phase: 'editing', projectId: 'other' }, 'other busy'],
  ['works where the company no longer is', { phase: 'thinking', projectId: 'gone' }, 'busy'],
  ['meets', { phase: 'meeting', projectId: 'other' }, 'other meeting'],
  ['is between two steps of its work', { phase: 'done', engaged: 'other' }, 'other'],
  ['talks about a project', { talking: { projectId: 'other', text: '', since: 0 } }, 'other'],
  ['visits', { phase: 'queued', visiting: 'other' }, 'other waiting'],
  ['was sent to the lounge', { goTo: 'lounge', engaged: 'other' }, 'lounge waiting'],
  ['was sent to the assistant', { goTo: 'office' }, 'office waiting'],
  ['was sent to a project', { goTo: 'other' }, 'other waiting'],
  [
    'was sent away and works again',
    { goTo: 'lounge', phase: 'reading', projectId: 'home' },
    'home busy',
  ],
])('where somebody belongs who %s', (_what, view, expected) => {
  const kai = { id: 'kai', phase: 'idle', tokens: 0, costUsd: 0, since: 0, model } as const;
  const { projectId, ...flags } =
    floorPresences(roster, { kai: { ...kai, ...view } }, company).get('kai') ?? {};
  // Flags that are false or missing vanish here, so { projectId: 'home', busy: false, waiting:
  // true } reads 'home waiting'.
  const set = Object.entries(flags).flatMap(([flag, isSet]) => (isSet ? [flag] : []));
  expect([projectId, ...set].filter(Boolean).join(' ')).toBe(expected);
});
