import type { AssistantAttachment } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import { basename } from '../../app/format';
import { uploadFiles } from '../../app/uploadFiles';
import { isWebMode } from '../../app/webMode';

const MOST = 8;
/** A longer pasted text becomes an attachment. */
const LONGEST_TYPED = 600;
const NAME_LENGTH = 24;
const ADDRESS = /^https?:\/\//i;

export const attachmentKey = ({ path, text, name }: AssistantAttachment) => path || text || name;

export const attachmentName = ({ kind, path, name }: AssistantAttachment) =>
  (kind === 'file' && path && basename(path)) || name;

export function addAttachments(
  held: readonly AssistantAttachment[],
  added: readonly AssistantAttachment[],
): readonly AssistantAttachment[] {
  const byKey = new Map(held.map((attachment) => [attachmentKey(attachment), attachment]));
  for (const attachment of added) {
    const key = attachmentKey(attachment);
    if (!byKey.has(key)) byKey.set(key, attachment);
  }
  return [...byKey.values()].slice(0, MOST);
}

const link = (address: string): AssistantAttachment => ({
  kind: 'link',
  name: address,
  text: address,
});

export function droppedText(text: string): AssistantAttachment | undefined {
  const address = text.trim();
  return ADDRESS.test(address) ? link(address) : undefined;
}

/** Undefined when the text is to be pasted into the field. */
export function pastedText(text: string): AssistantAttachment | undefined {
  const address = text.trim();
  if (ADDRESS.test(address) && !/\s/.test(address)) return link(address);
  if (text.length <= LONGEST_TYPED) return undefined;
  return { kind: 'text', name: `${text.slice(0, NAME_LENGTH).replace(/\s+/g, ' ')}…`, text };
}

/** The files of a drop or a paste. Undefined when there is nothing to attach, and the text counts. */
export function attachedFiles({
  files,
}: DataTransfer): Promise<readonly AssistantAttachment[]> | undefined {
  const file = ({ name, path }: { name: string; path: string }): AssistantAttachment => ({
    ...{ kind: 'file', name, path },
  });
  if (files.length === 0) return undefined;
  // The files of another computer go to the host first.
  if (isWebMode()) return uploadFiles([...files]).then((uploaded) => uploaded.map(file));
  const found = [...files].flatMap(({ name }, index) => {
    const path = files[index] && bridge.fs?.getPathForFile?.(files[index]);
    return path ? file({ name, path }) : [];
  });
  return found.length > 0 ? Promise.resolve(found) : undefined;
}

/** For a spoken conversation: what the user has just handed over, and the question. */
export function spokenHandOver(
  attachments: readonly AssistantAttachment[],
  question: string,
): string {
  const described = attachments.map(({ kind, path, text = '' }) => {
    if (kind === 'file') return `a file at ${path}`;
    return kind === 'link' ? text : `some text: ${text.slice(0, 400)}`;
  });
  return `The user just handed you ${described.join(', ')}. ${question || 'Look at it.'}`;
}
