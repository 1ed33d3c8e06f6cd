import { createHostBus } from '@brenvik/host-core';
import { IPC, type Requests } from '@brenvik/shared-types';
import { startAgents } from '../agents/startAgents';
import { startGit } from '../git/startGit';
import type { HostCore } from '../hostCore';
import { startHq } from '../hq/startHq';
import { startProviders } from '../providers/startProviders';
import { startState } from '../state/startState';
import { noDesktop } from './noDesktop';
import { type Script, scriptedPeople } from './scriptedPeople';

/** The process that gets killed: the company's real services, and people who do the same work each time. */

const PLANS: Readonly<Record<string, readonly { title: string; area: string }[]>> = {
  'Greet in the morning': [
    { title: 'Morning text', area: 'backend' },
    { title: 'Morning button', area: 'frontend' },
  ],
  'Count the visitors': [{ title: 'Counter', area: 'backend' }],
  'Paint it red': [{ title: 'Red paint', area: 'frontend' }],
};
/**
 * The first try, and what is done when it came back. Slow enough to be killed half way; with whole paths, as real agents
 * use them, so that a forgotten one writes into the next one's files.
 */
const WORK: Readonly<Record<string, readonly string[]>> = {
  'Morning text': [
    'printf "good " >> $PWD/text; sleep 1; echo morning >> $PWD/text',
    'echo please >> $PWD/text',
  ],
  'Morning button': ['sleep 0.2; echo button >> $PWD/button', 'echo works >> $PWD/button'],
  Counter: ['sleep 0.1; echo "1 visitors" > $PWD/visitors', 'echo "1 visitor" > $PWD/visitors'],
  'Bring the change up to date with the project.': [
    'sleep 0.1; echo "many visitors, counted" > $PWD/visitors',
  ],
  'Red paint': ['while true; do echo red >> $PWD/paint; sleep 0.01; done'],
};

/** Everybody goes by the brief alone, and so does the same after a restart. */
const script: Script = (role, { brief }) => {
  const [, title = ''] = /<ticket>\n\S+ · (.*)/.exec(brief) ?? [];
  const isBack = /<came-back>/.test(brief);
  if (role === 'developer') return WORK[title]?.[Number(isBack)] ?? 'false';
  if (role === 'planner') return [{ type: 'plan', parts: PLANS[title] }];
  const isBad =
    (role === 'reviewer' && title === 'Morning text' && !brief.includes('+please')) ||
    (role === 'tester' && title === 'Morning button' && !brief.includes('+works'));
  return isBad ? [{ type: 'verdict', verdict: 'changes', comments: ['Not yet.'] }] : undefined;
};

process.on('disconnect', () => process.exit());
const [, , stateDir = '', kind] = process.argv;
const core: HostCore = { ...createHostBus(), desktop: noDesktop, stateDir };
for (const start of [startState, startAgents, startGit, startProviders]) start(core);
startHq(core, {
  // Or real agents, which ask a scripted model.
  ...(kind !== 'models' && { people: (log) => scriptedPeople(log, script) }),
  engine: { mostDeaths: Number.POSITIVE_INFINITY, retryMs: Array(20).fill(200) },
});

const context = { clientId: 'window:1', kind: 'window', userId: null } as const;
process.on('message', async ([id, channel, ...args]: [number, keyof Requests, ...never[]]) => {
  const answer = await core.router.invoke(context, channel, args);
  process.send?.([id, answer]);
});
process.send?.([0, IPC.hq.getState]);
