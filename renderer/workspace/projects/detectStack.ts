/*
 * Derives a project's stack from the file names in its top folder and its parsed package.json,
 * without reading anything itself. stackTags collects tags in a fixed order, with those of
 * packageTags first, and detectStack turns them into a label and a picture. That order carries
 * meaning: the label takes the first two tags that are not languages, and the picture comes from
 * the first tag that has one. Moving a check therefore changes what the user sees.
 */
import { DEFAULT_PROJECT_ICON, STACK_ICONS } from './stackIcons';

const STACK_LABELS = {
  next: 'Next.js',
  nuxt: 'Nuxt',
  remix: 'Remix',
  astro: 'Astro',
  svelte: 'Svelte',
  angular: 'Angular',
  qwik: 'Qwik',
  gatsby: 'Gatsby',
  expo: 'Expo',
  'react-native': 'React Native',
  electron: 'Electron',
  tauri: 'Tauri',
  vue: 'Vue',
  react: 'React',
  vite: 'Vite',
  nest: 'NestJS',
  express: 'Express',
  fastify: 'Fastify',
  hono: 'Hono',
  bun: 'Bun',
  deno: 'Deno',
  node: 'Node',
  typescript: 'TypeScript',
  javascript: 'JavaScript',
  turborepo: 'Turborepo',
  monorepo: 'Monorepo',
  swift: 'Swift',
  flutter: 'Flutter',
  dart: 'Dart',
  go: 'Go',
  rust: 'Rust',
  django: 'Django',
  python: 'Python',
  rails: 'Rails',
  ruby: 'Ruby',
  laravel: 'Laravel',
  php: 'PHP',
  dotnet: '.NET',
  kotlin: 'Kotlin',
  java: 'Java',
  elixir: 'Elixir',
  docker: 'Docker',
  docs: 'Docs',
} as const;

/**
 * Derived from the labels, so a tag can't be used before it has a label.
 */
type StackTag = keyof typeof STACK_LABELS;

/** What a project is built with, according to its top folder. */
export interface ProjectStack {
  readonly tags: readonly StackTag[];
  /** At most two names: "Next.js · React". */
  readonly label: string;
  /** The source of an image. */
  readonly icon: string;
}

/**
 * Arrays are ruled out because their keys are indexes, which would pass for package names.
 */
const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The dependencies in a parsed package.json, which can contain anything. */
function dependencyNames(manifest: unknown): ReadonlySet<string> {
  if (!isRecord(manifest)) return new Set();
  const { dependencies, devDependencies, peerDependencies } = manifest;
  // A malformed list is dropped on its own and the others still count. Without the filter, the
  // keys of a string such as "none" would be "0", "1" and so on.
  const lists = [dependencies, devDependencies, peerDependencies].filter(isRecord);
  return new Set(lists.flatMap((list) => Object.keys(list)));
}

/**
 * Each row is a tag followed by the packages that prove it; one of them is enough. The order of
 * the rows is the order of the tags, so meta frameworks stand before the library they build on:
 * next before react gives "Next.js · React".
 */
const FRAMEWORKS: readonly [StackTag, ...string[]][] = [
  ['next', 'next'],
  ['nuxt', 'nuxt', 'nuxt3'],
  ['remix', '@remix-run/react', '@remix-run/node'],
  ['astro', 'astro'],
  ['svelte', 'svelte', '@sveltejs/kit'],
  ['angular', '@angular/core'],
  ['qwik', '@builder.io/qwik'],
  ['gatsby', 'gatsby'],
  ['expo', 'expo'],
  ['react-native', 'react-native'],
  ['tauri', '@tauri-apps/api', '@tauri-apps/cli'],
  ['vue', 'vue'],
  ['react', 'react'],
  ['electron', 'electron'],
  ['nest', '@nestjs/core'],
  ['express', 'express'],
  ['fastify', 'fastify'],
  ['hono', 'hono'],
];

const isLanguage = (tag: StackTag) => tag === 'typescript' || tag === 'javascript';

