/** What an agent in a chat may do without asking, from the least to the most. */
export const PERMISSION_MODES = [
  {
    value: 'suggestion-only',
    label: 'Suggestion only',
    hint: 'read-only',
    help: 'The agent reads the project and suggests changes in its reply. Nothing is written and no command runs.',
  },
  {
    value: 'ask-before-change',
    label: 'Ask first',
    hint: 'approval',
    help: 'The agent edits the project; you review the changes afterwards to keep or undo. Commands are put to you first — Codex runs them in its sandbox, and asks for those that must leave it.',
  },
  {
    value: 'allow-session',
    label: 'Allow session',
    hint: 'no prompts',
    help: "Edits and commands run without prompting, network included. Every change still appears in the turn's summary and can be undone.",
  },
] as const;
