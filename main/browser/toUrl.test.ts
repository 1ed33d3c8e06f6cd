/*
 * Pins what typed text turns into: a web address stays as typed, a host gets a scheme, other words
 * become a search, and foreign schemes give undefined.
 */
import { expect, test } from 'vitest';
import { toUrl } from './toUrl';

// Four groups of digits are enough for http, even with 300 among them. "[::1]:5173" contains no
// dot and becomes a search.
test.each([
  ['  Example.org/Path ', 'https://Example.org/Path'],
  ['HTTP://example.org', 'HTTP://example.org'],
  ['localhost:5173', 'http://localhost:5173'],
  ['LocalHost/a?b', 'http://LocalHost/a?b'],
  ['300.1.1.1:80/x', 'http://300.1.1.1:80/x'],
  ['example.org:8080/a', 'https://example.org:8080/a'],
  ['localhostess', 'https://www.google.com/search?q=localhostess'],
  ['how do I water beans?', 'https://www.google.com/search?q=how%20do%20I%20water%20beans%3F'],
  ['[::1]:5173', 'https://www.google.com/search?q=%5B%3A%3A1%5D%3A5173'],
  ['  ', undefined],
  ['file:///etc/passwd', undefined],
  ['devtools://devtools', undefined],
  ['javascript:alert(1)', undefined],
  ['tel:123', undefined],
])('"%s" opens %s', (typed, address) => expect(toUrl(typed)).toBe(address));
