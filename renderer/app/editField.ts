/** Changes the text as if it had been typed, so that the user can undo it. */
export function editField(
  field: HTMLTextAreaElement | HTMLInputElement,
  { value, caret }: { readonly value: string; readonly caret: number },
): void {
  const before = field.value;
  const shorter = Math.min(before.length, value.length);
  let start = 0;
  while (start < shorter && before[start] === value[start]) start += 1;
  // An emoji has two characters, and they stay together.
  if (/[\uD800-\uDBFF]/.test(before[start - 1] ?? '')) start -= 1;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === value.at(-1 - end)) end += 1;
  if (end > 0 && /[\uDC00-\uDFFF]/.test(before.at(-end) ?? '')) end -= 1;

  field.focus();
  const inserted = value.slice(start, value.length - end);
  if (before !== value) {
    field.setSelectionRange(start, before.length - end);
    // Deprecated, and still the only way that keeps the field's own history.
    document.execCommand(inserted ? 'insertText' : 'delete', false, inserted);
  }
  field.setSelectionRange(caret, caret);
}
