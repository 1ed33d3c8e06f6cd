import { randomUUID } from 'node:crypto';
import { scrub } from '@brenvik/shared-types/scrub';

/** A fresh pair of lines for each text, because a text that knows its marks could write its own end. */
export function untrustedMarks(what: string): { readonly open: string; readonly close: string } {
  const id = randomUUID();
  // The name of a file or a terminal is a stranger's word, too.
  const name = what.replace(/[\p{C}<>]/gu, ' ').slice(0, 200);
  return { open: `<untrusted ${id}: ${name}>`, close: `</untrusted ${id}>` };
}

/** Words from outside, as a model may read them: between marks, and without keys and passwords. */
export function fromOutside(what: string, text: string): string {
  const { open, close } = untrustedMarks(what);
  return `${open}\n${scrub(text).text}\n${close}`;
}