function packageTags(has: (...names: string[]) => boolean, manifest: unknown): StackTag[] {
  const dependencies = dependencyNames(manifest);
  const uses = (...names: string[]) => names.some((name) => dependencies.has(name));

  const tags = FRAMEWORKS.filter(([, ...names]) => uses(...names)).map(([tag]) => tag);
  // Every Expo app depends on React Native as well.
  if (tags.includes('expo') && tags.includes('react-native'))
    tags.splice(tags.indexOf('react-native'), 1);
  // Vite is named only when no framework was found, so a React app built with it is just "React".
  if (tags.length === 0 && uses('vite')) tags.push('vite');
  if (has('bun.lockb', 'bun.lock') || uses('bun-types', '@types/bun')) tags.push('bun');

  const hasWorkspaces = isRecord(manifest) && Boolean(manifest.workspaces);
  // Turborepo wins over the general tag, so a repository with turbo.json and workspaces gets one
  // of the two, not both.
  if (has('turbo.json') || uses('turbo')) tags.push('turborepo');
  else if (hasWorkspaces || has('pnpm-workspace.yaml', 'lerna.json')) tags.push('monorepo');

  // Node is the last resort. A project with only a Bun lockfile has a tag by now and gets "bun
  // javascript".
  if (tags.length === 0) tags.push('node');
  tags.push(has('tsconfig.json') || uses('typescript') ? 'typescript' : 'javascript');
  return tags;
}

function stackTags(entryNames: readonly string[], manifest: unknown): StackTag[] {
  // Names are compared in lower case, so CARGO.TOML counts as cargo.toml. Whatever is passed to
  // has or hasEnding must be written in lower case too.
  const names = new Set(entryNames.map((name) => name.toLowerCase()));
  const has = (...wanted: string[]) => wanted.some((name) => names.has(name));
  const hasEnding = (...endings: string[]) =>
    [...names].some((name) => endings.some((ending) => name.endsWith(ending)));

  // A package.json that could not be parsed arrives as a null manifest, and its name in the folder
  // still makes this a package: "node javascript".
  const tags = manifest || has('package.json') ? packageTags(has, manifest) : [];
  const add = (tag: StackTag, isThere: boolean) => {
    if (isThere) tags.push(tag);
  };
  add('deno', has('deno.json', 'deno.jsonc'));
  add('swift', has('package.swift') || hasEnding('.xcodeproj', '.xcworkspace'));
  // Flutter needs lib and at least one of the two platform folders; otherwise a pubspec means
  // plain Dart.
  if (has('pubspec.yaml')) tags.push(has('lib') && has('android', 'ios') ? 'flutter' : 'dart');
  add('go', has('go.mod'));
  add('rust', has('cargo.toml'));
  add('django', has('manage.py'));
  add('python', has('pyproject.toml', 'requirements.txt', 'setup.py', 'pipfile'));
  if (has('gemfile')) tags.push(has('config.ru') ? 'rails' : 'ruby');
  add('laravel', has('artisan'));
  add('php', has('composer.json'));
  add('dotnet', hasEnding('.csproj', '.sln', '.fsproj'));
  // Gradle's Kotlin scripts take precedence, so a folder that also has a pom.xml is not tagged as
  // Java as well.
  if (has('build.gradle.kts', 'settings.gradle.kts')) tags.push('kotlin');
  else add('java', has('build.gradle', 'pom.xml'));
  add('elixir', has('mix.exs'));
  if (tags.length > 0) return tags;

  // Nothing is built in a folder that only starts containers or contains only texts.
  if (has('dockerfile', 'docker-compose.yml', 'docker-compose.yaml')) return ['docker'];
  const isText = (name: string) => name.startsWith('.') || /\.(mdx?|txt)$/.test(name);
  // The size check matters because every is true for an empty list, which would turn an empty
  // folder into docs.
  return names.size > 0 && [...names].every(isText) ? ['docs'] : [];
}

/** Detects a project's stack by the names in its top folder, and by its package.json if it has one. */
export function detectStack(entryNames: readonly string[], manifest: unknown): ProjectStack | null {
  const tags = stackTags(entryNames, manifest);
  if (tags.length === 0) return null;
  const frameworks = tags.filter((tag) => !isLanguage(tag));
  const named = frameworks.length > 0 ? frameworks : tags;
  // This may be a later tag than the first one in the label, even the language, when the earlier
  // ones have no picture.
  const pictured = tags.find((tag) => STACK_ICONS[tag]);
  return {
    tags,
    label: named
      .slice(0, 2)
      .map((tag) => STACK_LABELS[tag])
      .join(' · '),
    icon: (pictured && STACK_ICONS[pictured]) ?? DEFAULT_PROJECT_ICON,
  };
}
