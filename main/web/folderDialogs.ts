import {
  type FileChoice,
  type FileListing,
  type FileNode,
  IPC,
  type PageRequest,
  type PageRequestDetail,
  type PageRequests,
} from '@brenvik/shared-types';

type Request = (channel: string, args: readonly unknown[]) => Promise<unknown>;

/** Shows a menu or a dialog of the page. Null if the user chose nothing. */
export function askPage<K extends PageRequest>(
  kind: K,
  request: PageRequests[K]['request'],
): Promise<PageRequests[K]['answer'] | null> {
  return new Promise((answer) => {
    const detail: PageRequestDetail<K> = { request, answer };
    const event = new CustomEvent(kind, { detail, cancelable: true });
    // Nobody has claimed it.
    if (dispatchEvent(event)) answer(null);
  });
}

/** The absolute path to which `step` leads from a folder. */
function pathFrom(folder: string, step: string): string {
  const parts: string[] = [];
  for (const part of (step.startsWith('/') ? step : `${folder}/${step}`).split('/')) {
    if (part === '..') parts.pop();
    else if (part && part !== '.') parts.push(part);
  }
  return `/${parts.join('/')}`;
}

/** Lets the user choose a folder of the computer in a dialog of the page. */
export function createFolderDialogs(request: Request) {
  const read = (folder: string) =>
    request(IPC.fs.readDirectory, [folder, 0]) as Promise<readonly FileNode[] | null>;

  /** Beside the project that came last, because projects tend to lie side by side. */
  async function firstFolder(): Promise<string> {
    const state = (await request(IPC.state.load, []).catch(() => undefined)) as
      | { readonly savedProjects?: readonly { readonly path: string }[] }
      | undefined;
    const path = state?.savedProjects?.at(-1)?.path;
    return path ? pathFrom(path, '..') : '/';
  }

  async function choose(
    dialog: Pick<FileListing, 'title' | 'button' | 'kind' | 'name'>,
  ): Promise<string | null> {
    let folder = await firstFolder();
    let content = await read(folder);
    let problem = '';
    for (;;) {
      const folders = (content ?? [])
        .filter(({ name, type }) => type === 'directory' && !name.startsWith('.'))
        .map(({ name }) => name);
      if (!content) problem ||= 'Brenvik may not look into this folder.';
      const listing: FileListing = { ...dialog, many: false, folder, folders, files: [], problem };
      const answer: FileChoice = await askPage('brenvik:files', listing);
      if (!answer) return null;
      problem = '';
      if ('names' in answer) return pathFrom(folder, answer.names[0] ?? '.');
      const next = pathFrom(folder, answer.go);
      const found = await read(next);
      if (found) [folder, content] = [next, found];
      else problem = `There is no folder ${next}.`;
    }
  }

  return {
    openFolder: () =>
      choose({ title: 'Select Project Folder', button: 'Open', kind: 'openFolder', name: '' }),
    async createProjectFolder(name = 'my-project'): Promise<string | null> {
      const dialog = { title: 'Create New Project', button: 'Create', kind: 'newFolder' } as const;
      const folder = await choose({ ...dialog, name });
      // A folder that exists is opened as it is.
      if (!folder || (await read(folder))) return folder;
      const answer = (await request(IPC.fs.createDirectory, [folder])) as { error?: string };
      if (answer.error) throw new Error(answer.error);
      return folder;
    },
  };
}
