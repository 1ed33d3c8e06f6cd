const VERDICT_CHARS = 160;

/** A tool of a plugin is called "mcp__files__read" by the agents. */
export function toolLabel(tool: string): string {
  if (!tool.startsWith('mcp__')) return tool;
  return tool.split('__').slice(1).filter(Boolean).join(' · ') || tool;
}

/** As the folder's own files are named. A path that lies elsewhere stays whole. */
export function relativeToRoot(path: string, root: string): string {
  const folder = root.replace(/\/+$/, '');
  if (!folder) return path;
  if (path === folder) return '.';
  return path.startsWith(`${folder}/`) ? path.slice(folder.length + 1) : path;
}

/** The last line of an output usually says how it ended. `more` is the number of the other lines. */
export function resultVerdict(output: string): { readonly line: string; readonly more: number } {
  const lines = output.split('\n').flatMap((line) => line.trimEnd() || []);
  const last = lines.at(-1) ?? '';
  const line = last.length > VERDICT_CHARS ? `${last.slice(0, VERDICT_CHARS - 1)}…` : last;
  return { line, more: Math.max(lines.length - 1, 0) };
}
