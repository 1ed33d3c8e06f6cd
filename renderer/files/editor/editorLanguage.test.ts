/*
 * Checks the language chosen by extension, also in capitals, after a second dot, missing, or named
 * like a built-in object property.
 */
import { expect, test } from 'vitest';
import { editorLanguageFor } from './editorLanguage';

test.each([
  ['/garden/src/tides.mts', 'typescript'],
  ['/garden/App.VUE', 'html'],
  ['/garden/tsconfig.jsonc', 'json'],
  ['/garden/run.test.sh', 'shell'],
  ['/garden/LICENSE', 'plaintext'],
  ['/garden/notes.constructor', 'plaintext'],
])('the text of "%s" is %s', (path, language) => expect(editorLanguageFor(path)).toBe(language));
