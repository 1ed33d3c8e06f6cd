import { randomUUID } from 'node:crypto';
import { readFile, realpath, stat } from 'node:fs/promises';
import { basename, extname, isAbsolute } from 'node:path';
import {
  type AttachmentOutcome,
  CHAT_ATTACHMENT_LIMITS,
  CHAT_ATTACHMENT_MIME_BY_EXTENSION,
  chatAttachmentProvenance,
} from '@brenvik/shared-types';
import { storageError } from '@brenvik/state';

const { maxPerMessage, maxBytes, maxTotalBytes } = CHAT_ATTACHMENT_LIMITS;
const refused = (message: string): AttachmentOutcome => ({ outcome: 'refused', message });

/**
 * Checks files that the user picked, dropped or pasted, one outcome for each. A page never opens them itself, so
 * this is the only way into a chat. What counts is where a file really lies, not the link that led there.
 */
export async function resolveChatAttachments(
  paths: readonly string[],
  worktreePath: string | undefined,
  clipboardFolder: string,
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
    const realPath = await realpath(path);
    const provenance = chatAttachmentProvenance(realPath, roots);
    const mimeType = CHAT_ATTACHMENT_MIME_BY_EXTENSION[extname(realPath).toLowerCase()];
    const found = await stat(realPath);
    if (!mimeType || !found.isFile()) {
      if (provenance === 'project') return { outcome: 'reference', path };
      return refused(`"${name}" is no image; other files can only come from the project.`);
    }
    const { size } = found;
    if (size > maxBytes) return refused(`"${name}" is larger than ${maxBytes / 1024 / 1024} MB.`);
    if (images >= maxPerMessage) return refused(`A message takes at most ${maxPerMessage} images.`);
    if (bytes + size > maxTotalBytes)
      return refused('The images of one message are too large together.');
    const dataUrl = `data:${mimeType};base64,${await readFile(realPath, 'base64')}`;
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
