import { isWithinFolder } from './paths';
export const USAGE_DISPLAYS = ['used', 'remaining'] as const;
export const USAGE_PANEL_VIEWS = ['full', 'compact', 'title'] as const;

/** By the extension of the file name, in lower case. Other files cannot be attached. */
export const CHAT_ATTACHMENT_MIME_BY_EXTENSION: Readonly<Record<string, string>> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
};

const MIB = 1024 * 1024;
export const CHAT_ATTACHMENT_LIMITS = {
  maxPerMessage: 4,
  maxPerRequest: 8,
  maxBytes: 10 * MIB,
  /** For all attachments of one message together. */
  maxTotalBytes: 30 * MIB,
} as const;

/** The attachments that a provider accepts. */
export interface ChatAttachmentCapability {
  readonly kinds: readonly 'image'[];
  readonly mimeTypes: readonly string[];
  readonly documents: boolean;
}

const IMAGE_ONLY: ChatAttachmentCapability = {
  kinds: ['image'],
  mimeTypes: ['image/png', 'image/jpeg', 'image/webp', 'image/gif'],
  documents: false,
};

/** By provider id. Providers without an entry accept no attachments. */
export const CHAT_ATTACHMENT_CAPABILITIES: Readonly<Record<string, ChatAttachmentCapability>> = {
  anthropic: IMAGE_ONLY,
  openai: IMAGE_ONLY,
  zai: IMAGE_ONLY,
};

export function chatAttachmentCapability(
  providerId: string | null | undefined,
): ChatAttachmentCapability | null {
  if (!providerId || !Object.hasOwn(CHAT_ATTACHMENT_CAPABILITIES, providerId)) return null;
  return CHAT_ATTACHMENT_CAPABILITIES[providerId] ?? null;
}

/** Both paths must be absolute and without links. The root of a disk counts as a folder without files. */
export const isPathInside = (root: string, candidate: string) =>
  /[^/\\]/.test(root) && isWithinFolder(candidate, root);

export type ChatAttachmentProvenance = 'clipboard' | 'project' | 'external';

/** Where an attached file comes from. The path must be resolved. */
export function chatAttachmentProvenance(
  realPath: string,
  { clipboardRoot, worktreePath }: { clipboardRoot?: string; worktreePath?: string },
): ChatAttachmentProvenance {
  if (clipboardRoot && isPathInside(clipboardRoot, realPath)) return 'clipboard';
  return worktreePath && isPathInside(worktreePath, realPath) ? 'project' : 'external';
}

/** "default" is the alert sound of the system. The others are sounds of macOS. */
export const CHAT_NOTIFICATION_SOUNDS = [
  'default',
  'Basso',
  'Blow',
  'Bottle',
  'Frog',
  'Funk',
  'Glass',
  'Hero',
  'Morse',
  'Ping',
  'Pop',
  'Purr',
  'Sosumi',
  'Submarine',
  'Tink',
] as const;

export const CHAT_PROJECT_CONTEXT_VERSION = 1;
