// What a scripted model answers when somebody chats with it by hand. It does what words of the message name:
//
//   edit notes.md     reads and changes the file, or makes it
//   run npm test      runs the rest of the line as a command, which asks the user first
//   ask               runs a harmless command; "ask 3" runs three of them
//   look              lists, searches and reads, and changes nothing
//   use open_page {"address": "/beds"}   uses any tool by its name
//   think             thinks first
//   plan              writes a plan (in plan mode always)
//   long              writes a long text with all that Markdown has
//   fail              ends with an error: "fail signed out", "fail limit", "fail connection"
//   slow, fast, hang  how it writes; "hang" says a word and then nothing more
//
// Words can be put together: "think, look, edit notes.md and run ls, slow". People of the company have words of their
// own, which companyModel.mjs lists, and so has the assistant, in assistantModel.mjs.

import { answerAssistant } from './assistantModel.mjs';
import { answerCompany } from './companyModel.mjs';

const FAILURES = [
  [/signed? ?out|sign-in|key/, { status: 401, error: { message: 'Invalid API key.' } }],
  [/limit|busy/, { status: 429, error: { message: 'Too many requests. Try again later.' } }],
  [
    /connection|network|cut/,
    { text: 'This answer breaks off in the middle of a sentence, as on a train.', cut: true },
  ],
  [/./, { status: 500, error: { message: 'The scripted model was asked to fail.' } }],
];

const HELP = `I am the scripted model, and do what you name. Put these together as you like:

- \`edit notes.md\` changes a file, or makes it
- \`run npm test\` runs a command, and \`ask\` a harmless one
- \`look\` reads around, \`think\` thinks first
- \`use open_page {"address": "/beds"}\` uses any tool by its name
- \`plan\` makes a plan, \`long\` writes a long text
- \`fail\`, \`fail signed out\`, \`fail limit\`, \`fail connection\`
- \`slow\`, \`fast\`, \`hang\``;

const PLAN = `The garden needs water before anything else, so I begin there.

## Plan

1. Look at the notes
   Read what was planned last year, and keep what worked.
2. Water the beans
   They stand in the sun.
3. Plant the peas beside them
4. Write down what was done`;

const LONG = `# The garden in spring

Beans want **warm soil**, peas do not mind the *cold*, and \`tomatoes\` wait until May. See [the notes](notes.md).

| plant | sow | water |
| --- | --- | --- |
| beans | May | every day |
| peas | March | every second day |

\`\`\`ts
/** How much water a bed needs, in litres. */
export function waterFor(bed: Bed, weather: Weather): number {
  const base = bed.plants.length * 0.5;
  return weather.isDry ? base * 2 : base;
}
\`\`\`

1. Loosen the soil.
2. Sow in rows:
   - beans 10 cm apart
   - peas 5 cm apart
3. Water.

> Who waters in the evening feeds the snails.

${Array.from({ length: 12 }, (_, week) => `Week ${week + 1}: the beans are ${(week + 1) * 4} cm high, and the days grow longer. Nothing else happens, which is how a garden should be.`).join('\n\n')}`;

const textOf = (content) =>
  typeof content === 'string' ? content : (content ?? []).map((part) => part.text ?? '').join('\n');
const call = (name, input) => ({ name, input });

/** Short texts without tools: names, summaries, commit messages, merged conflicts. */
function answerText(system, request) {
  const words = request
    .replace(/^User: |\n\nAssistant: [\s\S]*/g, '')
    .split(/\s+/)
    .slice(0, 5)
    .join(' ');
  if (/merge/.test(system)) {
    return /<current>\n([\s\S]*?)\n<\/current>/.exec(request)?.[1] ?? request;
  }
  if (/commit/.test(system)) {
    const [, file = 'the project'] = /^.. (\S+)$/m.exec(request) ?? [];
    return `Change ${file}`;
  }
  if (/branch/.test(system)) return words.toLowerCase();
  if (/name this/i.test(system)) return words;
  return `We talked about this: ${request.slice(0, 400)}`;
}

