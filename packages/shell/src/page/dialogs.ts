/*
 * Draws modal dialogs into the top document and hands back their result as a promise. `ask` and
 * `choose` supply the content, while `show` adds the styling, takes over colours from the framed
 * page, gives the focus back and settles the promise. The file chooser works on one listing of
 * names and reads no folder itself. Moving to another folder therefore ends the dialog with `go`,
 * and showing that folder takes another call with a new listing.
 */
import type { Question } from '../contract';

export interface Listing {
  readonly title: string;
  readonly button: string;
  readonly kind: 'openFile' | 'openFolder' | 'save';
  /**
   * Matters only for `openFile`, where picked files gather in a set; the other kinds leave that
   * set empty.
   */
  readonly many: boolean;
  readonly folder: string;
  readonly folders: readonly string[];
  readonly files: readonly string[];
  /** The proposed name of a file to save. */
  readonly name: string;
  /**
   * Shown as an alert above the list; an empty text leaves the paragraph out.
   */
  readonly problem: string;
}
/** Another folder to look into, or the chosen names in this one. */
export type Choice = { readonly go: string } | { readonly names: readonly string[] } | null;

export interface PageDialogs {
  /**
   * Resolves to an index into the question's `buttons`, or to its `cancel` value if the dialog is
   * dismissed.
   */
  ask(question: Question): Promise<number>;
  choose(listing: Listing): Promise<Choice>;
}

