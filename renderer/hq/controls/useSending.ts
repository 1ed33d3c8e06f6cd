import { useRef, useState } from 'react';
import { useKeptText } from './useKeptText';

/**
 * The text of a form that sends it to the company. A text that was sent makes way, unless the user has typed on
 * meanwhile; one that did not arrive stays. `key` tells it from the texts of other forms.
 */
export function useSending(key: string, send: (text: string) => Promise<boolean>) {
  const [text, setText] = useKeptText(key);
  const [isSending, setSending] = useState(false);
  const latest = useRef(text);
  latest.current = text;

  async function submit(): Promise<boolean> {
    const written = text.trim();
    if (!written || isSending) return false;
    setSending(true);
    const isSent = await send(written);
    setSending(false);
    if (isSent && latest.current.trim() === written) setText('');
    return isSent;
  }
  return { text, setText, isSending, canSend: text.trim() !== '' && !isSending, submit };
}
