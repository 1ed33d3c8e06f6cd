/*
 * Shows dialogs of the desktop and reads its clipboard image, through the current shell. The
 * dialog handlers use the focused or first window as parent and answer null or an empty list
 * without one. Picked attachments take a second step through the host's own channel, which checks
 * them.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import {
  type AttachmentOutcome,
  CHAT_ATTACHMENT_MIME_BY_EXTENSION,
  failure,
  messageOf,
} from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { clipboardImageDir, saveImage } from '../clipboardImages';
import { currentShell } from '../currentShell';
import { hostHandle } from '../host';
import { pageCalls } from '../pageChannels';
import { getFocusedOrFirstWindow } from '../windowManager';

/**
 * The dialog takes extensions without the dot: ".png" becomes "png".
 */
const IMAGE_EXTENSIONS = Object.keys(CHAT_ATTACHMENT_MIME_BY_EXTENSION).map((dotted) =>
  dotted.slice(1),
);

/** Asks for the path of a new project and creates its folder. The user may also open an existing folder. */
async function newProjectFolder(parent: ShellWindow, name: string): Promise<string | null> {
  const { system } = currentShell();
  // The loop has no condition of its own. It ends when the user cancels, when a folder is settled,
  // or when creating it throws.
  for (let startAt = join(homedir(), name); ; ) {
    const [folder] = await system.pick(parent, {
      title: 'Create New Project',
      buttonLabel: 'Create',
      kind: 'newFolder',
      startAt,
    });
    if (!folder) return null;
    if (!existsSync(folder)) return createFolder(folder);
    const chosen = await system.ask(parent, {
      title: 'Create New Project',
      message: `“${basename(folder)}” exists already. Brenvik can open it as it is.`,
      buttons: ['Open', 'Choose another name'],
      cancel: 1,
    });
    // The answer is the index of the button, so 0 is "Open". An existing path also goes through
    // `createFolder`: a recursive `mkdir` accepts a folder that is there but fails on a file, so a
    // file is not returned as a project.
    if (chosen === 0) return createFolder(folder);
    // The next dialog starts at the refused path, not at the first suggestion.
    startAt = folder;
  }
}

async function createFolder(folder: string): Promise<string> {
  try {
    await mkdir(folder, { recursive: true });
    return folder;
  } catch (cause) {
    // The message names the folder for the user, and the system's error stays available as the
    // cause.
    throw new Error(`Brenvik could not create the folder “${folder}”.`, { cause });
  }
}

/** Handlers that show a dialog of the desktop. */
export function registerNativeFileHandlers(): void {
  hostHandle('dialog:openFolder', async () => {
    const parent = getFocusedOrFirstWindow();
    if (!parent) return null;
    const [folder] = await currentShell().system.pick(parent, {
      title: 'Select Project Folder',
      kind: 'openFolder',
      // Without it the dialog starts with recently used files, which a new user does not have.
      startAt: join(homedir(), '/'),
    });
    return folder ?? null;
  });
  hostHandle('dialog:createProjectFolder', async (_event, name) => {
    const parent = getFocusedOrFirstWindow();
    // An empty name also gets the default, because `||` is used.
    return parent ? newProjectFolder(parent, name || 'my-project') : null;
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
    // The host checks the files, in this process or in the service.
    const request = { paths: chosen, worktreePath: input?.worktreePath };
    // Goes through the same channel calls as a request from the parent's page. The result is
    // untyped there, hence the cast.
    const outcomes = await pageCalls.request(parent, 'fs:resolveAttachments', [request]);
    return outcomes as AttachmentOutcome[];
  });
  hostHandle('clipboard:saveImage', async () => {
    const image = await currentShell()
      .system.readImage()
      .catch(() => undefined);
    // A failed clipboard read counts as no image and carries no error text, while a failed save
    // below reports its message.
    if (!image) return { success: false } as const;
    return saveImage(clipboardImageDir(), image.png).then(
      (path) => ({ success: true, path }) as const,
      (error) => failure(messageOf(error)),
    );
  });
}
