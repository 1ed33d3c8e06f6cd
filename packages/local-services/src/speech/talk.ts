import type { SpokenAnswer, SpokenTurn } from './speechScript';

/** Long enough to speak over it. */
const STORY = [
  'Gladly. Once there was a small program that did one thing, and did it well.',
  'People liked it, so they asked for a second thing, and then for a third.',
  'Soon nobody remembered what the first thing had been, and the program least of all.',
  'One evening a developer took everything out that nobody used, and went home early.',
  'The next morning the program was small again, and it started before the coffee was ready.',
].join(' ');

const TURNS: readonly SpokenAnswer[] = [
  { heard: 'Hello, can you hear me?', say: 'Yes, I can hear you. What shall we look at?' },
  { heard: 'What is going on here?', say: 'Let me look.', tools: [{ name: 'look_around' }] },
  { heard: 'Tell me a story, and I will interrupt you.', say: STORY },
  {
    heard: 'Please run the tests.',
    say: 'I can do that, when you say yes.',
    tools: [{ name: 'run_command', args: { command: 'npm test', title: 'tests' } }],
  },
];

/**
 * Answers a call that somebody tries by hand. It understands no speech, so it goes through these turns again and again.
 * A written question is answered by its own words.
 */
export function talk(): (turn: SpokenTurn) => SpokenAnswer {
  let next = 0;
  return ({ text, tools, results }) => {
    if (results.length > 0) return { say: `I have the answer: ${shortly(results)}` };
    if (text) return { say: `You have written: ${text.slice(0, 200)}` };
    const turn = TURNS[next++ % TURNS.length] ?? {};
    return { delay: 300, ...turn, tools: turn.tools?.filter(({ name }) => tools.includes(name)) };
  };
}

const shortly = (results: readonly unknown[]) =>
  JSON.stringify(results)
    .replace(/[^\w\s.,:-]+/g, ' ')
    .slice(0, 200);
