import { type Message, recordOf } from '../program/startProgram';

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
/** Their texts come in pieces. */
const WRITTEN = new Set<unknown>(['reasoning.text', 'reasoning.summary']);

/** A written piece belongs to the one before it. Others are whole, and stay as they are. */
function joined(last: Message | undefined, part: Message): Message | undefined {
  const isSame = last && last.type === part.type && last.index === part.index;
  if (!isSame || !WRITTEN.has(part.type)) return undefined;
  const told = Object.entries(part).filter(([, value]) => value !== null);
  const texts = ['text', 'summary'].flatMap((name) =>
    name in part ? [[name, textOf(last[name]) + textOf(part[name])]] : [],
  );
  return { ...last, ...Object.fromEntries(told), ...Object.fromEntries(texts) };
}

/** The thoughts before a call of a tool. Some models want them back with its result, and refuse to go on without. */
export function createThoughts() {
  let content = '';
  const details: Message[] = [];
  return {
    /** Answers what the user should see of a new piece. */
    add(delta: Message): string {
      const piece = textOf(delta.reasoning_content);
      content += piece;
      const parts = Array.isArray(delta.reasoning_details) ? delta.reasoning_details : [];
      for (const part of parts.map(recordOf)) {
        const whole = joined(details.at(-1), part);
        if (whole) details[details.length - 1] = whole;
        else details.push(part);
      }
      return piece || textOf(delta.reasoning);
    },
    /** The fields of the model's message, in the form in which its server told them. */
    fields: (): Message => ({
      ...(content && { reasoning_content: content }),
      ...(details.length > 0 && { reasoning_details: details }),
    }),
  };
}
