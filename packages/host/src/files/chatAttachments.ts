import { randomUUID } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import { basename, extname, isAbsolute, relative } from 'node:path';
import {
  type AttachmentOutcome,
  CHAT_ATTACHMENT_LIMITS,
  CHAT_ATTACHMENT_MIME_BY_EXTENSION,
  chatAttachmentProvenance,
} from '@brenvik/shared-types';
import { storageError } from '@brenvik/state';
import { pictureTypeOf } from './pictureType';
import { readPlainFile } from './readPlainFile';

const { maxPerMessage, maxBytes, maxTotalBytes } = CHAT_ATTACHMENT_LIMITS;
const MIME_TYPES = new Set(Object.values(CHAT_ATTACHMENT_MIME_BY_EXTENSION));
const refused = (message: string): AttachmentOutcome => ({ outcome: 'refused', message });

/**
 * Checks files that the user picked, dropped or pasted, one outcome for each. A page never opens them itself, so
 * this is the only way into a chat. What counts is where a file really lies, not the link that led there.
 */
export async function resolveChatAttachments(
  paths: readonly string[],
  worktreePath: string | undefined,
  clipboardFolder: string,
  /** Fails for a path that the caller may not see. */
  checkReach: (path: string) => Promise<void>,
): Promise<AttachmentOutcome[]> {
  const real = (path: string | undefined) =>
    path ? realpath(path).catch(() => undefined) : undefined;
  const roots = {
    worktreePath: await real(worktreePath),
    clipboardRoot: await real(clipboardFolder),
  };
  const outcomes: AttachmentOutcome[] = [];
  let images = 0;
  let bytes = 0;

  async function check(path: string): Promise<AttachmentOutcome> {
    const name = basename(path);
    if (!isAbsolute(path)) return refused(`"${path}" is not a full path.`);
    await checkReach(path);
    const realPath = await realpath(path);
    const provenance = chatAttachmentProvenance(realPath, roots);
    const isNamedPicture = extname(realPath).toLowerCase() in CHAT_ATTACHMENT_MIME_BY_EXTENSION;
    const content = isNamedPicture ? await readPlainFile(realPath, maxBytes) : undefined;
    const mimeType = content && pictureTypeOf(content);
    if (!content || !mimeType || !MIME_TYPES.has(mimeType)) {
      // The form in which the composer names the project's files, so that none is listed twice.
      if (provenance === 'project')
        return { outcome: 'reference', path: relative(roots.worktreePath ?? '', realPath) };
      return refused(`"${name}" is no image; other files can only come from the project.`);
    }
    const size = content.length;
    if (images >= maxPerMessage) return refused(`A message takes at most ${maxPerMessage} images.`);
    if (bytes + size > maxTotalBytes)
      return refused('The images of one message are too large together.');
    const dataUrl = `data:${mimeType};base64,${content.toString('base64')}`;
    images += 1;
    bytes += size;
    const attachment = {
      id: randomUUID(),
      name,
      path: realPath,
      mimeType,
      kind: 'image',
      size,
      provenance,
    };
    return { outcome: 'attachment', attachment, dataUrl };
  }

  for (const path of paths) {
    outcomes.push(await check(path).catch((error) => refused(storageError(error, path).message)));
  }
  return outcomes;
}
