import { File, FileText, Image, type LucideIcon, Music, Video } from 'lucide-react';

/** Files that the system may open with its own programs. */
const OPENABLE_EXTENSIONS = new Set(
  [
    'md markdown txt text log csv tsv json yaml yml xml',
    'pdf rtf doc docx odt xls xlsx ods ppt pptx odp pages numbers key',
    'png jpg jpeg gif webp heic bmp tif tiff svg',
    'mp4 mov m4v webm mkv avi mp3 m4a wav aac flac ogg',
  ].flatMap((extensions) => extensions.split(' ')),
);

type FileKind = 'video' | 'image' | 'audio' | 'doc' | 'file';
const KINDS: readonly (readonly [FileKind, extensions: string])[] = [
  ['video', 'mp4 mov m4v webm mkv avi'],
  ['image', 'png jpg jpeg gif webp heic bmp tif tiff svg'],
  ['audio', 'mp3 m4a wav aac flac ogg'],
  ['doc', 'md markdown txt pdf doc docx rtf csv json pages xlsx pptx key numbers'],
];
export const FILE_KIND_ICONS: Readonly<Record<FileKind, LucideIcon>> = {
  video: Video,
  image: Image,
  audio: Music,
  doc: FileText,
  file: File,
};

const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

export const fileKindOf = (name: string): FileKind =>
  KINDS.find(([, extensions]) => extensions.split(' ').includes(extensionOf(name)))?.[0] ?? 'file';

/** A file like ".env" has no extension, only a name that begins with a dot. */
export function canOpenDirectly(name: string): boolean {
  const last = name.split(/[/\\]/).at(-1) ?? '';
  return last.lastIndexOf('.') > 0 && OPENABLE_EXTENSIONS.has(extensionOf(last));
}

const KIB = 1024;
/** "812 B", "2 KB", "1.5 MB". Nothing for a file of unknown size. */
export function formatFileSize(bytes: number | undefined): string {
  if (!bytes) return '';
  if (bytes < KIB) return `${bytes} B`;
  if (bytes < KIB * KIB) return `${Math.round(bytes / KIB)} KB`;
  return `${(bytes / KIB / KIB).toFixed(1)} MB`;
}
