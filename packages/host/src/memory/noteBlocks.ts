/*
 * Defines the text form in which a model hands over notes, and reads such blocks back. The reader
 * from `createBlockReader` keeps unfinished text between calls, so each stream of text needs a
 * reader of its own; `noteOf` then turns a block into a note.
 */
import { noteTypeOf } from '@brenvik/memory';
import type { NoteInput } from '@brenvik/shared-types';

/** How every model can hand over notes, also one that cannot call tools. */
export const NOTE_FORM = `Write each note as a block of its own, in this form:
<note title="A short statement" type="decision" tags="one, two">
What a developer who comes later must know, in a few sentences of Markdown. Link other notes as [[slug]].
</note>
The type is "decision" (with its reason), "gotcha" (a trap), "convention" or "insight" (how something works). Leave out what the code tells at a glance, and secrets.`;

export interface Block {
  readonly fields: Readonly<Record<string, string>>;
  readonly body: string;
}

/** Finds the finished blocks of a kind in a text that is still being written. Each is answered once. */
export function createBlockReader(kind: string) {
  // A value ends at the next quote and a body at the first closing tag, so neither can contain its
  // own end mark.
  const block = new RegExp(`<${kind}\\b((?:\\s+\\w+="[^"]*")*)\\s*>([\\s\\S]*?)</${kind}>`);
  let rest = '';
  return (text: string): readonly Block[] => {
    rest += text;
    const blocks: Block[] = [];
    for (;;) {
      const found = block.exec(rest);
      if (!found) return blocks;
      const [whole, fields = '', body = ''] = found;
      // Text before the block goes with it. An unfinished `<note ti` stays for the next call.
      rest = rest.slice(found.index + whole.length);
      const named = [...fields.matchAll(/(\w+)="([^"]*)"/g)];
      blocks.push({
        fields: Object.fromEntries(named.map(([, name = '', value = '']) => [name, value])),
        body: body.trim(),
      });
    }
  };
}

/**
 * Without a title or a body there is no note. Tags may be missing.
 */
export function noteOf({ fields, body }: Block): NoteInput | undefined {
  const { title = '', type, tags = '' } = fields;
  if (!title.trim() || !body) return undefined;
  const words = tags.split(',').map((tag) => tag.trim());
  return { title, type: noteTypeOf(type), tags: words.filter(Boolean), body };
}
