// How the scripted model answers in the assistant's panel (see chatModel.mjs). Words of the question make it use its tools:
//
//   terminals         looks around: projects, terminals, dev servers, chats
//   read build        reads the terminal "build"
//   failed            lists what failed lately
//   changed           says how git stands
//   file notes.md     reads a file
//   run npm test      proposes a command in a new terminal (the rest of the line)
//   type yes into build     proposes to type into a terminal
//   agent: Water the beans  proposes to start an agent with this task
//   chat: Water the beans   proposes to give this task to the project's chat
//   sounds off, sounds on   proposes to change a setting
//   push, commit: Add beans proposes to do this with git
//   show settings     opens the settings; "new terminal" opens one
//   editor            looks at a picture of the window
//   use look_at_page {"part": 2}   uses any tool by its name
//   long, slow, hang, fail         as in a chat
//
// Words can be put together: "terminals, run ls" does both, one after the other.

const ALL = [
  [/\bterminals\b|what is running/i, () => ['look_around', {}]],
  [/\bread ([\w-]+)/, ([, terminal]) => ['read_terminal', { terminal }]],
  [/\bfail(?:ed)\b|did the last command fail/i, () => ['recent_events', { failures: true }]],
  [/\bchanged\b/i, () => ['git_state', {}]],
  [/\bfile ([\w./-]+)/, ([, path]) => ['read_file', { path }]],
  [/\brun ([^,\n]+)/, ([, command]) => ['run_command', { command, title: command.slice(0, 20) }]],
  [/\btype (.+) into ([\w-]+)/, ([, text, terminal]) => ['type_in_terminal', { text, terminal }]],
  [/\bagent: ([^\n]+)/, ([, task]) => ['start_agent', { task }]],
  [/\bchat: ([^\n]+)/, ([, task]) => ['send_to_chat', { task }]],
  [
    /\bsounds (on|off)\b/,
    ([, to]) => ['change_setting', { name: 'assistantSounds', value: String(to === 'on') }],
  ],
  [/\bpush\b/, () => ['git', { op: 'push' }]],
  [/\bcommit: ([^\n]+)/, ([, message]) => ['git', { op: 'commit', message }]],
  [/\bshow settings\b/, () => ['use_app', { command: 'app.settings' }]],
  [/\bnew terminal\b/, () => ['use_terminals', { do: 'new' }]],
  [/start the dev server/i, () => ['use_app', { command: 'run.startDevServer' }]],
  [/\beditor\b/, () => ['look_at_editor', {}]],
  [/\buse (\w+) ?(\{.*\})?/, ([, name, input = '{}']) => [name, JSON.parse(input)]],
];

const HELP = `I am the scripted model. Words make me use my tools: \`terminals\`, \`read build\`, \`failed\`, \`changed\`, \`file notes.md\`, \`run npm test\`, \`type yes into build\`, \`agent: …\`, \`chat: …\`, \`sounds off\`, \`push\`, \`commit: …\`, \`show settings\`, \`new terminal\`, \`editor\`, \`use TOOL {…}\`.`;

/** The next answer. Undefined when nobody talks with the assistant, or when the words are those of a chat. */
export function answerAssistant(system, request, told, done) {
  if (!system.startsWith('You are the assistant of Brenvik')) return undefined;
  // The newest question comes last. Several without an answer are joined.
  const question = request.split('\n\n').at(-1);
  const steps = ALL.flatMap(([words, stepOf]) => {
    const found = words.exec(question);
    return found ? [stepOf(found)] : [];
  });
  const step = steps[done];
  if (step) {
    const [name, input] = step;
    return { text: done === 0 ? 'I have a look.\n\n' : '', tools: [{ name, input }] };
  }
  if (steps.length > 0) {
    const words = told.replace(/<\/?untrusted[^>]*>\n?/g, '').trim();
    return {
      delay: 20,
      text: `This is what I was told:\n\n\`\`\`\n${words.slice(0, 1500)}\n\`\`\``,
    };
  }
  return /\b(long|slow|hang|fail|fast|think)\b/.test(question)
    ? undefined
    : { delay: 20, text: HELP };
}
