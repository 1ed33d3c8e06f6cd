/*
 * Compares two names by the identity of their picture, so a pair passes only where both names lead
 * to one shared object.
 */
import { expect, test } from 'vitest';
import { fileIconFor } from './fileIconFor';

test.each([
  ['Dockerfile', 'docker-compose.yml'],
  ['package.json', '.npmrc'],
  ['Chart.TSX', 'a.tsx'],
  ['.env', 'app.toml'],
  ['.env.local', 'notes.txt'],
  ['README', 'notes.txt'],
  ['backup.tar.gz', 'notes.txt'],
  ['constructor', 'notes.txt'],
])('"%s" has the picture of "%s"', (name, other) =>
  expect(fileIconFor(name)).toBe(fileIconFor(other)),
);
