import type { NoteType } from '@brenvik/shared-types';

interface NoteKind {
  readonly type: NoteType;
  /** Of several notes. */
  readonly label: string;
  readonly color: string;
}

/** What the memory of a project holds, in the order in which it is listed. */
export const NOTE_KINDS: readonly NoteKind[] = [
  { type: 'decision', label: 'Decisions', color: '#d9b957' },
  { type: 'gotcha', label: 'Gotchas', color: '#e06c75' },
  { type: 'convention', label: 'Conventions', color: '#6ca0f6' },
  { type: 'insight', label: 'Insights', color: '#4cc38a' },
];
const OTHER = '#8b8b93';

export const kindOf = (type: string) => NOTE_KINDS.find((kind) => kind.type === type);
export const kindColor = (type: string) => kindOf(type)?.color ?? OTHER;

const CLAUDE = { label: 'Claude', color: '#d97757' };
const CODEX = { label: 'Codex', color: '#6ca0f6' };
const GLM = { label: 'GLM', color: '#4cc38a' };
/** Programs and their providers go by different names. */
const AGENTS: Readonly<Record<string, { readonly label: string; readonly color: string }>> = {
  ...{ anthropic: CLAUDE, claude: CLAUDE, openai: CODEX, codex: CODEX, zai: GLM, glm: GLM },
};
/** How an agent is called and coloured wherever it has written or read. */
export const agentLook = (id: string) =>
  (Object.hasOwn(AGENTS, id) && AGENTS[id]) || { label: id, color: OTHER };
