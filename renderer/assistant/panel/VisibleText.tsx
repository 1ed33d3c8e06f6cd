import { Fragment } from 'react';
import './VisibleText.css';

/**
 * What a screen does not show, or shows as something else: control characters, marks that turn the direction, unusual
 * spaces. Joiners and variants after a letter or a picture belong to the writing.
 */
const HIDDEN =
  /(?<!\P{ASCII})[\p{Join_C}\p{VS}]|(?![\n\p{Join_C}\p{VS}])[\p{Cc}\p{Cf}\p{Cs}\p{Zl}\p{Zp}\p{DI}]|(?! )\p{Zs}/gu;

/** "^[" for Escape, "␣" for an unusual space, "U+202E" for the rest. */
function signOf(character: string): string {
  const code = character.codePointAt(0) ?? 0;
  if (code < 0x20 || code === 0x7f) return `^${String.fromCharCode(code ^ 0x40)}`;
  if (/\p{Zs}/u.test(character)) return '␣';
  return codeOf(character);
}
const codeOf = (character: string) =>
  `U+${(character.codePointAt(0) ?? 0).toString(16).toUpperCase().padStart(4, '0')}`;

/** A text that the user decides on. Every character of it can be seen. */
export function VisibleText({ children: text }: { children: string }) {
  const hidden = [...text.matchAll(HIDDEN)];
  if (hidden.length === 0) return text;
  const ends = [0, ...hidden.map(({ index, 0: { length } }) => index + length)];
  return (
    <>
      {hidden.map(({ index, 0: character }, at) => (
        <Fragment key={index}>
          {text.slice(ends[at], index)}
          <mark className="hidden-character" title={codeOf(character)}>
            {signOf(character)}
          </mark>
        </Fragment>
      ))}
      {text.slice(ends.at(-1))}
    </>
  );
}
