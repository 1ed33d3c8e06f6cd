/** The names under which agents stand in the notes: those of their programs, whoever starts them. */
const NAMES: readonly (readonly [RegExp, string])[] = [
  [/claude|anthropic/i, 'claude'],
  [/codex|openai/i, 'codex'],
  [/\bglm\b|zai/i, 'glm'],
];

/** From the id of a provider, or from what a program calls itself. */
export function agentName(id: string): string {
  const known = NAMES.find(([words]) => words.test(id))?.[1];
  return (
    known ??
    (id
      .toLowerCase()
      .match(/[\p{L}\p{N}.]+/gu)
      ?.join('-')
      .slice(0, 40) ||
      'unknown')
  );
}
