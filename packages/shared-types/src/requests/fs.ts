import type { Result } from '../result';
import type { ChatAttachmentProvenance } from '../types';
import type { ArgumentKinds } from './argumentKinds';

export interface FileNode {
  readonly name: string;
  readonly path: string;
  readonly type: 'file' | 'directory';
  readonly children?: readonly FileNode[];
}
export interface ProjectFile {
  readonly path: string;
  readonly name: string;
  /** With "/" as the separator. */
  readonly relativePath: string;
}
export interface ChatAttachment {
  readonly id: string;
  readonly name: string;
  readonly path: string;
  readonly mimeType: string;
  readonly kind: string;
  readonly size: number;
  readonly provenance: ChatAttachmentProvenance;
}
export type AttachmentOutcome =
  | {
      readonly outcome: 'attachment';
      readonly attachment: ChatAttachment;
      readonly dataUrl: string;
    }
  | { readonly outcome: 'reference'; readonly path: string }
  | { readonly outcome: 'refused'; readonly message: string };

export interface FsRequests {
  /** With depth 0, only the top level is read. */
  'fs:readDirectory': (dirPath: string, maxDepth?: number) => readonly FileNode[] | null;
  'fs:readFile': (filePath: string) => Result<{ readonly content: string }>;
  'fs:writeFile': (filePath: string, content: string) => Result;
  'fs:getAllFiles': (dirPath: string) => readonly ProjectFile[];
  /**
   * The same files by their relative paths, with "//" between them, which no path contains, compressed by gzip and
   * written in base64: a hundred thousand records would hold up every process that they pass through. A caller who
   * knows that version gets no paths.
   */
  'fs:getAllPaths': (
    dirPath: string,
    knownVersion?: string,
  ) => { readonly version: string; readonly paths?: string };
  'fs:delete': (targetPath: string) => Result;
  'fs:rename': (oldPath: string, newPath: string) => Result;
  'fs:createFile': (filePath: string, content?: string) => Result;
  'fs:createDirectory': (dirPath: string) => Result;
  'fs:copyEntry': (srcPath: string, destPath: string) => Result;
  'fs:readFileAsDataUrl': (filePath: string) => Result<{ readonly dataUrl: string }>;
  'fs:upload': (name: string, base64: string) => Result<{ readonly path: string }>;
  'fs:resolveAttachments': (input: {
    readonly paths: readonly string[];
    readonly worktreePath?: string;
  }) => readonly AttachmentOutcome[];
  'fs:pickAttachments': (input?: {
    readonly worktreePath?: string;
  }) => readonly AttachmentOutcome[];
}

export const fsArguments: ArgumentKinds<FsRequests> = {
  'fs:readDirectory': ['text', 'number?'],
  'fs:readFile': ['text'],
  'fs:writeFile': ['text', 'text'],
  'fs:getAllFiles': ['text'],
  'fs:getAllPaths': ['text', 'text?'],
  'fs:delete': ['text'],
  'fs:rename': ['text', 'text'],
  'fs:createFile': ['text', 'text?'],
  'fs:createDirectory': ['text'],
  'fs:copyEntry': ['text', 'text'],
  'fs:readFileAsDataUrl': ['text'],
  'fs:upload': ['text', 'text'],
  'fs:resolveAttachments': ['record'],
  'fs:pickAttachments': ['record?'],
};
