import type { Off, PageShell } from '../contract';
import type { FrameLink } from './framePage';

/**
 * Opens the transport below the page bridge. It runs before the page's scripts, which could replace `WebSocket`, `JSON`
 * or any prototype later. So it stores what it needs now, builds messages from texts, and its lists have no prototype.
 */
export function openTransport(): PageShell | undefined {
  if (parent === window || parent !== top || location.protocol === 'about:') return undefined;
  const outer = (
    parent as unknown as { connectShell?: () => FrameLink | undefined }
  ).connectShell?.();
  if (!outer) return undefined;
  const { ask, findsPaths, platform, isDesktop, getZoom, setZoom } = outer;

  const { apply } = Reflect;
  const { parse, stringify } = JSON;
  const { debug, error: logError } = console;
  const own = <T>() => Object.create(null) as Record<string | number, T>;
  const getter = (prototype: object, name: string) =>
    Object.getOwnPropertyDescriptor(prototype, name)?.get as () => unknown;
  const dataOf = getter(MessageEvent.prototype, 'data');
  const sendOn = WebSocket.prototype.send;
  const { requestIdleCallback: idleCallback } = window;

  // An isolated app must have a policy for markup. The app cleans its markup itself, so this one changes nothing.
  const same = (text: string) => text;
  (
    window as unknown as { trustedTypes?: { createPolicy: (name: string, rules: object) => void } }
  ).trustedTypes?.createPolicy('default', {
    createHTML: same,
    createScriptURL: same,
    createScript: same,
  });

  // ---- Messages
  const early = own<string>();
  const calls = own<{ resolve: (value: unknown) => void; reject: (reason: Error) => void }>();
  const listeners = own<readonly ((...args: unknown[]) => void)[]>();
  let state: 'opening' | 'open' | 'closed' = 'opening';
  let isLeaving = false;
  let earlyCount = 0;
  let sent = 0;
  let lastId = 0;

  const socket = new WebSocket(outer.socketAddress);
  socket.onopen = () => {
    state = 'open';
    for (let index = 0; index < earlyCount; index += 1) apply(sendOn, socket, [early[index]]);
  };
  socket.onclose = () => {
    state = 'closed';
    for (const id in calls) calls[id]?.reject(new Error('The connection to Brenvik was lost.'));
  };
  socket.onmessage = (event) => {
    const data = apply(dataOf, event, []) as string;
    if (data[0] === '>') {
      // Most messages are plain text for one channel, which needs no parsing.
      const end = data.indexOf('\n');
      deliver(data.slice(1, end), [data.slice(end + 1)]);
      return;
    }
    const [id, head, body, holes] = parse(data);
    if (id === 0) {
      for (const hole of holes ?? []) body[hole] = undefined;
      deliver(head, body);
      return;
    }
    const call = calls[id];
    delete calls[id];
    if (head === 0) call?.resolve(body);
    else call?.reject(new Error(body));
  };

  function deliver(channel: string, args: unknown[]): void {
    const all = listeners[channel] ?? [];
    for (let index = 0; index < all.length; index += 1) {
      try {
        apply(all[index] as () => void, undefined, args);
      } catch (error) {
        // The other listeners must still get the event.
        apply(logError, console, [error]);
      }
    }
  }

  /** JSON has no `undefined`, so the fourth part lists the positions of missing arguments. */
  function messageText(
    id: number,
    channel: string,
    args: readonly unknown[],
    after?: number,
  ): string {
    let values = '';
    let holes = '';
    for (let index = 0; index < args.length; index += 1) {
      const value = stringify(args[index]);
      if (value === undefined) holes += `${holes && ','}${index}`;
      values += `${index ? ',' : ''}${value ?? 'null'}`;
    }
    const end = after === undefined ? (holes ? `,[${holes}]` : '') : `,[${holes}],${after}`;
    return `[${id},${stringify(`${channel}`)},[${values}]${end}]`;
  }

  function post(text: string): void {
    sent += 1;
    if (state === 'open') apply(sendOn, socket, [text]);
    else early[earlyCount++] = text;
  }

  function sendSync(channel: string, args: readonly unknown[]): unknown {
    lastId += 1;
    // With the count, the desktop process handles earlier messages first.
    const [, head, body] = parse(ask(lastId, messageText(lastId, channel, args, sent)));
    if (head !== 0) throw new Error(body);
    return body;
  }

  function on(channel: string, listener: (...args: unknown[]) => void): Off {
    const entry = (...args: unknown[]) => apply(listener, undefined, args);
    listeners[channel] = [...(listeners[channel] ?? []), entry];
    return () => {
      listeners[channel] = (listeners[channel] ?? []).filter((other) => other !== entry);
    };
  }

  // A message can be lost while the page unloads, so from then on all messages are synchronous.
  addEventListener(
    'pagehide',
    () => {
      isLeaving = true;
    },
    true,
  );
  let typedAt = 0;
  const noteKey = () => {
    typedAt = performance.now();
  };
  addEventListener('keydown', noteKey, true);
  /** Between two keys, and when everything is drawn. Nothing waits for more than a moment. */
  function whenIdle(work: () => void, waitedMs = 0): void {
    const restMs = typedAt + 50 - performance.now();
    if (restMs > 0 && waitedMs < 200) setTimeout(whenIdle, restMs, work, waitedMs + restMs);
    else if (idleCallback) idleCallback(work, { timeout: 100 });
    else setTimeout(work);
  }
  on('~ping', (question, isPatient) => {
    const answer = () => post(messageText(0, '~pong', [question]));
    if (isPatient) whenIdle(answer);
    else answer();
  });

  // ---- Real paths of files
  const paths = new WeakMap<File, string>();
  const searches = own<(found: string[]) => void>();
  let lastSearch = 0;
  on('~paths', (search, found) => searches[search as number]?.(found as string[]));

  /** The desktop process gets this console message and asks the browser for the paths of the files in it. */
  async function findPaths(files: readonly File[]): Promise<void> {
    lastSearch += 1;
    const search = lastSearch;
    const found = await new Promise<string[]>((resolve) => {
      searches[search] = resolve;
      setTimeout(resolve, 3000, []);
      apply(debug, console, ['~paths', search, ...files]);
    });
    delete searches[search];
    files.forEach((file, index) => {
      if (found[index]) paths.set(file, found[index]);
    });
  }

  const copyOf = (data: DataTransfer | null, files: readonly File[]) => {
    const copy = new DataTransfer();
    for (const type of data?.types ?? []) {
      if (type !== 'Files') copy.setData(type, data?.getData(type) ?? '');
    }
    for (const file of files) copy.items.add(file);
    if (data) copy.effectAllowed = data.effectAllowed;
    return copy;
  };

  /**
   * A page reads the path in its event handler, but the browser tells it only later. So the event is stopped, and a copy
   * is dispatched when the paths are known.
   */
  function holdBack(event: Event, files: readonly File[], again: () => void): void {
    event.preventDefault();
    event.stopImmediatePropagation();
    void findPaths(files).then(again);
  }
  if (findsPaths) {
    addEventListener(
      'drop',
      (event) => {
        const files = [...(event.dataTransfer?.files ?? [])];
        if (!event.isTrusted || files.length === 0) return;
        const target = event.composedPath()[0] ?? document;
        const dataTransfer = copyOf(event.dataTransfer, files);
        const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
        const pointer = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey };
        const options = {
          bubbles: true,
          cancelable: true,
          composed: true,
          dataTransfer,
          ...pointer,
        };
        holdBack(event, files, () => target.dispatchEvent(new DragEvent('drop', options)));
      },
      true,
    );
    addEventListener(
      'paste',
      (event) => {
        const files = [...(event.clipboardData?.files ?? [])];
        if (!event.isTrusted || files.length === 0) return;
        const target = event.composedPath()[0] ?? document;
        const clipboardData = copyOf(event.clipboardData, files);
        const options = { bubbles: true, cancelable: true, composed: true, clipboardData };
        holdBack(event, files, () => {
          const isLeftToUs = target.dispatchEvent(new ClipboardEvent('paste', options));
          const text = clipboardData.getData('text/plain');
          if (isLeftToUs && text) document.execCommand('insertText', false, text);
        });
      },
      true,
    );
    const isFileField = (target: EventTarget | null): target is HTMLInputElement =>
      target instanceof HTMLInputElement && target.type === 'file';
    addEventListener(
      'input',
      (event) => {
        if (event.isTrusted && isFileField(event.target)) event.stopImmediatePropagation();
      },
      true,
    );
    addEventListener(
      'change',
      (event) => {
        const field = event.target;
        if (!event.isTrusted || !isFileField(field)) return;
        holdBack(event, [...(field.files ?? [])], () => {
          field.dispatchEvent(new Event('input', { bubbles: true }));
          field.dispatchEvent(new Event('change', { bubbles: true }));
        });
      },
      true,
    );
  }

  return Object.freeze({
    platform,
    isDesktop,
    request: (channel: string, args: readonly unknown[]) =>
      new Promise((resolve, reject) => {
        if (state === 'closed') throw new Error('The connection to Brenvik was lost.');
        lastId += 1;
        const text = messageText(lastId, channel, args);
        calls[lastId] = { resolve, reject };
        post(text);
      }),
    send: (channel: string, args: readonly unknown[]) => {
      if (isLeaving) sendSync(channel, args);
      else post(messageText(0, channel, args));
    },
    sendSync,
    on,
    pathOf: (file: File) => paths.get(file) ?? '',
    getZoom,
    setZoom,
  });
}
