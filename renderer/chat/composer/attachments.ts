/*
 * Decides which draft attachments a message may carry, and words the refusal when it may not. A
 * caller hands the drafts and the provider to attachmentState, which judges each draft on its own
 * and then checks the number and total size of those already read. Nothing is remembered between
 * calls, so a change of provider or drafts needs a new call.
 */
import {
  CHAT_ATTACHMENT_LIMITS,
  CHAT_ATTACHMENT_MIME_BY_EXTENSION,
  chatAttachmentCapability,
} from '@brenvik/shared-types';
import type { DraftAttachment } from '../runtime/chatDrafts';

const KIB = 1024;
const { maxPerMessage, maxBytes, maxTotalBytes } = CHAT_ATTACHMENT_LIMITS;

export function formatAttachmentSize(bytes: number): string {
  if (bytes < KIB) return `${bytes} B`;
  if (bytes < KIB * KIB) return `${Math.round(bytes / KIB)} KB`;
  return `${(bytes / KIB / KIB).toFixed(1)} MB`;
}

const TYPE_LABELS: Readonly<Record<string, string>> = {
  'image/png': 'PNG',
  'image/jpeg': 'JPEG',
  'image/webp': 'WebP',
  'image/gif': 'GIF',
};

/** Undefined when the size is fine. */
export const tooLarge = (name: string, size: number) =>
  size > maxBytes
    ? `${name} is ${formatAttachmentSize(size)}. Attachments are limited to ${formatAttachmentSize(maxBytes)}.`
    : undefined;

interface AttachmentFacts {
  readonly name: string;
  readonly mimeType: string;
  /**
   * Without a size, both size checks are skipped.
   */
  readonly size?: number;
}
type AttachmentCheck =
  | { readonly ok: true }
  | {
      readonly ok: false;
      readonly reason: 'type-mismatch' | 'empty' | 'too-large' | 'provider-unsupported';
      readonly message: string;
    };

/** Whether the chat's model can get this file. */
export function validateAttachment(
  { name, mimeType, size }: AttachmentFacts,
  providerId: string,
): AttachmentCheck {
  const refuse = (reason: (AttachmentCheck & { ok: false })['reason'], message: string) =>
    ({ ok: false, reason, message }) as const;
  // A character must stand before the dot: "photo.PNG" gives ".png", while a file named just
  // ".png" gives no extension and is refused as a mismatch.
  const extension = /.(\.[^.]*)$/.exec(name)?.[1]?.toLowerCase() ?? '';
  if (CHAT_ATTACHMENT_MIME_BY_EXTENSION[extension] !== mimeType)
    return refuse(
      'type-mismatch',
      `${name} does not match its file type. Attach a PNG, JPEG, WebP, or GIF.`,
    );
  if (size !== undefined && size <= 0) return refuse('empty', `${name} is empty.`);
  const largeness = size === undefined ? undefined : tooLarge(name, size);
  if (largeness) return refuse('too-large', largeness);
  // The file itself is judged first, so the provider is blamed only for a file that has passed the
  // other checks.
  const capability = chatAttachmentCapability(providerId);
  if (!capability)
    return refuse(
      'provider-unsupported',
      'The selected model cannot receive attachments. Remove them or switch model.',
    );
  if (!capability.mimeTypes.includes(mimeType))
    return refuse(
      'provider-unsupported',
      `The selected model cannot receive ${TYPE_LABELS[mimeType]} attachments.`,
    );
  return { ok: true };
}

interface AttachmentState {
  readonly items: readonly {
    readonly item: DraftAttachment;
    readonly state: 'reading' | 'ready' | 'unsupported' | 'failed';
    readonly issue?: string;
  }[];
  /** Some are still being read. */
  readonly pending: boolean;
  /** Why the message cannot go out with these. */
  readonly blockingMessage: string | undefined;
}

/**
 * A draft that has been read is validated anew with each call, so it can turn from ready to
 * unsupported when only the provider changes.
 */
function stateOf(item: DraftAttachment, providerId: string): AttachmentState['items'][number] {
  if (item.status === 'reading') return { item, state: 'reading' };
  if (item.status === 'failed')
    return { item, state: 'failed', issue: item.error || `${item.name} could not be read.` };
  const check = validateAttachment(item, providerId);
  return check.ok ? { item, state: 'ready' } : { item, state: 'unsupported', issue: check.message };
}

export function attachmentState(
  attachments: readonly DraftAttachment[],
  providerId: string,
): AttachmentState {
  const items = attachments.map((item) => stateOf(item, providerId));
  // Failed and unsupported drafts count towards the limits too. A failed one without a size adds 0
  // bytes.
  const read = items.filter(({ state }) => state !== 'reading');
  const bytes = read.reduce((sum, { item }) => sum + ('size' in item ? item.size : 0), 0);
  // The limits of the whole message go before the issue of a single file. Four images of 8 MiB
  // each pass alone, but their 32 MiB exceed the 30 MiB of a message.
  const limit =
    read.length > maxPerMessage
      ? `You can attach up to ${maxPerMessage} images to one message.`
      : bytes > maxTotalBytes
        ? `Attachments can use at most ${formatAttachmentSize(maxTotalBytes)} per message.`
        : undefined;
  // Drafts still being read give no blocking message, so a caller has to look at pending as well.
  return {
    items,
    pending: read.length < items.length,
    blockingMessage: limit ?? read.find(({ issue }) => issue)?.issue,
  };
}
