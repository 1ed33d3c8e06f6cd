import { CHAT_ATTACHMENT_LIMITS, type HistoryMessage } from '@brenvik/shared-types';
import { readPlainFile } from '../files/readPlainFile';

export interface Picture {
  readonly mimeType: string;
  readonly base64: string;
}
export interface Prompt {
  readonly text: string;
  readonly pictures: readonly Picture[];
}

export async function picturesOf(messages: readonly HistoryMessage[]): Promise<Picture[]> {
  const attachments = messages.flatMap((message) => message.attachments ?? []);
  const read = attachments.map(async ({ path, mimeType }) => {
    // A picture of an earlier message may be gone. The conversation goes on without it.
    const bytes = await readPlainFile(path, CHAT_ATTACHMENT_LIMITS.maxBytes).catch(() => undefined);
    return bytes ? [{ mimeType, base64: bytes.toString('base64') }] : [];
  });
  return (await Promise.all(read)).flat();
}

/** The newest message. A program that does not know the conversation is told what was said before. */
export async function promptOf(
  messages: readonly HistoryMessage[],
  knowsConversation: boolean,
): Promise<Prompt> {
  const request = messages.at(-1)?.content ?? '';
  const earlier = messages.slice(0, -1);
  if (knowsConversation || earlier.length === 0) {
    return { text: request, pictures: await picturesOf(messages.slice(-1)) };
  }
  const told = earlier.map(({ role, content }) => `<${role}>\n${content}\n</${role}>`).join('\n');
  const text = `This is our conversation so far:\n<conversation>\n${told}\n</conversation>\n\n${request}`;
  return { text, pictures: await picturesOf(messages) };
}
