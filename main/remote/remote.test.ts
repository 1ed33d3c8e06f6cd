import { expect, test } from 'vitest';
import { mergeHosts } from './accountHosts';
import { webAppUrl } from './addresses';
import { sleptFor } from './wakeNotice';

test('computers are listed once: this one, then those online, by name', () => {
  const listed = [
    { hostId: 'old', name: 'Old', kind: 'desktop', active: false, lastSeenAt: 1 },
    { hostId: 'tower', name: 'Tower', kind: 'desktop', active: true, lastSeenAt: 2 },
    { hostId: 'this', name: 'Zebra', kind: 'desktop', active: true, lastSeenAt: 3 },
    { hostId: 'away', name: '', kind: 'standalone', active: true, lastSeenAt: 4 },
  ];
  const live = [
    { hostId: 'tower', name: 'Other name', kind: 'desktop', online: true },
    { hostId: 'old', online: true },
  ];
  const rows = mergeHosts(listed, live, 'this').map(({ hostId, name, online, lastSeenAt }) => [
    ...[hostId, name, online, lastSeenAt],
  ]);
  expect(rows).toEqual([
    ['this', 'Zebra', false, 3],
    ['old', 'old', true, null],
    ['tower', 'Tower', true, 2],
    ['away', 'away', false, 4],
  ]);
});

test.each([
  ['https://brenvik.example/app//?a=1#x', 'https://brenvik.example/app/'],
  ['http://localhost:8443', 'http://localhost:8443/'],
  ['http://brenvik.example', ''],
  ['file:///etc', ''],
  ['', ''],
])('the web client at "%s" is opened at "%s"', (given, address) => {
  expect(webAppUrl(given)).toBe(address);
});

test.each([
  [5, '5 min'],
  [59 + 40 / 60, '1 h'],
  [90, '1 h 30 min'],
])('a sleep of %f minutes is told as "%s"', (minutes, text) => {
  expect(sleptFor(minutes * 60_000)).toBe(text);
});
