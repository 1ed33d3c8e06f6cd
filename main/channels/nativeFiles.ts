import { mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import {
  type AttachmentOutcome,
  CHAT_ATTACHMENT_MIME_BY_EXTENSION,
  failure,
  messageOf,
} from '@brenvik/shared-types';
import { clipboardImageDir, saveImage } from '../clipboardImages';
import { currentShell } from '../currentShell';
import { hostHandle } from '../host';
import { pageCalls } from '../pageChannels';
import { getFocusedOrFirstWindow } from '../windowManager';

const IMAGE_EXTENSIONS = Object.keys(CHAT_ATTACHMENT_MIME_BY_EXTENSION).map((dotted) =>
  dotted.slice(1),
);

/** Dialogs need a person at this computer and a window to belong to. */
export function registerNativeFileHandlers(): void {
  hostHandle('dialog:openFolder', async () => {
    const parent = getFocusedOrFirstWindow();
    if (!parent) return null;
    const [folder] = await currentShell().system.pick(parent, {
      title: 'Select Project Folder',
      kind: 'openFolder',
      // Otherwise the system begins with the last used files, and a new user has none.
      startAt: join(homedir(), '/'),
    });
    return folder ?? null;
  });
  hostHandle('dialog:createProjectFolder', async (_event, name) => {
    const parent = getFocusedOrFirstWindow();
    if (!parent) return null;
    const [folder] = await currentShell().system.pick(parent, {
      title: 'Create New Project',
      buttonLabel: 'Create',
      kind: 'save',
      startAt: join(homedir(), name || 'my-project'),
    });
    if (!folder) return null;
    return mkdir(folder, { recursive: true }).then(
      () => folder,
      (cause) => {
        throw new Error(`Brenvik could not create the folder “${folder}”.`, { cause });
      },
    );
  });
  hostHandle('fs:pickAttachments', async (_event, input) => {
    const parent = getFocusedOrFirstWindow();
    if (!parent) return [];
    const chosen = await currentShell().system.pick(parent, {
      title: 'Attach images',
      kind: 'openFile',
      many: true,
      filters: [{ name: 'Images', extensions: IMAGE_EXTENSIONS }],
    });
    if (chosen.length === 0) return [];
    // The host checks them, in whichever process it runs.
    const request = { paths: chosen, worktreePath: input?.worktreePath };
    const outcomes = await pageCalls.request(parent, 'fs:resolveAttachments', [request]);
    return outcomes as AttachmentOutcome[];
  });
  hostHandle('clipboard:saveImage', async () => {
    const image = await currentShell()
      .system.readImage()
      .catch(() => undefined);
    if (!image) return { success: false } as const;
    return saveImage(clipboardImageDir(), image.png).then(
      (path) => ({ success: true, path }) as const,
      (error) => failure(messageOf(error)),
    );
  });
}