/** One line of a file that was read with its line numbers, as it can be replaced. */
function lineIn(told) {
  const lines = told.split('\n').map((line) => line.replace(/^\d+\t/, '').replace(/\r$/, ''));
  return lines.find(
    (line, index) =>
      line.trim() && lines.every((other, at) => at === index || !other.includes(line)),
  );
}

/** The steps that the words of a message ask for. Each gets the result of the one before. */
function stepsFor(request) {
  const steps = [];
  if (/\blook\b/.test(request)) {
    steps.push(() => [call('List', {}), call('Search', { pattern: 'water|beans' })]);
  }
  for (const [, path] of request.matchAll(/\b(?:edit|change|write) (?:the )?([\w./-]*\w\.\w+)/g)) {
    steps.push(
      () => [call('Read', { path })],
      (told) => {
        const line = lineIn(told);
        return /^\d+\t/.test(told) && line
          ? [call('Edit', { path, old: line, new: `${line}\nThe scripted model was here.` })]
          : [call('Write', { path, content: 'The scripted model wrote this.\n' })];
      },
    );
  }
  for (const [, tool, input = '{}'] of request.matchAll(/\buse (\w+) ?(\{.*?\})?/g))
    steps.push(() => [call(tool, JSON.parse(input))]);
  const [, command] = /\brun ([^,\n]+)/.exec(request) ?? [];
  if (command) steps.push(() => [call('Bash', { command })]);
  const [asks, count = '1'] = /\bask\b ?(\d)?/.exec(request) ?? [];
  if (asks) {
    const commands = Array.from({ length: Number(count) }, (_, at) => `echo "Question ${at + 1}"`);
    steps.push(() => commands.map((line) => call('Bash', { command: line })));
  }
  return steps;
}

/** The next answer to a request of OpenAI's chat interface. It keeps no state: the messages tell how far it is. */
export function answerChat(body) {
  const { messages = [], tools = [] } = body;
  const ofCompany = answerCompany(body);
  if (ofCompany) return ofCompany;
  // Pictures from tools come as a message of the user.
  const last = messages.findLastIndex(
    ({ role, content }) => role === 'user' && !/^The .*tools made/.test(textOf(content)),
  );
  const system = textOf(messages.find(({ role }) => role === 'system')?.content);
  const message = textOf(messages[last]?.content);
  // The words around a step of a plan are always the same.
  const request = message.startsWith('Approved plan') ? (message.split('\n\n')[0] ?? '') : message;
  const since = messages.slice(last + 1);
  const done = since.filter(({ role }) => role === 'assistant').length;
  const told = textOf(since.at(-1)?.content);
  const ofAssistant = answerAssistant(system, request, told, done);
  if (ofAssistant) return ofAssistant;
  if (tools.length === 0) return { text: answerText(system, request) };

  const delay = /\bslow\b/.test(request) ? 300 : /\bfast\b/.test(request) ? 0 : 30;
  if (/\bhang\b/.test(request))
    return { text: 'Wait: this is the first piece, and nothing follows.', delay: 3_600_000 };
  const thinking =
    done === 0 && /\bthink\b/.test(request)
      ? 'The user wants something done in the garden. I should look at the notes first, then decide what to water.'
      : undefined;

  const steps = stepsFor(request);
  const step = steps[done];
  if (step) return { delay, thinking, text: done === 0 ? 'I begin.' : '', tools: step(told) };

  if (/\bfail\b/.test(request)) {
    return { delay, ...FAILURES.find(([words]) => words.test(request.split('fail')[1] || ' '))[1] };
  }
  const isPlanStep = request.startsWith('Approved plan');
  if (isPlanStep) return { delay, thinking, text: 'This step is done.\n\nSTATUS: done' };
  if (/Make a plan/.test(system) || /\bplan\b/.test(request))
    return { delay, thinking, text: PLAN };
  if (/\blong\b/.test(request)) return { delay, thinking, text: LONG };
  if (steps.length > 0)
    return { delay, text: `Done. The last step told me:\n\n\`\`\`\n${told.slice(0, 400)}\n\`\`\`` };
  return { delay, thinking, text: HELP };
}
