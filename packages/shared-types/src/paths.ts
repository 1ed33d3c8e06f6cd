/**
 * Whether a path is the folder itself or lies below it, in either system's writing. Only the texts are compared, so both
 * must be full paths without "..".
 */
export function isWithinFolder(path: string, folder: string): boolean {
  const start = folder.replace(/[/\\]+$/, '');
  return path.startsWith(start) && ['', '/', '\\'].includes(path.charAt(start.length));
}
