import { messageOf } from '@brenvik/shared-types';

const REASONS: readonly (readonly [RegExp, (path: string) => string])[] = [
  [/^(ENOSPC|EDQUOT|SQLITE_FULL)/, (path) => `The disk is full: "${path}" was not saved.`],
  [/^EROFS/, (path) => `"${path}" lies on a disk that can only be read.`],
  [
    /^(EACCES|EPERM|SQLITE_READONLY|SQLITE_CANTOPEN|SQLITE_PERM)/,
    (path) => `Brenvik has no access to "${path}".`,
  ],
  [/^ENOENT/, (path) => `There is no such file or folder: "${path}".`],
  [/^(EEXIST|ERR_FS_CP_EEXIST)/, (path) => `"${path}" already exists.`],
  [/^ENOTDIR/, (path) => `Part of "${path}" is a file, not a folder.`],
  [/^EISDIR/, (path) => `"${path}" is a folder.`],
  [/^ENAMETOOLONG/, (path) => `The name is too long: "${path}".`],
  [/^(EINVAL|ERR_FS_CP_EINVAL)/, (path) => `A folder cannot go into itself: "${path}".`],
  [/^SQLITE_(BUSY|LOCKED)/, (path) => `Another program keeps "${path}" locked.`],
  [/^(EIO|SQLITE_IOERR)/, (path) => `The disk reports a fault at "${path}".`],
];

/** The error code of the system, also when `storageError` has wrapped the error. */
export function errorCodeOf(thrown: unknown): string {
  const { code, cause } = (thrown ?? {}) as { readonly code?: unknown; readonly cause?: unknown };
  return typeof code === 'string' ? code : cause ? errorCodeOf(cause) : '';
}

/**
 * Turns an error of the file system or the database into a sentence for the user, with the original error as its cause.
 * An error that already has such a sentence is returned unchanged, because it may be about another path.
 */
export function storageError(thrown: unknown, path: string): Error {
  if (thrown instanceof Error && !('code' in thrown)) return thrown;
  const reason = REASONS.find(([codes]) => codes.test(errorCodeOf(thrown)));
  if (reason) return new Error(reason[1](path), { cause: thrown });
  return thrown instanceof Error ? thrown : new Error(messageOf(thrown));
}
