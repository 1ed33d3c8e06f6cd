import { messageOf } from '@brenvik/shared-types';

const REASONS: readonly (readonly [RegExp, (path: string) => string])[] = [
  [/^(ENOSPC|EDQUOT|SQLITE_FULL)/, (path) => `The disk is full: "${path}" was not saved.`],
  [
    /^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN|SQLITE_PERM)/,
    (path) => `Brenvik may not write to "${path}".`,
  ],
  [/^SQLITE_(BUSY|LOCKED)/, (path) => `Another program keeps "${path}" locked.`],
  [/^(EIO|SQLITE_IOERR)/, (path) => `The disk reports a fault at "${path}".`],
];

export function errorCodeOf(thrown: unknown): string {
  const code = thrown instanceof Error && 'code' in thrown ? thrown.code : undefined;
  return typeof code === 'string' ? code : '';
}

/** Says in words what kept a file or a database from being written; the system's own error stays as the cause. */
export function storageError(thrown: unknown, path: string): Error {
  const reason = REASONS.find(([codes]) => codes.test(errorCodeOf(thrown)));
  if (reason) return new Error(reason[1](path), { cause: thrown });
  return thrown instanceof Error ? thrown : new Error(messageOf(thrown));
}
