import { type Stop, stopAll } from '@brenvik/shared-types/stop';
import type { ITheme } from '@xterm/xterm';
import { bridge } from '../../app/bridge';
import { isTouchLayout } from '../../app/compactLayout';
import { registerTerminalRef } from '../../app/terminalRefs';
import { commandRecords, screenTail } from './commandBlocks';
import {
  createTerminalSession,
  MAX_RESIZES_IN_FLIGHT,
  sizeKey,
  type TerminalSessionHandle,
  type TerminalView,
  terminalSessionCache,
} from './createTerminalSession';
import { takePaneInput } from './paneInput';
import { pasteContext } from './terminalPaste';
import { drawWithGpu, releaseGpu } from './terminalRenderer';
import { scrollByTouch } from './touchScroll';

export const RESIZE_DEBOUNCE_MS = 80;
const SCREEN_TAIL_LINES = 80;

interface Attachment {
  readonly session: TerminalSessionHandle;
  /** The pane has come to the front. */
  readonly show: (focused: boolean) => void;
  readonly leave: (keepAlive: boolean) => void;
}
interface AttachOptions {
  readonly id: string;
  readonly cwd: string;
  readonly container: HTMLElement;
  readonly theme: ITheme;
  readonly title: () => string;
  readonly onExit: (exitCode: number) => void;
  /** The shell is there, or the reason why it is not. */
  readonly onOpen: (session: TerminalSessionHandle, error?: string) => void;
}

/** The session that waits in this page, or a new one. One that was made for another folder shows another shell. */
function takeSession(id: string, cwd: string, theme: ITheme) {
  const cached = terminalSessionCache.get(id);
  if (cached && cached.cwd !== cwd) cached.dispose();
  const isWaiting = cached !== undefined && !cached.ended;
  terminalSessionCache.delete(id);
  return { session: isWaiting ? cached : createTerminalSession(id, cwd, theme), isWaiting };
}

