export interface PatchLine {
  readonly kind: 'hunk' | 'meta' | 'added' | 'removed' | 'context';
  /** The whole line, its first character included. */
  readonly text: string;
}

/** Stands for unchanged lines that are not shown. */
export interface PatchGap {
  readonly kind: 'gap';
  readonly hidden: number;
}

const FILE_HEADER = 'diff --git ';
const META = /^(\+\+\+|---|diff --git |index |new file|deleted file|similarity |rename )/;

/** Each file's section of a unified diff, by its new path, in the order of the patch. */
export function splitPatchByFile(patch: string): Map<string, string> {
  const sections = new Map<string, string>();
  let path = '';
  let lines: string[] = [];
  const close = () => {
    if (path) sections.set(path, `${lines.join('\n')}\n`);
  };
  for (const line of patch.split('\n')) {
    if (line.startsWith(FILE_HEADER)) {
      close();
      path = /^diff --git a\/.+? b\/(.+)$/s.exec(line)?.[1] ?? '';
      lines = [];
    }
    lines.push(line);
  }
  close();
  return sections;
}

export function readPatchLines(patch: string): PatchLine[] {
  return patch.split('\n').map((text) => {
    if (text.startsWith('@@')) return { kind: 'hunk', text };
    return { kind: META.test(text) ? 'meta' : changeOf(text), text };
  });
}

function changeOf(line: string): 'added' | 'removed' | 'context' {
  if (line.startsWith('+')) return 'added';
  return line.startsWith('-') ? 'removed' : 'context';
}

/** The changed lines of a file's diff with some lines around them, and gaps for the rest. */
export function trimPatchContext(patch: string, radius = 3): (PatchLine | PatchGap)[] {
  const lines = bodyLines(patch);
  const kept = new Set<number>();
  lines.forEach(({ kind }, place) => {
    if (kind === 'context') return;
    for (let near = place - radius; near <= place + radius; near++) kept.add(near);
  });
  const rows: (PatchLine | PatchGap)[] = [];
  let hidden = 0;
  lines.forEach((line, place) => {
    if (!kept.has(place)) {
      hidden += 1;
      return;
    }
    if (hidden > 0) rows.push({ kind: 'gap', hidden });
    hidden = 0;
    rows.push(line);
  });
  return rows;
}

/**
 * Below a file's first "@@" only the first character counts: a removed SQL comment begins with
 * "---" like a file header, and must not vanish from what the user approves.
 */
function bodyLines(patch: string): PatchLine[] {
  let inBody = false;
  return readPatchLines(patch).flatMap((line): PatchLine[] => {
    if (line.text.startsWith(FILE_HEADER)) inBody = false;
    if (line.kind === 'hunk') {
      inBody = true;
      return [];
    }
    if (inBody) return [{ kind: changeOf(line.text), text: line.text }];
    return line.kind === 'meta' ? [] : [line];
  });
}
