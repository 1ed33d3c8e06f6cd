/*
 * Turns picked, dropped and pasted files into entries of a chat's draft. Each way leads to
 * addToDraft, which puts up waiting entries, runs the read function it was given and replaces them
 * with the outcomes. The host resolves paths, so a web client uploads its files first, while the
 * desktop passes on the paths it has. The promises give a text to show for refusals, or undefined.
 */
import type { AttachmentOutcome } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';
import { basename } from '../../app/format';
import { uploadFiles } from '../../app/uploadFiles';
import { isWebMode } from '../../app/webMode';
import { changeChatDraft, chatDraft, type DraftAttachment } from '../runtime/chatDrafts';
import { tooLarge } from './attachments';

type Outcomes = readonly AttachmentOutcome[];
const refused = (message: string): AttachmentOutcome => ({ outcome: 'refused', message });

/** Adds what the host says to a draft: images, and project files as references. Answers why others were refused. */
async function addToDraft(
  chatId: string,
  names: readonly string[],
  read: () => Promise<Outcomes>,
): Promise<string | undefined> {
  // Read anew at each use. The draft can change while the host is busy, and writing back an older
  // copy would undo that.
  const draft = () => chatDraft(chatId).snapshot();
  const waiting = names.map(
    (name): DraftAttachment => ({
      status: 'reading',
      id: crypto.randomUUID(),
      name,
    }),
  );
  // Marks the entries of this call, so that another one running at the same time keeps its own.
  const ids = new Set(waiting.map(({ id }) => id));
  changeChatDraft(chatId, { attachments: [...draft().attachments, ...waiting] });

  let outcomes: Outcomes;
  try {
    outcomes = await read();
  } catch (failed) {
    const error = (failed instanceof Error && failed.message) || 'The file could not be attached.';
    changeChatDraft(chatId, {
      attachments: draft().attachments.map((item) =>
        ids.has(item.id) ? { status: 'failed', id: item.id, name: item.name, error } : item,
      ),
    });
    // The waiting entries carry the error themselves. It is returned only when there are none, as
    // with the system picker, where the names are not known beforehand.
    return names.length === 0 ? error : undefined;
  }

  // The waiting entries are dropped as a group, so the outcomes need not match the names in number
  // or order.
  const attachments = draft().attachments.filter(({ id }) => !ids.has(id));
  const references = [...draft().references];
  const messages: string[] = [];
  for (const outcome of outcomes) {
    if (outcome.outcome === 'refused') messages.push(outcome.message);
    else if (outcome.outcome === 'reference') {
      if (!references.includes(outcome.path)) references.push(outcome.path);
    } else {
      const { attachment, dataUrl } = outcome;
      // A path that is already attached is not added twice. Entries that are still waiting or have
      // failed hold no path, hence the check for the key.
      const isKnown = attachments.some((item) => 'path' in item && item.path === attachment.path);
      if (!isKnown) attachments.push({ ...attachment, status: 'ready', previewUrl: dataUrl });
    }
  }
  changeChatDraft(chatId, { attachments, references });
  const [first] = messages;
  // Three refusals give the first message followed by "(+2 more)".
  return first && messages.length > 1 ? `${first} (+${messages.length - 1} more)` : first;
}

const resolve = async (paths: readonly string[], worktreePath: string): Promise<Outcomes> =>
  paths.length > 0 ? ((await bridge.fs?.resolveAttachments?.({ paths, worktreePath })) ?? []) : [];

/** The files of a web client are far from the host. What is too large does not make the journey. */
async function uploadAndResolve(files: readonly File[], cwd: string): Promise<Outcomes> {
  const refusals: AttachmentOutcome[] = [];
  const paths: string[] = [];
  for (const file of files) {
    const refusal = tooLarge(file.name, file.size);
    // One file at a time, so that a missing result can be blamed on the file by name.
    const [sent] = refusal ? [] : await uploadFiles([file]);
    if (sent) paths.push(sent.path);
    else refusals.push(refused(refusal ?? `${file.name} could not be uploaded.`));
  }
  return [...refusals, ...(await resolve(paths, cwd))];
}
const uploaded = (chatId: string, cwd: string, files: readonly File[]) =>
  addToDraft(
    chatId,
    files.map(({ name }) => name),
    () => uploadAndResolve(files, cwd),
  );

/** The picker of the system; in a web client, that of the browser. */
export function pickImages(chatId: string, cwd: string): Promise<string | undefined> {
  if (!isWebMode())
    return addToDraft(
      chatId,
      [],
      async () => (await bridge.fs?.pickAttachments?.({ worktreePath: cwd })) ?? [],
    );
  // Both outcomes of the picker settle the promise. Without the cancel handler, closing it would
  // leave the caller waiting.
  return new Promise((done) => {
    const picker = document.createElement('input');
    Object.assign(picker, { type: 'file', multiple: true, accept: 'image/*' });
    picker.onchange = () => done(uploaded(chatId, cwd, [...(picker.files ?? [])]));
    picker.oncancel = () => done(undefined);
    picker.click();
  });
}

export function dropFiles(
  chatId: string,
  cwd: string,
  files: readonly File[],
): Promise<string | undefined> {
  if (isWebMode()) return uploaded(chatId, cwd, files);
  // Files without a path are left out; the message below appears only if none is left.
  const paths = files.map((file) => bridge.fs?.getPathForFile?.(file) ?? '').filter(Boolean);
  if (paths.length === 0) return Promise.resolve('That drop had no file on disk behind it.');
  return addToDraft(chatId, paths.map(basename), () => resolve(paths, cwd));
}

/** A picture that was copied in another program has no file yet, so it is saved first. */
export function pasteImage(chatId: string, cwd: string, image: File): Promise<string | undefined> {
  return addToDraft(chatId, ['Pasted image'], async () => {
    if (isWebMode()) return uploadAndResolve([image], cwd);
    // On the desktop the host is asked to save the clipboard's image, and the File that was passed
    // in is not used.
    const saved = await bridge.fs?.saveClipboardImage?.();
    // Caught in addToDraft, which marks the "Pasted image" entry as failed with this text.
    if (!saved?.success || !saved.path) throw new Error('The clipboard image could not be saved.');
    return resolve([saved.path], cwd);
  });
}
