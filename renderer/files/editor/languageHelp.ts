/*
 * Lets a language server answer for the texts in the editor: suggestions, hovers, definitions and
 * problem markers. A text has a helper in a shared map, under its address, for as long as an
 * editor holds it; the providers are registered once for the page and find the helper by that
 * address. Edits reach the server after a pause in typing, but a question sends them at once, so
 * the answer fits what is on the screen. When the last holder lets go, the helper leaves the map,
 * its markers are cleared and the document is closed.
 */
import type { Stop } from '@brenvik/shared-types/stop';
import type { IRange, languages, Position } from 'monaco-editor/editor';
import { bridge } from '../../app/bridge';
import { languageOf } from './editorLanguage';
import {
  completionOf,
  type LspCompletion,
  type LspHover,
  type LspLocation,
  type LspProblem,
  markdownOf,
  markerOf,
  rangeOf,
} from './languageProtocol';
import { monaco } from './monaco';
import type { EditorText } from './sharedTexts';

/** Longer texts are data, and would keep a server busy for nothing. */
const LONGEST_TEXT = 2_000_000;
/**
 * Each change starts the wait again, so a quick run of keys becomes one message.
 */
const PAUSE_MS = 250;
/**
 * Marks the problems set here, so that clearing them leaves markers of other owners alone.
 */
const OWNER = 'language';

/** A text that a server of its project knows. */
interface Helped {
  /** How many editors show it. */
  holders: number;
  readonly end: Stop;
  /** Brings the server up to date, then asks it. Nothing: it has no answer now. */
  ask<Answer>(method: string, params: object): Promise<Answer | undefined>;
}
const helped = new Map<string, Helped>();

function positionIn(text: EditorText, { lineNumber, column }: Position) {
  const position = { line: lineNumber - 1, character: column - 1 };
  return { textDocument: { uri: text.uri.toString() }, position };
}
const helpFor = (text: EditorText) => helped.get(text.uri.toString());

/**
 * Resolving gets the item alone, without text or position, so the item carries all that is needed
 * to build it a second time.
 */
interface HelpedItem extends languages.CompletionItem {
  readonly source: LspCompletion;
  readonly helper: Helped;
  readonly word: IRange;
  readonly line: string;
}

const completions: languages.CompletionItemProvider = {
  triggerCharacters: ['.', '"', "'", '`', '/', '@', '<', '#', ':'],
  async provideCompletionItems(text, position, { triggerKind, triggerCharacter }) {
    const helper = helpFor(text);
    const answer = await helper?.ask<readonly LspCompletion[] | { items: LspCompletion[] }>(
      'textDocument/completion',
      {
        ...positionIn(text, position),
        // The protocol counts from one.
        context: { triggerKind: triggerKind + 1, triggerCharacter },
      },
    );
    // An empty list still passes and simply offers nothing.
    if (!helper || !answer) return null;
    // Right after a dot nothing of the word is typed yet, so both columns are equal and the range
    // is empty.
    const { startColumn, endColumn } = text.getWordUntilPosition(position);
    const [startLineNumber, endLineNumber] = [position.lineNumber, position.lineNumber];
    const word: IRange = { startLineNumber, endLineNumber, startColumn, endColumn };
    const line = text.getLineContent(position.lineNumber);
    // A server may answer with a bare list, which counts as complete, or with an object that can
    // call itself incomplete; the editor then asks again as typing goes on.
    const { items, isIncomplete } = Array.isArray(answer)
      ? { items: answer, isIncomplete: false }
      : (answer as { items: LspCompletion[]; isIncomplete?: boolean });
    return {
      incomplete: isIncomplete ?? false,
      suggestions: items.map((source): HelpedItem => {
        const item = completionOf(source, word, line);
        return { ...item, source, helper, word, line };
      }),
    };
  },
  async resolveCompletionItem(item) {
    const { source, helper, word, line } = item as HelpedItem;
    // The server's own item goes back whole, with fields the type here does not name.
    const resolved = await helper.ask<LspCompletion>('completionItem/resolve', source);
    // The answer is laid over the first item, so whatever it leaves out is kept.
    return resolved ? { ...item, ...completionOf({ ...source, ...resolved }, word, line) } : item;
  },
};

