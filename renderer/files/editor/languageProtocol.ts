import type { editor, IMarkdownString, IRange, languages } from 'monaco-editor/editor';
import { monaco } from './monaco';

// The parts of the language server protocol that the editor uses, and the editor's own form of each.

interface LspPosition {
  readonly line: number;
  readonly character: number;
}
interface LspRange {
  readonly start: LspPosition;
  readonly end: LspPosition;
}
export interface LspLocation {
  readonly uri: string;
  readonly range: LspRange;
}
type LspMarkdown = string | { readonly value: string; readonly language?: string };
export interface LspHover {
  readonly contents: LspMarkdown | readonly LspMarkdown[];
  readonly range?: LspRange;
}
export interface LspProblem {
  readonly range: LspRange;
  readonly message: string;
  /** 1 is an error, 4 a hint. */
  readonly severity?: 1 | 2 | 3 | 4;
  readonly code?: string | number;
  readonly source?: string;
  readonly tags?: readonly (1 | 2)[];
}
interface LspEdit {
  readonly newText: string;
  readonly range?: LspRange;
  readonly insert?: LspRange;
}
export interface LspCompletion {
  readonly label: string;
  readonly labelDetails?: { readonly detail?: string; readonly description?: string };
  readonly kind?: number;
  readonly detail?: string;
  readonly documentation?: LspMarkdown;
  readonly sortText?: string;
  readonly filterText?: string;
  readonly insertText?: string;
  /** 2: the text has places to fill in. */
  readonly insertTextFormat?: number;
  readonly preselect?: boolean;
  readonly textEdit?: LspEdit;
  readonly additionalTextEdits?: readonly (LspEdit & { readonly range: LspRange })[];
  readonly tags?: readonly 1[];
}

/** The protocol counts lines and columns from 0, the editor from 1. */
export function rangeOf(range: LspRange): IRange;
export function rangeOf(range: LspRange | undefined): IRange | undefined;
export function rangeOf(range: LspRange | undefined): IRange | undefined {
  return (
    range && {
      startLineNumber: range.start.line + 1,
      startColumn: range.start.character + 1,
      endLineNumber: range.end.line + 1,
      endColumn: range.end.character + 1,
    }
  );
}

export const markdownOf = (contents: LspHover['contents']): IMarkdownString[] =>
  [contents].flat().map((part) => {
    if (typeof part === 'string') return { value: part };
    return { value: part.language ? `\`\`\`${part.language}\n${part.value}\n\`\`\`` : part.value };
  });

const { MarkerSeverity } = monaco;
const SEVERITIES = {
  1: MarkerSeverity.Error,
  2: MarkerSeverity.Warning,
  3: MarkerSeverity.Info,
  4: MarkerSeverity.Hint,
};

export const markerOf = (problem: LspProblem): editor.IMarkerData => ({
  ...rangeOf(problem.range),
  message: problem.message,
  severity: SEVERITIES[problem.severity ?? 1],
  code: problem.code === undefined ? undefined : String(problem.code),
  source: problem.source,
  tags: problem.tags && [...problem.tags],
});

/** In the protocol's order, from 1. */
const KINDS = [
  'Text',
  'Method',
  'Function',
  'Constructor',
  'Field',
  'Variable',
  'Class',
  'Interface',
  'Module',
  'Property',
  'Unit',
  'Value',
  'Enum',
  'Keyword',
  'Snippet',
  'Color',
  'File',
  'Reference',
  'Folder',
  'EnumMember',
  'Constant',
  'Struct',
  'Event',
  'Operator',
  'TypeParameter',
] as const;

/**
 * An item may also replace what stands before the word: a property that needs brackets takes the dot away. The editor
 * would rank it above all others for the longer match, so that part becomes an edit beside it.
 */
function partBefore(item: LspCompletion, range: IRange, word: IRange, line: string) {
  const length = word.startColumn - range.startColumn;
  const typed = line.slice(range.startColumn - 1, word.startColumn - 1);
  if (length <= 0 || !item.filterText?.startsWith(typed)) return undefined;
  return {
    filterText: item.filterText.slice(length),
    edit: { range: { ...range, endColumn: word.startColumn }, text: '' },
  };
}

/** `word` is what has been typed of it, in that line. */
export function completionOf(
  item: LspCompletion,
  word: IRange,
  line: string,
): languages.CompletionItem {
  const { CompletionItemKind, CompletionItemInsertTextRule } = monaco.languages;
  const range = rangeOf(item.textEdit?.range ?? item.textEdit?.insert) ?? word;
  const before = partBefore(item, range, word, line);
  const further = item.additionalTextEdits?.map((edit) => ({
    range: rangeOf(edit.range),
    text: edit.newText,
  }));
  return {
    label: item.labelDetails ? { label: item.label, ...item.labelDetails } : item.label,
    kind: CompletionItemKind[KINDS[(item.kind ?? 1) - 1] ?? 'Text'],
    insertText: item.textEdit?.newText ?? item.insertText ?? item.label,
    insertTextRules:
      item.insertTextFormat === 2 ? CompletionItemInsertTextRule.InsertAsSnippet : undefined,
    range: before ? word : range,
    detail: item.detail,
    documentation: item.documentation && markdownOf(item.documentation)[0],
    sortText: item.sortText,
    filterText: before?.filterText ?? item.filterText,
    preselect: item.preselect,
    additionalTextEdits: before ? [before.edit, ...(further ?? [])] : further,
    tags: item.tags && [...item.tags],
  };
}
