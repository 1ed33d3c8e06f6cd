/*
 * Kills one part of the app at a random moment of a chat turn and checks that nothing is lost or
 * told twice. What a listener was shown is rebuilt from the followings and compared with the
 * journal entry. Each round then undoes the changes and claims the entry, so the next one starts
 * from a clean project and an empty journal.
 */
import type { ChatJournalEntry, ChatStreamEvent } from '@brenvik/shared-types';
import { startKilling, VICTIMS } from '../support/killedTurns';
import { expect, test } from '../support/test';

/** `npm run try:kills` kills a hundred times. A failure names its seed: `SEED=123 npm run try:kills` repeats it. */
const KILLS = Number(process.env.KILLS ?? VICTIMS.length);
const SEED = Number(process.env.SEED ?? Math.floor(Math.random() * 1e6));

/** The same numbers for the same seed. */
function numbers(seed: number): () => number {
  // Zero would stay zero in this multiplication, so seed 0 starts at 1. The products stay below
  // 2^53 and are therefore exact.
  let state = seed + 1;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

const textOf = (events: readonly ChatStreamEvent[]) =>
  events.flatMap((event) => (event.kind === 'text' ? [event.text] : [])).join('');

for (const victim of VICTIMS) {
  test(`a turn whose ${victim} is killed at any moment comes back whole, and once`, async ({
    home,
  }) => {
    // Rounded up, so 100 kills among three victims would be 34 for each.
    const times = Math.ceil(KILLS / VICTIMS.length);
    test.setTimeout(60_000 + times * 30_000);
    const next = numbers(SEED + VICTIMS.indexOf(victim));
    const killing = await startKilling(home);
    const { git, project, ask, agentProcesses } = killing;
    for (let round = 0; round < times; round += 1) {
      const afterMs = Math.round(next() * 5000);
      const mode = next() < 0.5 ? 'ask-before-change' : 'allow-session';
      await test.step(`seed ${SEED}, round ${round}: ${mode}, after ${afterMs} ms`, async () => {
        const { request, entries, followings } = await killing.killDuringTurn(
          victim,
          afterMs,
          mode,
        );

        let shown = '';
        for (const { from, events: heard } of followings) {
          // What came up to from.seq is already in from.content and would be counted twice.
          const events = heard.filter(
            ({ requestId, seq }) => requestId === request.requestId && seq > from.seq,
          );
          // No gap and no repeat: after seq 7, three events must be 8, 9 and 10.
          expect(events.map(({ seq }) => seq)).toEqual(events.map((_, at) => from.seq + at + 1));
          if (events.length > 0) shown = from.content + textOf(events);
        }
        // Before anything was told of it, the service may not have known the turn.
        const [entry, ...others] = entries as readonly [ChatJournalEntry | undefined];
        expect(others).toEqual([]);
        if (!entry) {
          expect({ victim, shown }).toEqual({ victim: 'service', shown: '' });
        } else {
          expect(entry.requestId).toBe(request.requestId);
          // The journal may know more than was shown, but never less or something else.
          expect(entry.content.startsWith(shown)).toBe(true);
          const mayBreak = victim === 'service' || victim === 'agent';
          if (!mayBreak) expect(entry).not.toHaveProperty('error');
          // A turn without an errorKind must reach its last word, so a reply that was cut short
          // fails here.
          if (!entry.errorKind)
            expect(entry.content.trim().split(' ').at(-1)).toBe(victim === 'agent' ? '60' : '559');
        }

        await expect.poll(agentProcesses).toEqual([]);
        const { proposal, checkpoint } = entry ?? {};
        if (proposal?.live) await ask('restoreChatBaseline', project, proposal.live);
        else if (checkpoint) await ask('restoreChatCheckpoint', project, checkpoint);
        expect(git('status', '--porcelain')).toBe('');

        // A claimed entry is no longer pending, which the next line confirms.
        await ask('claimChatJournal', 'chat', [request.requestId]);
        expect(await ask('pendingChats')).toEqual([]);
      });
    }
    await killing.quit();
  });
}
