interface AgentSay {
  readonly reply: string;
  /** One line for each thing that the agent asks the company to do. */
  readonly actions: readonly string[];
}

const ACTION_LENGTH = 300;

/** Agents may answer with a JSON record of a reply and actions. Any other text is the reply itself. */
export function parseAgentSay(text: string): AgentSay {
  const bare = text
    .trim()
    .replace(/^```(json)?\s*/i, '')
    .replace(/\s*```$/, '');
  const record = bare.startsWith('{') ? readRecord(bare) : undefined;
  if (!record || !('reply' in record || 'actions' in record)) return { reply: text, actions: [] };
  const { reply, actions } = record;
  return {
    reply: typeof reply === 'string' ? reply.trim() : '',
    actions: Array.isArray(actions) ? actions.filter(isRecord).map(actionLine) : [],
  };
}

function readRecord(json: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(json);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined; // An answer in plain words may begin with a brace, too.
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function actionLine({ type, ...fields }: Record<string, unknown>): string {
  const name = typeof type === 'string' ? type.replaceAll('_', ' ') : 'action';
  const values = Object.values(fields).filter(
    (value) => (typeof value === 'string' && value.trim()) || typeof value === 'number',
  );
  return (values.length > 0 ? `${name}: ${values.join(' · ')}` : name).slice(0, ACTION_LENGTH);
}