/** Dialogs drawn over the app, for computers whose desktop has none to offer. */
export function pageDialogs(): PageDialogs {
  const style = `dialog.shell{--ground:Canvas;--ink:CanvasText;--line:color-mix(in srgb,var(--ink) 18%,var(--ground));
--tint:color-mix(in srgb,var(--ink) 10%,var(--ground));border:1px solid var(--line);border-radius:10px;padding:16px;
width:min(560px,90vw);box-sizing:border-box;font:13px/20px system-ui;background:var(--ground);color:var(--ink)}
dialog.shell::backdrop{background:#0006}dialog.shell :focus-visible{outline:2px solid var(--ink);outline-offset:-1px}
dialog.shell h2{font-size:15px;font-weight:600;margin:0 0 12px}dialog.shell p{margin:0 0 12px;white-space:pre-line}
dialog.shell :is(input,button){font:inherit;color:inherit;border:0;border-radius:6px;background:var(--tint)}
dialog.shell input{width:100%;box-sizing:border-box;padding:6px 10px;margin-bottom:8px}
dialog.shell ul{list-style:none;margin:0 0 12px;padding:4px;height:300px;overflow:auto;border:1px solid var(--line);
border-radius:6px}
dialog.shell li button{display:block;width:100%;padding:3px 8px;text-align:start;background:none}
dialog.shell li button:hover{background:var(--tint)}
dialog.shell footer{display:flex;justify-content:flex-end;gap:8px}
dialog.shell footer button{padding:4px 12px;font-weight:500}
dialog.shell :is(li button[aria-pressed=true],footer button:last-child){background:var(--ink);color:var(--ground)}`;

  const make = <K extends keyof HTMLElementTagNameMap>(
    tag: K,
    properties: Record<string, unknown> = {},
    ...children: Node[]
  ) => {
    // These are DOM properties, not attributes, so names and messages set through `textContent`
    // are never parsed as markup.
    const element = Object.assign(document.createElement(tag), properties);
    element.append(...children);
    return element;
  };

  /** `null` is what closing it stands for. */
  function show<T>(fill: (answer: (value: T) => void) => Node[]): Promise<T | null> {
    return new Promise((resolve) => {
      const dialog = make('dialog', { className: 'shell' }, make('style', { textContent: style }));
      // Whatever lies behind a dialog loses the focus, also inside the page's frame.
      const page = document.querySelector('iframe')?.contentDocument;
      // Read before `showModal` moves the focus, so that `finish` can return it to the same
      // element.
      const focused = page?.activeElement as HTMLElement | null | undefined;
      if (page) {
        // The page alone knows the colours that the user has chosen for it.
        const { backgroundColor, color, colorScheme, fontFamily } = getComputedStyle(page.body);
        Object.assign(dialog.style, { colorScheme, fontFamily });
        // Inline values override the `Canvas` and `CanvasText` defaults of the style sheet, and
        // the line and tint colours are mixed from them.
        dialog.style.setProperty('--ground', backgroundColor);
        dialog.style.setProperty('--ink', color);
      }
      // The dialog goes first, because the document behind an open modal dialog is inert and could
      // not take the focus.
      const finish = (value: T | null) => {
        dialog.remove();
        focused?.focus();
        resolve(value);
      };
      // Escape ends here, without any button having been pressed.
      dialog.oncancel = () => finish(null);
      dialog.append(...fill(finish));
      // `showModal` throws for an element outside the document, so the dialog has to be attached
      // before.
      document.body.append(dialog);
      dialog.showModal();
    });
  }

  return {
    async ask({ title, message, detail, buttons, cancel }) {
      // The index is taken before the order is reversed. For `['OK', 'Cancel']` the footer reads
      // Cancel, OK, yet OK still answers 0, has the initial focus and, as the last child, gets the
      // filled colours.
      const answer = await show<number>((choose) => [
        make('h2', { textContent: title }),
        make('p', { textContent: detail ? `${message}\n\n${detail}` : message }),
        make(
          'footer',
          {},
          ...buttons
            .map((textContent, index) =>
              make('button', { textContent, autofocus: index === 0, onclick: () => choose(index) }),
            )
            .reverse(),
        ),
      ]);
      // Only `null` falls back to `cancel`; index 0 is a real answer, which `||` would lose.
      return answer ?? cancel;
    },

    choose: ({ title, button, kind, many, folder, folders, files, name, problem }) =>
      show<Choice>((choose) => {
        const picked = new Set<string>();
        const path = make('input', { value: folder, ariaLabel: 'Folder' });
        const saved = make('input', {
          value: name,
          ariaLabel: 'Name',
          autofocus: kind === 'save',
          // Selects the whole proposed name, so typing replaces it.
          onfocus: () => saved.select(),
        });
        // An edited path wins over everything else, even over a name to save: the dialog then goes
        // to that folder. A chosen folder is reported as `.`, the one being shown. With an empty
        // name to save or no picked file no branch applies, and the dialog stays open.
        const confirm = () => {
          if (path.value !== folder) choose({ go: path.value });
          else if (kind === 'openFolder') choose({ names: ['.'] });
          else if (kind === 'save' && saved.value) choose({ names: [saved.value] });
          else if (picked.size > 0) choose({ names: [...picked] });
        };
        // A click toggles a file. Without `many`, clicking `a` and then `b` clears the set and
        // leaves only `b`; clicking `b` again leaves nothing. With `many`, both stay picked. When
        // saving, a click merely copies the name into the input.
        const pick = (file: string, item: HTMLButtonElement) => {
          if (kind === 'save') saved.value = file;
          if (kind === 'save' || kind === 'openFolder') return;
          const wasPicked = picked.delete(file);
          if (!many) picked.clear();
          if (!wasPicked) picked.add(file);
          // Button text serves as the key into `picked`, so a file's label must remain exactly its
          // name.
          for (const other of item.closest('ul')?.querySelectorAll('button') ?? []) {
            other.ariaPressed = String(picked.has(other.textContent ?? ''));
          }
        };
        // Here `go` is a bare name such as `..`, relative to `folder`, whereas `confirm` passes on
        // the path as typed.
        const folderItem = (below: string, label = `${below}/`) =>
          make(
            'li',
            {},
            make('button', { textContent: label, onclick: () => choose({ go: below }) }),
          );
        const fileItem = (file: string) => {
          const item = make('button', { textContent: file, onclick: () => pick(file, item) });
          return make('li', {}, item);
        };
        // The inputs belong to no form, so Enter would do nothing by itself.
        const entered = ({ key }: KeyboardEvent) => {
          if (key === 'Enter') confirm();
        };
        path.onkeydown = entered;
        saved.onkeydown = entered;
        return [
          make('h2', { textContent: title }),
          path,
          ...(problem ? [make('p', { textContent: problem, role: 'alert' })] : []),
          make(
            'ul',
            {},
            folderItem('..', '↑'),
            ...folders.map((below) => folderItem(below)),
            ...files.map(fileItem),
          ),
          ...(kind === 'save' ? [saved] : []),
          make(
            'footer',
            {},
            make('button', { textContent: 'Cancel', onclick: () => choose(null) }),
            make('button', { textContent: button, onclick: confirm }),
          ),
        ];
      }),
  };
}
