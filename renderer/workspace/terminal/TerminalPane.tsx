import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useCommandHandlers } from '../../app/commandBus';
import { Failure } from '../../app/controls/Failure';
import { Loading } from '../../app/controls/Loading';
import { useTheme } from '../../app/theme';
import { useDictation } from '../../app/useDictation';
import { useWindowEvent } from '../../app/windowEvents';
import { attachTerminal } from './attachTerminal';
import type { TerminalSessionHandle } from './createTerminalSession';
import { DictationControls } from './DictationControls';
import { FindBar } from './FindBar';
import { claimFocus } from './focusClaim';
import { inTurn } from './inTurn';
import { isFindKey, paneKey } from './terminalKeys';
import { copyText, showTerminalMenu } from './terminalMenu';
import { pasteSpoken } from './terminalPaste';
import { findingThemeFor, terminalThemeFor } from './terminalTheme';
import './TerminalPane.css';

export interface TerminalPaneProps {
  /** The page chooses it, and the host finds the terminal by it. */
  readonly id: string;
  /** The folder in which a new shell starts. */
  readonly cwd: string;
  /** The pane is on screen and handles keys. */
  readonly active: boolean;
  /** The shell runs on when the pane is removed. Otherwise it ends. */
  readonly keepAlive?: boolean;
  /** Called when the shell runs or could not be started. */
  readonly onOpen?: (isRunning: boolean) => void;
  readonly onExit?: (exitCode: number) => void;
  /** The selected one of several panes. */
  readonly focused?: boolean;
  readonly title?: string;
}

/** Shows one shell of the host. */
export default function TerminalPane({
  id,
  cwd,
  active,
  keepAlive = false,
  onOpen,
  onExit,
  focused = true,
  title = 'Terminal',
}: TerminalPaneProps) {
  const wrapper = useRef<HTMLElement>(null);
  const container = useRef<HTMLDivElement>(null);
  const attachment = useRef<ReturnType<typeof attachTerminal>>(undefined);
  const [session, setSession] = useState<TerminalSessionHandle>();
  const [opened, setOpened] = useState<{ session: TerminalSessionHandle; error?: string }>();
  const [attempt, setAttempt] = useState(0);
  /** 0 while the find bar is closed. */
  const [findAsked, setFindAsked] = useState(0);
  const [query, setQuery] = useState('');
  const { colorTheme, resolved } = useTheme();

  const currentTheme = useEffectEvent(() => terminalThemeFor(colorTheme, resolved));
  const currentTitle = useEffectEvent(() => title);
  const tellOpen = useEffectEvent((shown: TerminalSessionHandle, error?: string) => {
    setOpened({ session: shown, ...(error && { error }) });
    onOpen?.(!error);
  });
  const tellExit = useEffectEvent((exitCode: number) => onExit?.(exitCode));
  const leave = useEffectEvent(() => attachment.current?.leave(keepAlive));
  const isFocused = useEffectEvent(() => focused);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt starts another shell
  useEffect(() => {
    const element = container.current;
    if (!element) return;
    const attach = () => {
      const attached = attachTerminal({
        id,
        cwd,
        container: element,
        theme: currentTheme(),
        title: () => currentTitle(),
        onExit: (exitCode) => tellExit(exitCode),
        onOpen: (shown, error) => tellOpen(shown, error),
      });
      attachment.current = attached;
      setSession(attached.session);
      return () => leave();
    };
    return isFocused() ? attach() : inTurn(attach);
  }, [id, cwd, attempt]);

  const isFinding = findAsked > 0;
  useEffect(() => {
    if (!session) return;
    const themeFor = isFinding ? findingThemeFor : terminalThemeFor;
    session.term.options.theme = themeFor(colorTheme, resolved);
    // On a light background, the bright yellow and white that programs use would be unreadable.
    session.term.options.minimumContrastRatio = resolved === 'light' ? 4.5 : 1;
  }, [session, colorTheme, resolved, isFinding]);

  const mayTakeFocus = useRef<() => boolean>(() => true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that the pane is chosen
  useEffect(() => {
    mayTakeFocus.current = claimFocus();
  }, [active, focused]);
  useEffect(() => {
    if (session && active) attachment.current?.show(focused && mayTakeFocus.current());
  }, [session, active, focused]);

  const hasFocus = () => !!container.current?.contains(document.activeElement);
  const find = () => setFindAsked((asked) => asked + 1);
  function closeFind() {
    setFindAsked(0);
    session?.search.clearDecorations();
    session?.term.focus();
  }

  const dictation = useDictation((text) => {
    if (!session) return;
    pasteSpoken(session.term, text);
    session.term.focus();
  });
  const isChosen = active && focused;
  useCommandHandlers({
    'terminal.search': isChosen ? find : undefined,
    get 'terminal.dictate'() {
      const field = document.activeElement?.closest('[data-dictation]');
      const isElsewhere = field && field !== wrapper.current;
      return isChosen && dictation.available && !isElsewhere ? dictation.toggle : undefined;
    },
  });

  useWindowEvent('brenvik:copy-request', (_request, take) => {
    if (!active || !session?.term.hasSelection() || !hasFocus()) return;
    take();
    copyText(session.term.getSelection());
  });
  useWindowEvent('brenvik:select-all-request', (_request, take) => {
    if (!active || !session || !hasFocus()) return;
    take();
    session.term.selectAll();
  });

  function pressKey(event: React.KeyboardEvent) {
    if (!active || !session || !hasFocus()) return;
    const key = paneKey(event);
    if (isFindKey(event.nativeEvent)) find();
    else if (key === 'k') session.term.clear();
    else if (key === 'c' && session.term.hasSelection()) copyText(session.term.getSelection());
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  function openMenu(event: React.MouseEvent) {
    event.preventDefault();
    if (!session) return;
    // A program that uses the mouse gets the right button. With Shift, the menu opens.
    if (session.term.modes.mouseTrackingMode !== 'none' && !event.shiftKey) return;
    void showTerminalMenu(session, find);
  }

  const state = opened?.session === session ? opened : undefined;
  const hasFailed = state?.error !== undefined;
  useEffect(() => {
    const holder = document.activeElement;
    // Keys for this terminal must not go to another one. Any other field keeps the focus.
    const isElsewhere = holder !== document.body && !holder?.closest('.terminal-pane');
    if (hasFailed && isChosen && !isElsewhere)
      wrapper.current?.querySelector<HTMLElement>('.empty button')?.focus();
  }, [hasFailed, isChosen]);

  return (
    <section
      ref={wrapper}
      className="terminal-pane"
      aria-label={title}
      data-dictation
      onKeyDown={pressKey}
      onContextMenu={openMenu}
    >
      {/* Inert, because the emulator would otherwise keep the focus behind the message. */}
      <div ref={container} className="terminal-pane-screen" inert={hasFailed} />
      {!state && <Loading>Starting a shell…</Loading>}
      {state?.error && <Failure onRetry={() => setAttempt(attempt + 1)}>{state.error}</Failure>}
      {session && isFinding && (
        <FindBar
          search={session.search}
          query={query}
          onQueryChange={setQuery}
          onClose={closeFind}
          asked={findAsked}
        />
      )}
      {dictation.available && active && <DictationControls dictation={dictation} />}
    </section>
  );
}
