import { useEffect, useRef } from 'react';
import { isCompactLayout } from '../../app/compactLayout';
import { useWindowKeys } from '../../app/pageKeys';
import { isTypeToFocusKey } from '../controls/chatCommands';
import { useSending } from '../controls/useSending';

/** The space bar presses the focused button, and letters choose in a menu. */
const isForControl = ({ key, target }: KeyboardEvent) =>
  key === ' ' || (target instanceof Element && target.closest('[role="menu"]') !== null);

interface ComposerOptions {
  /** An agent, or the whole team. */
  to: string;
  /** Its window is the one in front. */
  isOnTop: boolean;
  /** What the window shows above the field. */
  tab?: string;
  send: (text: string) => Promise<boolean>;
}

/** Whoever has just opened the window finds the focus there. */
const FOCUS_DELAY_MS = 30;

/** The field below a conversation. While its window is in front, it takes what the user types anywhere on the screen. */
export function useComposer({ to, isOnTop, tab, send }: ComposerOptions) {
  const form = useRef<HTMLFormElement>(null);
  const sending = useSending(`talk ${to}`, send);
  const field = () => form.current?.querySelector<HTMLInputElement>('input');
  const focus = () => field()?.focus({ preventScroll: true });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is a reason to write as well
  useEffect(() => {
    // On a phone, the keyboard on the screen would cover the conversation.
    if (!isOnTop || isCompactLayout()) return;
    const timer = setTimeout(() => {
      // The arrows go from tab to tab, and must not end in the field.
      if (!document.activeElement?.matches('[role="tab"]:focus-visible')) focus();
    }, FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isOnTop, tab]);

  useWindowKeys(
    (event) => {
      if (event.defaultPrevented || isForControl(event) || !isTypeToFocusKey(event)) return;
      event.preventDefault();
      sending.setText(sending.text + event.key);
      focus();
      requestAnimationFrame(() => {
        const end = field()?.value.length ?? 0;
        field()?.setSelectionRange(end, end);
      });
    },
    { enabled: isOnTop },
  );

  return {
    ...sending,
    form,
    async submit(): Promise<boolean> {
      const isSent = await sending.submit();
      focus();
      return isSent;
    },
  };
}
