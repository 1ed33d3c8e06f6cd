/** What the workspace gives to the parts of this folder that are no pages of the side panel. */

interface InFolder {
  cwd: string;
  /** It is on screen. */
  active: boolean;
}

export interface FileTreeProps extends InFolder {
  /** Each new object brings the focus to the search field. */
  focusRequest?: object;
  onOpenFile: (path: string) => void;
  openPath: string | undefined;
  onPathChanged: (oldPath: string, newPath: string) => void;
  onPathDeleted: (path: string) => void;
  onExpand: (() => void) | undefined;
}

export interface FileEditorProps {
  path: string;
  projectPath: string;
  label: string;
  active: boolean;
  onDirtyChange: (isDirty: boolean) => void;
}

export interface MergeEditorProps extends InFolder {
  path: string;
  onDirtyChange: (isDirty: boolean) => void;
  onOpenConflict: (path: string) => void;
  onOpenFile: (path: string) => void;
  onClose: () => void;
}

export interface CommitBoxProps extends InFolder {
  /** Its menu or its dialog lies over what is around it. */
  onPopoverChange?: (isOpen: boolean) => void;
  onCommitted?: () => void;
}

interface FullScreenProps {
  cwd: string;
  compact: boolean;
  onClose: () => void;
  /** A file in conflict, by its path in the folder. */
  onOpenMerge: (path: string) => void;
}
export interface ReviewFullscreenProps extends FullScreenProps {
  onOpenFile: (path: string) => void;
}
export interface FilesFullscreenProps extends FullScreenProps {
  /** It is on screen. On the small screen it also opens files while it is not. */
  active: boolean;
  onFileOpened: () => void;
}
