import { isWithinFolder } from '@brenvik/shared-types/paths';
import type { Stop } from '@brenvik/shared-types/stop';
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { createStore } from '../../app/store';
import { raiseEvent } from '../../app/windowEvents';
import {
  changedPart,
  diskChangeKind,
  hasMixedLineEnds,
  lineEndOf,
  withLineEndsOf,
  withoutMark,
} from './diskText';
import { type Draft, findDraft, forgetDraft, keepDraft, keepLastDraft } from './drafts';
import type { EditorText } from './sharedTexts';

export interface FileState {
  /** Once the file is read. */
  readonly text?: EditorText;
  readonly readError?: string;
  readonly isUnsaved: boolean;
  readonly isSaving: boolean;
  /** This page has written it since it was opened. */
  readonly wasSaved: boolean;
  readonly saveError?: string;
  /** The file that was open is no longer on disk. */
  readonly isGone: boolean;
  /** What somebody else wrote into the file while it held unsaved edits here. */
  readonly diskConflict?: string;
}

const START: FileState = { isUnsaved: false, isSaving: false, wasSaved: false, isGone: false };

const CHECK_FAILED = 'Could not check the file before saving — try again.';
const isMissing = (error: string) => /ENOENT|no such file/i.test(error);
const readFile = (path: string) => ask(bridge.fs.readFile(path), 'Could not read this file.');

/** How long nobody types before the draft is kept; long texts take longer to copy. */
const pauseFor = (text: EditorText) => Math.min(5000, 400 + text.getValueLength() / 5000);

/** Two windows that save the same file do it one after the other, so that each sees what the other wrote. */
const inTurn = <T>(path: string, act: () => Promise<T>): Promise<T> =>
  navigator.locks ? navigator.locks.request(`brenvik-save:${path}`, act) : act();

/** A text file of the disk, as all editors of this page share it. */
export class OpenFile {
  readonly store = createStore(START);
  readonly path: string;
  holders = 0;
  /** The user wants to lose what was typed. */
  isDiscarded = false;

  /** As last read or written, with its byte order mark. */
  #baseline = '';
  #isMixed = false;
  #mark = '';
  /** The text's own number for the state that equals the baseline. */
  #savedVersion = 0;
  /** What the user chose to write over. */
  #keptOver: string | undefined;
  #release: Stop | undefined;
  #pause: ReturnType<typeof setTimeout> | undefined;
  #checking: Promise<void> | undefined;
  #isStale = false;
  /** It goes on under another name. */
  #hasMoved = false;

  constructor(path: string) {
    this.path = path;
  }

