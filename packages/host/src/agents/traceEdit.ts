import type { TraceEdit } from '@brenvik/shared-types';

/** Pages show the beginning of a long change. The whole of it is in the files. */
const MOST_CHARS = 20_000;

export function clipEdit({ path, diff, before, after }: TraceEdit): TraceEdit {
  const texts = { diff, before, after };
  const clipped = Object.entries(texts).flatMap(([name, text]) =>
    text === undefined ? [] : [[name, text.slice(0, MOST_CHARS)] as const],
  );
  const isTruncated = Object.values(texts).some((text) => (text?.length ?? 0) > MOST_CHARS);
  return { path, ...Object.fromEntries(clipped), ...(isTruncated && { truncated: true }) };
}