const explanations: languages.HoverProvider = {
  async provideHover(text, position) {
    const at = positionIn(text, position);
    const answer = await helpFor(text)?.ask<LspHover>('textDocument/hover', at);
    return answer && { contents: markdownOf(answer.contents), range: rangeOf(answer.range) };
  },
};

const definitions: languages.DefinitionProvider = {
  async provideDefinition(text, position) {
    const at = positionIn(text, position);
    const answer = await helpFor(text)?.ask<LspLocation | readonly LspLocation[]>(
      'textDocument/definition',
      at,
    );
    // One place, a list and no answer all become a list; no answer gives an empty one.
    return [answer ?? []].flat().map(({ uri, range }) => ({
      uri: monaco.Uri.parse(uri),
      range: rangeOf(range) ?? new monaco.Range(1, 1, 1, 1),
    }));
  },
};

/** Once for the page: the servers are told apart by the text. */
let isRegistered = false;
function register(): void {
  if (isRegistered) return;
  isRegistered = true;
  // The last entry takes only texts in the editor's html language whose path ends in ".vue", so
  // plain html is not asked about.
  const texts = ['typescript', 'javascript', { language: 'html', pattern: '**/*.vue' }];
  monaco.languages.registerCompletionItemProvider(texts, completions);
  monaco.languages.registerHoverProvider(texts, explanations);
  monaco.languages.registerDefinitionProvider(texts, definitions);
  bridge.lsp?.ts?.onDiagnostics?.(({ uri, diagnostics }) => {
    // A report can arrive after the last editor has let go, and is then dropped. Otherwise it
    // replaces the earlier markers of this owner.
    const text = helped.has(uri) && monaco.editor.getModel(monaco.Uri.parse(uri));
    if (text)
      monaco.editor.setModelMarkers(text, OWNER, (diagnostics as LspProblem[]).map(markerOf));
  });
}

/** Lets the project's language server read along, where there is one for the file. */
export function connectLanguageHelp(text: EditorText, path: string, projectPath: string): Stop {
  // Callers get a stop in any case, here one that does nothing. The length is measured only on
  // connecting.
  const languageId = languageOf(path);
  if (!languageId || !bridge.lsp?.ts || text.getValueLength() > LONGEST_TEXT) return () => {};
  register();
  const uri = text.uri.toString();
  // A second editor of the same text shares the running helper and its server document.
  const helper = helped.get(uri) ?? startHelp(text, languageId, projectPath);
  helped.set(uri, helper);
  helper.holders += 1;
  // To be called once by each holder: with two editors the first call leaves one holder, the
  // second ends the help.
  return () => {
    helper.holders -= 1;
    if (helper.holders > 0) return;
    helped.delete(uri);
    helper.end();
  };
}

function startHelp(text: EditorText, languageId: string, projectPath: string): Helped {
  const { ts, volar } = bridge.lsp;
  const uri = text.uri.toString();
  const isVue = languageId === 'vue';
  const document = { projectPath, languageId, uri };
  // A server that cannot start says so in its status.
  const send = (call: Promise<unknown>) => call.catch(() => undefined);
  let pause: ReturnType<typeof setTimeout> | undefined;
  // Monaco's versions start at 1, so the first `tell` sends the whole text.
  let told = 0;

  function tell() {
    clearTimeout(pause);
    const version = text.getVersionId();
    if (version === told) return;
    // Noted before sending, so a question that follows directly does not send the same version
    // again.
    told = version;
    const content = text.getValue();
    void send(
      isVue
        ? volar.changeDocument(projectPath, uri, version, content)
        : ts.changeDocument({ ...document, version, text: content }),
    );
  }
  const listening = text.onDidChangeContent(() => {
    clearTimeout(pause);
    pause = setTimeout(tell, PAUSE_MS);
  });
  tell();
  return {
    holders: 0,
    async ask<Answer>(method: string, params: object) {
      tell();
      const answer = await send(
        isVue
          ? volar.request(projectPath, method, params)
          : ts.request({ projectPath, languageId, method, params }),
      );
      return (answer as Answer | null) ?? undefined;
    },
    end() {
      // A waiting `tell` would otherwise send a change for a document that has been closed.
      clearTimeout(pause);
      listening.dispose();
      if (!text.isDisposed()) monaco.editor.setModelMarkers(text, OWNER, []);
      void send(isVue ? volar.closeDocument(projectPath, uri) : ts.closeDocument(document));
    },
  };
}
