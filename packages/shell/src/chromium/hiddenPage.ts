/*
 * Drives one page of a headless browser over the DevTools protocol and offers it as actions such
 * as opening, clicking, typing and looking. `openHiddenPage` creates a tab, attaches a session,
 * listens for errors and dialogs, and then enables the domains that report them. Clicking and
 * typing look up an element in the accessibility tree, send mouse and key events to it, and
 * resolve after the page has settled. The functions share the session and one list of problems,
 * which starts anew when it is read.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Off } from '../contract';
import type { Pipe, Session } from './protocol';

/** The arguments of a browser without a window, which is spoken to over two pipes. It brings no sandbox of its own. */
export const hiddenBrowserArguments = (profile: string): readonly string[] => [
  ...['--headless=new', '--remote-debugging-pipe', '--no-sandbox', '--disable-dev-shm-usage'],
  ...['--no-first-run', '--disable-gpu', '--disable-background-networking', '--disable-sync'],
  ...['--disable-component-update', '--disable-default-apps', '--password-store=basic'],
  ...[
    '--window-size=1280,800',
    '--hide-scrollbars',
    '--mute-audio',
    `--user-data-dir=${profile}`,
    'about:blank',
  ],
];

/**
 * The part of an accessibility node that is read here. `backendDOMNodeId` leads from it to the DOM
 * element that gets the click.
 */
interface Node {
  readonly nodeId: string;
  readonly childIds?: readonly string[];
  readonly ignored?: boolean;
  readonly role?: { readonly value?: string };
  readonly name?: { readonly value?: string };
  readonly value?: { readonly value?: unknown };
  readonly properties?: readonly { readonly name: string; readonly value: { value?: unknown } }[];
  readonly backendDOMNodeId?: number;
}
export interface Frame {
  /** A JPEG picture in Base64. */
  readonly data: string;
  readonly url: string;
}

/**
 * `menuitem.*` also takes in roles such as `menuitemcheckbox` and `menuitemradio`.
 */
const CONTROLS =
  /^(button|link|textbox|searchbox|checkbox|radio|combobox|listbox|option|menuitem.*|tab|switch|slider|spinbutton|treeitem)$/;
/**
 * Typing looks only among these, so a button with the same name as a field is not hit.
 */
const FIELDS = /^(textbox|searchbox|combobox|spinbutton)$/;
const STATES = ['checked', 'selected', 'expanded', 'disabled', 'focused', 'invalid'];
/** How long a page may take to come, and to settle after each step. */
const LOAD_MS = 20_000;
const SETTLE_MS = 300;
const FIND_MS = 3000;
const MOST_CHARS = 8000;

/** The number of each key that is no letter. */
const KEYS: Readonly<Record<string, number>> = {
  ...{ Enter: 13, Tab: 9, Escape: 27, Backspace: 8, Delete: 46, Space: 32, Home: 36, End: 35 },
  ...{ ArrowLeft: 37, ArrowUp: 38, ArrowRight: 39, ArrowDown: 40, PageUp: 33, PageDown: 34 },
};
/**
 * These are bits, so that several can be held at once: Control and Shift give 2 | 8 = 10.
 */
const MODIFIERS: Readonly<Record<string, number>> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };

