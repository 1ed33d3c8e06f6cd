/** The fields of an assistant's action that its description needs. */
export interface AssistantActionWords {
  /** One of four other tools. Any other value starts an agent. */
  readonly tool: string;
  readonly task: string;
  readonly title?: string;
  readonly terminalTitle?: string;
  readonly summary?: string;
  readonly cli?: string;
}

export interface AssistantActionText {
  /** The heading and the button of the approval card. */
  readonly ask: string;
  readonly button: string;
  readonly did: string;
  readonly proposing: string;
  /** These two are whole lines of Markdown. */
  readonly started: string;
  readonly undone: string;
}

/** How long after an action the user may still take it back. */
export const ASSISTANT_UNDO_WINDOW_MS = 300_000;

/** The size of the orb's window relative to the orb's box. The rings need the additional space. */
export const PUCK_HALO = 1.75;
/** The radius of the drawn sphere relative to the width of the orb's box. */
export const PUCK_SPHERE = 0.42;

export function puckSphereRadius(windowSide: number): number {
  return (windowSide / PUCK_HALO) * PUCK_SPHERE;
}

/** The text for an undone action also says what was not undone: finished work stays. */
export function describeAssistantAction(action: AssistantActionWords): AssistantActionText {
  const { tool, task, title } = action;
  const named = title ? ` (“${title}”)` : '';
  const afterDash = title ? ` — ${title}` : '';
  switch (tool) {
    case 'type_in_terminal': {
      const terminal = action.terminalTitle || 'a terminal';
      const where = action.terminalTitle || 'the terminal';
      return {
        ask: `Type into ${terminal}`,
        button: 'Type it',
        did: `Sent to ${terminal}`,
        proposing: `Proposing: type \`${task}\` into ${where}`,
        started: `_Sent to ${where}: \`${task}\`_`,
        undone: `_Undone: interrupted \`${task}\` in ${where}. Anything it had already done is done._`,
      };
    }
    case 'send_to_chat':
      return {
        ask: 'Send to the project chat',
        button: 'Send it',
        did: 'Sent to the project chat',
        proposing: `Proposing: send this to the project chat — ${task}`,
        started: `_Sent to the project chat: ${task}_`,
        undone:
          '_Undone: stopped that chat turn. Whatever it had already written is still written._',
      };
    case 'run_command':
      return {
        ask: 'Run a command',
        button: 'Run it',
        did: `Ran a command${afterDash}`,
        proposing: `Proposing: run \`${task}\` in a new terminal${named}`,
        started: `_Running \`${task}\` in a new terminal${named}. Watch the feed for it finishing._`,
        undone: `_Undone: closed the terminal, which stopped \`${task}\`. Anything it had already done is done._`,
      };
    case 'tool_call': {
      const what = action.summary || task;
      const lowered = what.charAt(0).toLowerCase() + what.slice(1);
      return {
        ask: what,
        button: 'Do it',
        did: what,
        proposing: `Proposing: ${lowered}`,
        started: `_Did it: ${lowered}._`,
        undone: `_Not done: ${lowered}._`,
      };
    }
    default: {
      const cli = action.cli || 'an agent';
      return {
        ask: `Start ${cli}`,
        button: 'Start it',
        did: `Started ${cli}${afterDash}`,
        proposing: `Proposing: start \`${cli}\`${named} — ${task}`,
        started: `_Started: \`${cli}\` in a new terminal${named}. Watch the feed for it finishing._`,
        undone: `_Undone: closed the terminal, which stopped \`${cli}\`. Files it had already changed are still changed._`,
      };
    }
  }
}
