/*
 * Declares how the app reaches its file views, without importing the module of any of them
 * statically. The named exports are components that other code places, with props typed in
 * `./props`, while the default export describes the pages of the panel. Both hand `loadOnUse` a
 * function that imports the view's module and picks the component out of it.
 */
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import type { Feature } from '../app/features/feature';
import { loadOnUse } from '../app/loadOnUse';
import type {
  CommitBoxProps,
  FileEditorProps,
  FilesFullscreenProps,
  FileTreeProps,
  MergeEditorProps,
  ReviewFullscreenProps,
} from './props';

/**
 * Only the types of the props are imported at the top, and those vanish when compiled. A static
 * import of a view would load its module together with this one.
 */
export const FileTree = loadOnUse<FileTreeProps>(
  async () => (await import('./tree/FileTree')).FileTree,
  undefined,
  { ahead: true },
);
export const FileEditor = loadOnUse<FileEditorProps>(
  async () => (await import('./FileEditor')).FileEditor,
);
export const MergeEditor = loadOnUse<MergeEditorProps>(
  async () => (await import('./merge/MergeEditor')).MergeEditor,
);
export const CommitBox = loadOnUse<CommitBoxProps>(
  async () => (await import('./commit/CommitBox')).CommitBox,
);
export const ReviewFullscreen = loadOnUse<ReviewFullscreenProps>(
  async () => (await import('./review/ReviewFullscreen')).ReviewFullscreen,
);
export const FilesFullscreen = loadOnUse<FilesFullscreenProps>(
  async () => (await import('./FilesFullscreen')).FilesFullscreen,
);

/**
 * `satisfies` checks the object against `Feature` and still keeps its own, narrower type.
 */
export default {
  panelPages: [
    {
      kind: 'search',
      title: 'Search',
      icon: 'search',
      keys: DEFAULT_SHORTCUTS['panel.search'],
      order: 1,
      component: loadOnUse(
        async () => (await import('./search/SearchPanel')).SearchPanel,
        undefined,
        {
          ahead: true,
        },
      ),
    },
    {
      kind: 'review',
      title: 'Review',
      icon: 'commit',
      keys: DEFAULT_SHORTCUTS['panel.review'],
      order: 2,
      component: loadOnUse(async () => (await import('./review/ReviewPanel')).ReviewPanel),
    },
    {
      kind: 'prs',
      title: 'Pull requests',
      icon: 'pull',
      order: 3,
      component: loadOnUse(
        async () => (await import('./pulls/PullRequestsPanel')).PullRequestsPanel,
      ),
    },
  ],
} satisfies Feature;