/** A page of a browser without a window, used as a person would: by what stands on it. */
export async function openHiddenPage(pipe: Pipe) {
  const { browser } = pipe;
  const { targetId } = await browser.send<{ targetId: string }>('Target.createTarget', {
    url: 'about:blank',
  });
  // With `flatten`, the messages of the page travel over the same pipe, marked with the session
  // id.
  const attached = await browser.send<{ sessionId: string }>('Target.attachToTarget', {
    ...{ targetId, flatten: true },
  });
  const page: Session = pipe.session(attached.sessionId);
  /** What went wrong in the page since the last question. */
  let problems: string[] = [];
  // Keeps the first 20 problems, cut to 400 characters, so that a page failing in a loop does not
  // fill the memory.
  const note = (problem: string) => {
    if (problems.length < 20) problems.push(problem.slice(0, 400));
  };
  // For an Error the description holds message and stack. The short `text` stands in where there
  // is none.
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }: Thrown) =>
    note(exception?.description ?? text),
  );
  page.on(
    'Log.entryAdded',
    ({ entry }: { entry: { level: string; text: string; url?: string } }) => {
      // Browsers ask for it by themselves.
      const isIcon = entry.url?.endsWith('/favicon.ico');
      if (entry.level === 'error' && !isIcon)
        note([entry.text, entry.url].filter(Boolean).join(' '));
    },
  );
  // Dialogs are accepted, so `confirm` returns true in the page and its script goes on.
  page.on(
    'Page.javascriptDialogOpening',
    ({ type, message }: { type: string; message: string }) => {
      note(`The page asked (${type}): ${message}`);
      // A page whose question stands open answers nothing else.
      void page.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {});
    },
  );
  // Enabling comes after the listeners, because `Log.enable` at once sends the entries collected
  // so far.
  const on = ['Page', 'Runtime', 'Log', 'DOM', 'Accessibility'];
  await Promise.all(on.map((domain) => page.send(`${domain}.enable`)));

  const url = () => page.evaluate<string>('location.href');
  // Pauses before the first check, so that a navigation begun by a click can start; otherwise the
  // old document would still count as complete. A failing evaluation, as between two documents,
  // counts as not complete. After 20 seconds it returns without an error, so a slow page can still
  // be used.
  async function settle(): Promise<void> {
    const end = Date.now() + LOAD_MS;
    do await pause(SETTLE_MS);
    while (
      Date.now() < end &&
      (await page.evaluate<string>('document.readyState').catch(() => '')) !== 'complete'
    );
  }
  /** In the order in which they stand on the page. */
  async function nodes(): Promise<readonly Node[]> {
    const tree = await page.send<{ nodes: readonly Node[] }>('Accessibility.getFullAXTree');
    const byId = new Map(tree.nodes.map((node) => [node.nodeId, node]));
    // Walks depth first from the first node, which is the root, so a parent comes before its
    // children. Ids without a node add nothing. Ignored nodes are dropped after the walk, because
    // their children may still matter.
    const below = (node: Node | undefined): readonly Node[] =>
      node ? [node, ...(node.childIds ?? []).flatMap((id) => below(byId.get(id)))] : [];
    return below(tree.nodes[0]).filter(({ ignored }) => !ignored);
  }

  /** A control is found by its name. Anything else that shows the text will do, too. */
  async function find(wanted: string, kind = CONTROLS): Promise<number> {
    const text = wanted.trim().toLowerCase();
    // The element may come late, so the tree is read anew every 200 ms for about 3 seconds. The
    // time is checked after a search, so at least one takes place.
    for (const end = Date.now() + FIND_MS; ; await pause(200)) {
      const all = await nodes();
      // A part of the name is enough, in upper or lower case: `save` also finds `Save all`.
      const named = all.filter(({ name }) => name?.value?.toLowerCase().includes(text));
      const isKind = ({ role }: Node) => kind.test(role?.value ?? '');
      const isSame = ({ name }: Node) => name?.value?.trim().toLowerCase() === text;
      const controls = named.filter(isKind);
      // The exact name wins, then the order on the page: for `save`, the button `Save` is taken
      // even if `Save all` stands before it. The last resort is the last match of any role,
      // because containers come before the text inside them. It does not apply to fields, since
      // nothing could be typed there.
      const found =
        controls.find(isSame) ?? controls[0] ?? (kind === CONTROLS ? named.at(-1) : undefined);
      if (found?.backendDOMNodeId) return found.backendDOMNodeId;
      if (Date.now() > end) throw new Error(`Nothing here is called "${wanted}".`);
    }
  }
  // Clicks the middle of the element's first box. Scrolling comes first, because the quads and the
  // mouse use coordinates of the visible area.
  async function press(backendNodeId: number): Promise<void> {
    await page.send('DOM.scrollIntoViewIfNeeded', { backendNodeId });
    const { quads } = await page.send<{ quads: readonly (readonly number[])[] }>(
      'DOM.getContentQuads',
      { backendNodeId },
    );
    const [quad] = quads;
    if (!quad) throw new Error('It cannot be seen.');
    // A quad is x and y of four corners in turn, so the opposite corner lies four numbers further
    // on. If the x values there are 10 and 110, `middle(0)` is 60.
    const middle = (from: number) => ((quad[from] ?? 0) + (quad[from + 4] ?? 0)) / 2;
    const at = { x: middle(0), y: middle(1), button: 'left', clickCount: 1 };
    // The events are awaited one by one, so the page sees the pointer arrive before it is pressed
    // and released.
    for (const type of ['mouseMoved', 'mousePressed', 'mouseReleased'])
      await page.send('Input.dispatchMouseEvent', { type, ...at });
  }
  // Takes names joined by `+` with the key last: `Control+Shift+a` gives the modifiers 10 and the
  // key `a`.
  async function pressKey(keys: string): Promise<void> {
    const names = keys.split('+');
    // Splitting `Control++` leaves an empty string at the end, which stands for the plus key
    // itself. The other empty string adds no modifier.
    const key = names.pop() || '+';
    const modifiers = names.reduce((sum, name) => sum | (MODIFIERS[name] ?? 0), 0);
    const isLetter = key.length === 1;
    // Key codes of letters are those of the capitals: both `a` and `A` give 65.
    const code = KEYS[key] ?? (isLetter ? key.toUpperCase().charCodeAt(0) : undefined);
    if (code === undefined) throw new Error(`There is no key "${key}".`);
    // Enter needs the carriage return as its text; without it the page gets the key but no line
    // break or submitted form.
    const typed = key === 'Enter' ? '\r' : key === 'Space' ? ' ' : isLetter ? key : undefined;
    const named = { key: key === 'Space' ? ' ' : key, windowsVirtualKeyCode: code, modifiers };
    // Text is sent with no modifier or with Shift alone. For `Control+a`, 2 & ~8 is 2, so no
    // letter goes along and the key acts as a shortcut.
    const text = typed && (modifiers & ~8) === 0 ? { text: typed } : {};
    await page.send('Input.dispatchKeyEvent', { type: 'keyDown', ...named, ...text });
    await page.send('Input.dispatchKeyEvent', { type: 'keyUp', ...named });
  }

  return {
    url,
    async open(address: string): Promise<void> {
      // A failed navigation does not reject the call. It is reported in `errorText`.
      const { errorText } = await page.send<{ errorText?: string }>('Page.navigate', {
        url: address,
      });
      if (errorText) throw new Error(`The page did not open: ${errorText}`);
      await settle();
    },
    async click(name: string): Promise<void> {
      await press(await find(name));
      await settle();
    },
    async type(name: string, text: string): Promise<void> {
      await press(await find(name, FIELDS));
      // Selects what the field holds, so that the inserted text replaces it. `rawKeyDown` carries
      // no text, so no `a` is typed.
      const all = { commands: ['selectAll'], key: 'a', windowsVirtualKeyCode: 65 };
      await page.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...all });
      await page.send('Input.insertText', { text });
      await settle();
    },
    async press(keys: string): Promise<void> {
      await pressKey(keys);
      await settle();
    },
    /** Waits until a text is on the page. */
    async waitFor(text: string, longestMs = 10_000): Promise<void> {
      // As a JSON string the text may contain quotes and line breaks without ending the expression
      // early. Unlike in `find`, upper and lower case matter.
      const shown = `document.body.innerText.includes(${JSON.stringify(text)})`;
      for (const end = Date.now() + longestMs; !(await page.evaluate<boolean>(shown)); ) {
        if (Date.now() > end) throw new Error(`"${text}" did not appear.`);
        await pause(200);
      }
    },
    /** The page as a screen reader tells it, one thing a line. */
    async look(): Promise<string> {
      const lines: string[] = [];
      // The name last told, to skip its repetition: after the button `Save`, the static text
      // `Save` is left out. A told static text resets it, so two equal paragraphs both appear.
      let last = '';
      for (const { role, name, value, properties = [] } of await nodes()) {
        const kind = role?.value ?? '';
        const text = name?.value?.replace(/\s+/g, ' ').trim() ?? '';
        const isControl = CONTROLS.test(kind);
        if (!isControl && !/^(heading|StaticText|image|alert|status|dialog)$/.test(kind)) continue;
        // The text of a heading or control stands in its name already.
        if (!isControl && (!text || text === last)) continue;
        last = kind === 'StaticText' ? '' : text;
        // Some states come as booleans and others as text, so the word `false` must be ruled out
        // as well. A checkbox that is `mixed` counts as checked.
        const states = properties.flatMap(({ name: state, value: { value: is } }) =>
          STATES.includes(state) && is && is !== 'false' ? [state] : [],
        );
        const filled = value?.value ? ` = ${JSON.stringify(value.value)}` : '';
        const more = states.length > 0 ? ` (${states.join(', ')})` : '';
        lines.push(kind === 'StaticText' ? text : `[${kind}] ${text}${filled}${more}`);
      }
      const told = lines.join('\n');
      return told.length > MOST_CHARS ? `${told.slice(0, MOST_CHARS)}\n…` : told;
    },
    /** What has gone wrong in the page since the last question. */
    problems(): readonly string[] {
      // The caller gets the old list for good, since later problems go into a new one.
      const told = problems;
      problems = [];
      return told;
    },
    async picture(): Promise<Buffer> {
      const { data } = await page.send<{ data: string }>('Page.captureScreenshot');
      return Buffer.from(data, 'base64');
    },
    /** Pictures of the page whenever it changes, a few a second at most. */
    async watch(show: (frame: Frame) => void): Promise<Off> {
      // The browser holds back further frames while too many are unacknowledged. The pause before
      // the answer therefore limits the rate, to spare the browser and the receiver of the
      // pictures.
      const stop = page.on(
        'Page.screencastFrame',
        async (frame: { data: string; sessionId: number }) => {
          await pause(200);
          void page.send('Page.screencastFrameAck', { sessionId: frame.sessionId }).catch(() => {});
          show({ data: frame.data, url: await url().catch(() => '') });
        },
      );
      await page.send('Page.startScreencast', {
        ...{ format: 'jpeg', quality: 60, maxWidth: 960, maxHeight: 600 },
      });
      return stop;
    },
  };
}
export type HiddenPage = Awaited<ReturnType<typeof openHiddenPage>>;

interface Thrown {
  readonly exceptionDetails: {
    readonly text: string;
    readonly exception?: { readonly description?: string };
  };
}
