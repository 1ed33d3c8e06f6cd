export interface PatchLine {
  readonly kind: 'hunk' | 'meta' | 'added' | 'removed' | 'context';
  /** The whole line, including its first character. */
  readonly text: string;
}

/** Replaces unchanged lines that are not shown. */
export interface PatchGap {
  readonly kind: 'gap';
  readonly hidden: number;
}

const FILE_HEADER = 'diff --git ';
const META = /^(\+\+\+|---|diff --git |index |new file|deleted file|similarity |rename )/;

/** Splits a unified diff into the sections of its files. The keys are the new paths, in the order of the diff. */
export function splitPatchByFile(patch: string): Map<string, string> {
  const sections = new Map<string, string>();
  let path = '';
  let lines: string[] = [];
  const close = () => {
    if (path) sections.set(path, `${lines.join('\n')}\n`);
  };
  // After the line feed of the last line comes no other line.
  for (const line of patch.replace(/\n$/, '').split('\n')) {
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

/** The changed lines of a file with some context. Gaps replace the other lines. */
export function trimPatchContext(patch: string, radius = 3): (PatchLine | PatchGap)[] {
  const lines = bodyLines(patch);
  const kept = new Set<number>();
  lines.forEach(({ kind }, index) => {
    if (kind === 'context') return;
    for (let near = index - radius; near <= index + radius; near++) kept.add(near);
  });
  const rows: (PatchLine | PatchGap)[] = [];
  let hidden = 0;
  lines.forEach((line, index) => {
    if (!kept.has(index)) {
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
 * After the first "@@" only the first character of a line counts. A removed SQL comment starts with "---" like a file
 * header, and the user must see it before approving the change.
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
