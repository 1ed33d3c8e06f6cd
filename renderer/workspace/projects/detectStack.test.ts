/*
 * Checks detectStack from the outside: names of a top folder and a parsed manifest go in, and
 * tags, label and picture are compared. The tables fix the order of the tags as well as their
 * presence, because the label and the picture both depend on it.
 */
import { expect, test } from 'vitest';
import { detectStack } from './detectStack';

const uses = (...names: string[]) => ({
  dependencies: Object.fromEntries(names.map((name) => [name, '1.0.0'])),
});

// Tags are compared as a whole list, so an extra or misplaced one fails. In the third row the
// label skips TypeScript and reads "Node · Go"; in the turbo.json row the manifest alone is enough
// to count as a package.
test.each([
  ['package.json tsconfig.json', uses('next', 'react'), 'next react typescript', 'Next.js · React'],
  ['package.json', uses('express'), 'express javascript', 'Express'],
  ['package.json tsconfig.json go.mod', {}, 'node typescript go', 'Node · Go'],
  ['package.json', null, 'node javascript', 'Node'],
  ['package.json', uses('expo', 'react-native'), 'expo javascript', 'Expo'],
  ['turbo.json', { workspaces: ['a'] }, 'turborepo javascript', 'Turborepo'],
  ['package.json', uses('vite', 'react'), 'react javascript', 'React'],
  ['package.json tsconfig.json', uses('vite'), 'vite typescript', 'Vite'],
  [
    'package.json',
    { devDependencies: 'none', peerDependencies: { vue: '3' } },
    'vue javascript',
    'Vue',
  ],
  ['CARGO.TOML', null, 'rust', 'Rust'],
  ['App.xcodeproj', null, 'swift', 'Swift'],
  ['pubspec.yaml lib ios', null, 'flutter', 'Flutter'],
  ['pubspec.yaml lib', null, 'dart', 'Dart'],
  ['Gemfile config.ru', null, 'rails', 'Rails'],
  ['Dockerfile go.mod', null, 'go', 'Go'],
  ['dockerfile', null, 'docker', 'Docker'],
  ['plan.md notes.TXT .gitignore', null, 'docs', 'Docs'],
])('a folder with %s is made with the right stack', (names, manifest, tags, label) => {
  expect(detectStack(names.split(' '), manifest)).toMatchObject({ tags: tags.split(' '), label });
});

// LICENSE has no text ending and no leading dot, so it keeps the second folder from counting as
// docs.
test.each([
  ['an empty folder', []],
  ['texts beside anything else', ['plan.md', 'LICENSE']],
])('%s has no stack', (_, names) => {
  expect(detectStack(names, null)).toBeNull();
});

// Pictures are compared with each other instead of with fixed data, so a logo can be redrawn
// without touching this test. Gemfile alone gives ruby and with config.ru gives rails, which share
// one picture.
test('the picture is that of the first tag that has one', () => {
  const icon = (names: string[], manifest: unknown = null) => detectStack(names, manifest)?.icon;
  expect(icon(['package.json'], uses('express'))).toBe(icon(['package.json'], uses('fastify')));
  expect(icon(['Gemfile'])).toBe(icon(['Gemfile', 'config.ru']));
  expect(icon(['go.mod'])).toMatch(/^data:image\/svg\+xml,/);
  expect(icon(['go.mod'])).not.toBe(icon(['Cargo.toml']));
});