  get state(): FileState {
    return this.store.snapshot();
  }
  #set(news: Partial<FileState>): void {
    const entries = Object.entries(news) as [keyof FileState, unknown][];
    if (entries.some(([name, value]) => this.state[name] !== value))
      this.store.set({ ...this.state, ...news });
  }

  /** What a save would write, with the byte order mark that no editor shows. */
  get content(): string {
    const content = this.#mark + (this.state.text?.getValue() ?? '');
    return this.#isMixed ? withLineEndsOf(this.#baseline, content) : content;
  }
  #setBaseline(disk: string): void {
    this.#baseline = disk;
    this.#isMixed = hasMixedLineEnds(disk);
  }

  /** Also reads again a file that could not be read before. */
  async read(): Promise<void> {
    const loading = import('./editorModule');
    const [answer, draft] = await Promise.all([readFile(this.path), findDraft(this.path)]);
    const { holdText } = await loading;
    if (this.holders === 0 || this.state.text) return;
    const isGone = !answer.success && isMissing(answer.error) && draft !== undefined;
    if (!answer.success && !isGone) {
      this.#set({ readError: answer.error });
      return;
    }
    const disk = answer.success ? answer.content : '';
    this.#setBaseline(draft?.baseline ?? disk);
    const { mark, plain } = withoutMark(this.#baseline);
    this.#mark = mark;
    const { text, isNew, release } = holdText(this.path, plain);
    // Of a text that others show already, nobody knows yet whether it is as on disk.
    this.#savedVersion = isNew ? text.getAlternativeVersionId() : -1;
    const listening = text.onDidChangeContent(() => this.#followEdits());
    this.#release = () => {
      listening.dispose();
      release();
    };
    this.#set({ text, readError: undefined, isGone });
    if (!isNew) {
      this.#set({ isUnsaved: true });
      this.#pauseEdits();
    }
    if (draft) this.#write(draft.text);
    if (draft && answer.success) this.#settle(disk);
  }

  /** Replaces what differs, as one step that Undo takes back. */
  #write(content: string): void {
    const { text } = this.state;
    if (!text) return;
    const { mark, plain } = withoutMark(content);
    this.#mark = mark;
    text.pushStackElement();
    const lineEnd = lineEndOf(plain);
    // The editor's numbers for line ends.
    if (lineEnd && lineEnd !== text.getEOL()) text.pushEOL(lineEnd === '\n' ? 0 : 1);
    const after = plain.includes('\r') ? plain.replace(/\r\n|\r|\n/g, text.getEOL()) : plain;
    const part = changedPart(text.getValue(), after);
    if (part.from !== part.to || part.text) {
      const [from, to] = [text.getPositionAt(part.from), text.getPositionAt(part.to)];
      const range = {
        startLineNumber: from.lineNumber,
        startColumn: from.column,
        endLineNumber: to.lineNumber,
        endColumn: to.column,
      };
      text.pushEditOperations([], [{ range, text: part.text }], () => null);
    }
    text.pushStackElement();
  }

  /** With every key: it compares numbers. The texts are compared when the user pauses. */
  #followEdits(): void {
    const { text } = this.state;
    if (!text) return;
    this.#set({ isUnsaved: text.getAlternativeVersionId() !== this.#savedVersion });
    clearTimeout(this.#pause);
    this.#pause = setTimeout(() => this.#pauseEdits(), pauseFor(text));
  }

  #pauseEdits(): void {
    const { text, isUnsaved } = this.state;
    clearTimeout(this.#pause);
    this.#pause = undefined;
    if (!text) return;
    const content = this.content;
    if (isUnsaved && content === this.#baseline) this.#markSaved();
    if (this.state.isUnsaved) keepDraft(this.path, { text: content, baseline: this.#baseline });
    else forgetDraft(this.path);
  }

  /** What was typed since the last pause. */
  keepEdits(keep = keepDraft): void {
    if (this.#pause === undefined) return;
    clearTimeout(this.#pause);
    this.#pause = undefined;
    const draft = this.draft();
    if (draft) keep(this.path, draft);
  }

  #markSaved(version = this.state.text?.getAlternativeVersionId() ?? 0): void {
    this.#savedVersion = version;
    const isUnsaved = this.state.text?.getAlternativeVersionId() !== version;
    this.#set({ isUnsaved });
    if (!isUnsaved) forgetDraft(this.path);
  }

  /** Something changed in the project, perhaps this file. */
  async check(): Promise<void> {
    this.#isStale = true;
    // A save reads and writes the file itself, and looks again when it is done.
    if (this.#checking || this.state.isSaving) return;
    this.#checking = this.#checkUntilFresh().finally(() => {
      this.#checking = undefined;
    });
    await this.#checking;
  }

  async #checkUntilFresh(): Promise<void> {
    while (this.#isStale && this.holders > 0 && !this.state.isSaving) {
      this.#isStale = false;
      if (!this.state.text) {
        if (this.state.readError) await this.read();
        continue;
      }
      const answer = await readFile(this.path);
      if (this.state.isSaving) {
        this.#isStale = true;
        return;
      }
      if (answer.success) this.#settle(answer.content);
      else if (isMissing(answer.error)) this.#set({ isGone: true, diskConflict: undefined });
    }
  }

  #settle(disk: string): void {
    this.#set({ isGone: false });
    const current = this.state.isUnsaved ? this.content : this.#baseline;
    const kind = diskChangeKind(disk, current, this.#baseline);
    if (kind === 'in-sync') {
      this.#setBaseline(disk);
      this.#markSaved();
      this.#set({ diskConflict: undefined });
    } else if (kind === 'adopt') this.loadDiskText(disk);
    else if (kind === 'unchanged') this.#set({ diskConflict: undefined });
    else if (disk !== this.#keptOver) this.#set({ diskConflict: disk });
  }

  loadDiskText(disk: string): void {
    this.#write(disk);
    this.#setBaseline(disk);
    this.#markSaved();
    this.#set({ diskConflict: undefined });
  }

  /** The next save writes over what is on disk now. */
  keepMine(): void {
    this.#keptOver = this.state.diskConflict;
    this.#set({ diskConflict: undefined });
  }

  dismissSaveError(): void {
    this.#set({ saveError: undefined });
  }

  /** Tells whether the disk now holds the text. */
  async save(): Promise<boolean> {
    const { text, isUnsaved, isGone, isSaving } = this.state;
    if (!text || isSaving) return false;
    if (!isUnsaved && !isGone) return true;
    this.#set({ isSaving: true });
    const isWritten = await inTurn(this.path, () => this.#checkAndWrite(text)).finally(() =>
      this.#set({ isSaving: false }),
    );
    if (this.#isStale) void this.check();
    return isWritten;
  }

  async #checkAndWrite(text: EditorText): Promise<boolean> {
    const version = text.getAlternativeVersionId();
    const content = this.content;
    const found = await ask(bridge.fs.readFile(this.path), CHECK_FAILED);
    if (!found.success && !isMissing(found.error)) {
      this.#set({ saveError: CHECK_FAILED });
      return false;
    }
    const known = [this.#baseline, content, this.#keptOver];
    if (found.success && !known.includes(found.content)) {
      this.#set({ diskConflict: found.content });
      return false;
    }
    const written = await ask(
      bridge.fs.writeFile(this.path, content),
      'Could not write this file.',
    );
    if (!written.success) {
      this.#set({ saveError: written.error });
      return false;
    }
    this.#setBaseline(content);
    this.#keptOver = undefined;
    this.#markSaved(version);
    const news = { saveError: undefined, diskConflict: undefined };
    this.#set({ ...news, isGone: false, wasSaved: true });
    return true;
  }

  end(): void {
    if (this.isDiscarded || this.#hasMoved) forgetDraft(this.path);
    else this.keepEdits();
    clearTimeout(this.#pause);
    this.#release?.();
  }

  /** What is typed and not saved. */
  draft(): Draft | undefined {
    return this.state.isUnsaved ? { text: this.content, baseline: this.#baseline } : undefined;
  }

  /** What an editor of the file's new name begins with. */
  moveTo(path: string): void {
    const draft = this.draft();
    if (draft) keepDraft(path, draft);
    this.#hasMoved = true;
  }
}

const files = new Map<string, OpenFile>();

/** For as long as the caller shows it. Everybody who opens the path gets the same one. */
export function holdFile(path: string): { file: OpenFile; release: Stop } {
  const file = files.get(path) ?? new OpenFile(path);
  files.set(path, file);
  file.holders += 1;
  if (file.holders === 1) void file.read();
  return {
    file,
    release() {
      file.holders -= 1;
      if (file.holders > 0) {
        file.isDiscarded = false;
        return;
      }
      files.delete(path);
      file.end();
    },
  };
}

const within = (folder: string) =>
  [...files.values()].filter(({ path }) => isWithinFolder(path, folder));

/**
 * To be called before the editors of a file, or of a folder's files, go. Without it, what was typed is there again when
 * the file is next opened. The answer brings it back.
 */
export function discardEdits(path: string): () => void {
  const given = within(path).map((file) => {
    const draft = file.draft();
    file.isDiscarded = true;
    return () => draft && keepDraft(file.path, draft);
  });
  return () => {
    for (const bringBack of given) bringBack();
  };
}

/** A file or a folder got another path: its editors follow it there, with what was typed. */
export function moveOpenFiles(from: string, to: string): void {
  for (const file of within(from)) file.moveTo(to + file.path.slice(from.length));
  raiseEvent('brenvik:file-moved', { from, to });
}

/** A file or a folder was deleted on purpose: its editors go. */
export function closeDeletedFiles(path: string): void {
  discardEdits(path);
  raiseEvent('brenvik:file-deleted', { path });
}

// A page that leaves (closed, loaded again) keeps what was typed until now.
addEventListener('pagehide', () => {
  for (const file of files.values()) file.keepEdits(keepLastDraft);
});