/** Puts a terminal into a pane, and keeps its size in step with it until the pane leaves. */
export function attachTerminal(options: AttachOptions): Attachment {
  const { id, cwd, container, theme } = options;
  const { session, isWaiting } = takeSession(id, cwd, theme);
  const { term } = session;
  let isGone = false;
  let fitTimer: ReturnType<typeof setTimeout> | undefined;

  term.options.theme = theme;
  if (term.element) container.append(term.element);
  else term.open(container);
  const element = term.element ?? container;
  const screen = element.querySelector<HTMLElement>('.xterm-screen') ?? element;
  unscale();

  const isIdle = () => isGone || session.ended;
  const hasSize = () => container.clientWidth > 0 && container.clientHeight > 0;
  const nextFrame = (work: () => void) =>
    requestAnimationFrame(() => {
      if (!isGone) work();
    });
  const redraw = () => term.refresh(0, term.rows - 1);

  function unscale(): void {
    element.style.transform = element.style.width = element.style.height = '';
  }

  /** Somebody else's grid is shown whole: smaller when it must be, never larger. */
  function rescale(): void {
    unscale();
    if (session.owner || !screen.offsetWidth || !screen.offsetHeight) return;
    const padding = paddingOf(element);
    const width = screen.offsetWidth + padding.width;
    const height = screen.offsetHeight + padding.height;
    const factor = Math.min(1, container.clientWidth / width, container.clientHeight / height);
    if (factor === 1) return;
    element.style.width = `${width}px`;
    element.style.height = `${height}px`;
    element.style.transform = `scale(${factor})`;
  }

  function mirror(): void {
    if (isIdle()) return;
    const { sentCols, sentRows } = session;
    if (sentCols > 0 && sentRows > 0) session.resize(sentCols, sentRows);
    nextFrame(rescale);
  }

  function fitNow(claim = true): void {
    // What a joined shell shows was drawn for its own size: it is read first.
    if (isIdle() || !session.isOpen || !hasSize()) return;
    if (!claim && !session.owner) {
      mirror();
      return;
    }
    unscale();
    const fitting = session.fit.proposeDimensions();
    if (!fitting || Number.isNaN(fitting.cols) || Number.isNaN(fitting.rows)) return;
    if (isTouchLayout()) term.scrollToBottom();
    if (claim) session.owner = true;
    const { cols, rows } = fitting;
    if (cols === session.sentCols && rows === session.sentRows) return;
    session.sentCols = cols;
    session.sentRows = rows;
    session.inFlight.push(sizeKey(cols, rows));
    if (session.inFlight.length > MAX_RESIZES_IN_FLIGHT) session.inFlight.shift();
    // The emulator follows when the host says that the shell has this size.
    bridge.terminal?.resize?.(id, cols, rows).catch(() => undefined);
  }

  const view: TerminalView = {
    scheduleFit() {
      clearTimeout(fitTimer);
      fitTimer = setTimeout(() => fitNow(false), RESIZE_DEBOUNCE_MS);
    },
    mirror,
    onExit: options.onExit,
  };
  session.view = view;

  /** The size that a new shell gets at once, so that it need not draw its first prompt twice. */
  function firstSize(): { cols: number; rows: number } | undefined {
    if (!hasSize()) return undefined;
    try {
      session.fit.fit();
      return { cols: term.cols, rows: term.rows };
    } catch {
      return undefined;
    }
  }

  async function open(): Promise<void> {
    const answer = await session.open(firstSize());
    // There is nothing that could come back to a pane.
    if (!answer.success) session.ended = true;
    if (!isGone) options.onOpen(session, answer.success ? undefined : answer.error);
    // Another pane may show the session by now.
    if (isGone) session.view?.scheduleFit();
    else fitNow(document.hasFocus());
  }

  function watchSizes(): Stop {
    const pane = new ResizeObserver(view.scheduleFit);
    pane.observe(container);
    const grid = new ResizeObserver(() => {
      if (!session.owner) rescale();
    });
    grid.observe(screen);
    return () => {
      pane.disconnect();
      grid.disconnect();
    };
  }

  /** Whoever works in a pane gets the size that fits it. */
  function claimByUse(): Stop {
    const listening = new AbortController();
    const { signal } = listening;
    // The owner's size follows the pane anyway, and measuring at each key would be felt.
    const claim = () => {
      if (!session.owner) fitNow();
    };
    for (const kind of ['focusin', 'keydown', 'pointerdown', 'paste'] as const) {
      container.addEventListener(kind, claim, { signal, capture: true });
    }
    window.addEventListener('focus', claim, { signal });
    return () => listening.abort();
  }

  const describe = () => ({ title: options.title(), cwd });
  const stops = [
    registerTerminalRef(id, {
      describe,
      take: () => ({
        id,
        ...describe(),
        blocks: commandRecords(term, session.blocks),
        tail: screenTail(term, SCREEN_TAIL_LINES),
      }),
      paste: (text) => pasteContext(term, text),
    }),
    watchSizes(),
    claimByUse(),
    takePaneInput(container, session),
    ...(isTouchLayout() ? [scrollByTouch(container, term)] : []),
  ];

  if (isWaiting) {
    options.onOpen(session);
    fitNow(document.hasFocus());
    redraw();
  } else void open();

  return {
    session,
    show(focused) {
      nextFrame(() => {
        if (!session.ended) drawWithGpu(session);
        if (!focused) return;
        fitNow(document.hasFocus());
        redraw();
        term.focus();
      });
    },
    leave(keepAlive) {
      isGone = true;
      clearTimeout(fitTimer);
      stopAll(stops)();
      if (session.view === view) session.view = undefined;
      if (session.ended) {
        session.dispose();
        return;
      }
      releaseGpu(session);
      element.remove();
      unscale();
      terminalSessionCache.set(id, session);
      if (keepAlive) return;
      // A pane that is only moved in the page takes the session back in the same breath.
      setTimeout(() => {
        if (terminalSessionCache.get(id) !== session) return;
        session.dispose();
        bridge.terminal?.kill?.(id).catch(() => undefined);
      });
    },
  };
}

function paddingOf(element: HTMLElement): { width: number; height: number } {
  const { paddingLeft, paddingRight, paddingTop, paddingBottom } = getComputedStyle(element);
  return {
    width: Number.parseFloat(paddingLeft) + Number.parseFloat(paddingRight),
    height: Number.parseFloat(paddingTop) + Number.parseFloat(paddingBottom),
  };
}
