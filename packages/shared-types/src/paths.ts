/**
 * Whether a path is the folder itself or inside it, with the separators of any system. Both must be absolute paths
 * without "..", because only the texts are compared.
 */
export function isWithinFolder(path: string, folder: string): boolean {
  const start = folder.replace(/[/\\]+$/, '');
  return path.startsWith(start) && ['', '/', '\\'].includes(path.charAt(start.length));
}
