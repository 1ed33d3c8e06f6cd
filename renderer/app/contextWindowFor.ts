/**
 * Works out a window's size from the provider's own figure, or else from the spelling of the
 * model's id. The id is put in lower case once, then each provider has its own rule: a "1m" mark,
 * a version number or a table. Whatever no rule covers gives undefined, not a guess.
 */
const HAS_MILLION = /(^|[^a-z\d])1m($|[^a-z\d])/i;
const MILLION = 1_000_000;

/** The first entry whose beginning or part the model's id has. */
type Sizes = readonly (readonly [text: string, tokens: number])[];
const OPENAI: Sizes = [
  ['gpt-5', 272_000],
  ['gpt-4.1', MILLION],
  ['o3', 200_000],
  ['o4', 200_000],
  ['gpt-4o', 128_000],
];
/**
 * Order matters, since these match anywhere in the name: "gemini-3-codex" must meet "gemini"
 * before "codex".
 */
const CURSOR: Sizes = [
  ['gemini', MILLION],
  ['gpt-5', 272_000],
  ['codex', 272_000],
  ...['sonnet', 'opus', 'haiku', 'claude', 'grok', 'default', 'auto'].map(
    (name) => [name, 200_000] as const,
  ),
];

function glmWindow(id: string): number | undefined {
  // Without a version this is NaN, which fails each comparison below, so the result is undefined.
  const version = Number(/glm[-_]?(\d+(?:\.\d+)?)/.exec(id)?.[1] ?? Number.NaN);
  const hasMillion = HAS_MILLION.test(id);
  if (version >= 5.2) return hasMillion ? MILLION : 200_000;
  if (hasMillion) return undefined;
  if (version >= 5) return 200_000;
  if (version === 4.6) return id.includes('4.6v') ? 128_000 : 200_000;
  return version === 4.5 ? 128_000 : undefined;
}

/** How many tokens fit into a model's window. The size that the provider tells counts first. */
export function contextWindowFor(
  providerId: string | undefined,
  modelId: string | undefined,
  reported?: number,
): number | undefined {
  if (typeof reported === 'number' && reported > 0) return reported;
  if (!providerId || !modelId) return undefined;
  const id = modelId.toLowerCase();
  // Options after "?" must not match a table: "gpt-4.1?effort=high" is looked up as "gpt-4.1".
  const [name = ''] = id.split('?');
  switch (providerId) {
    case 'anthropic':
      return HAS_MILLION.test(id) ? MILLION : 200_000;
    case 'zai':
      return glmWindow(id);
    case 'openai':
      return OPENAI.find(([start]) => name.startsWith(start))?.[1];
    case 'cursor':
      return CURSOR.find(([part]) => name.includes(part))?.[1];
    default:
      return undefined;
  }
}
