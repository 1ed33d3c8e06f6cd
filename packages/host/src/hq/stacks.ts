import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { readPlainFile } from '../files/readPlainFile';

/** What a project's files tell about its technology, in lower case. */
interface ProjectTraits {
  /** Of files and folders. */
  readonly names: readonly string[];
  /** The text of its manifests and build files. */
  readonly manifests: string;
  /** Each word of that text, and so the name of each package. */
  readonly words: ReadonlySet<string>;
}

const MOST_BYTES = 512 * 1024;
const MANIFEST =
  /^(package\.json|pubspec\.yaml|cargo\.toml|requirements.*\.txt|pyproject\.toml|gemfile|go\.mod|composer\.json|(build|settings)\.gradle(\.kts)?|package\.swift|podfile|project\.pbxproj|(docker-)?compose\.ya?ml|.*\.csproj)$/;
const SKIPPED = /^(node_modules|vendor|dist|build|target|\..*)$/;
/** Deep enough for "packages/app/package.json" and "ios/App.xcodeproj/project.pbxproj". */
const DEPTH = 3;
const MOST_FOLDERS = 200;

/** Looks at names, and reads only manifests. Of a large project it sees a part. */
export async function readTraits(folder: string): Promise<ProjectTraits> {
  const names: string[] = [];
  const texts: string[] = [];
  const folders = [{ path: folder, depth: 1 }];
  for (const { path, depth } of folders) {
    for (const entry of await readdir(path, { withFileTypes: true }).catch(() => [])) {
      const name = entry.name.toLowerCase();
      names.push(name);
      if (entry.isDirectory()) {
        const isWorth = depth < DEPTH && folders.length < MOST_FOLDERS && !SKIPPED.test(name);
        if (isWorth) folders.push({ path: join(path, entry.name), depth: depth + 1 });
      } else if (MANIFEST.test(name)) {
        const text = await readPlainFile(join(path, entry.name), MOST_BYTES).catch(() => '');
        texts.push(text.toString().toLowerCase());
      }
    }
  }
  const manifests = texts.join('\n');
  return { names, manifests, words: new Set(manifests.match(/@?\w[\w./-]*/g)) };
}

type Test = (traits: ProjectTraits) => boolean;
const needs =
  (...packages: string[]): Test =>
  ({ words }) =>
    packages.some((name) => words.has(name));
const holds =
  (file: RegExp): Test =>
  ({ names }) =>
    names.some((name) => file.test(name));
const says =
  (pattern: RegExp): Test =>
  ({ manifests }) =>
    pattern.test(manifests);
const some =
  (...tests: Test[]): Test =>
  (traits) =>
    tests.some((test) => test(traits));

const isReactNative = needs('react-native', 'expo');
const isFlutter: Test = (traits) => holds(/^pubspec\.yaml$/)(traits) && says(/\bflutter\b/)(traits);
/** Frameworks for several platforms bring a native project for each, which nobody writes by hand. */
const native =
  (pattern: RegExp): Test =>
  (traits) =>
    says(pattern)(traits) && !isReactNative(traits) && !isFlutter(traits);

/** The platforms for which a project is built, by their ids in the hiring screen. */
const STACKS: Readonly<Record<string, Test>> = {
  ios: native(/sdkroot = iphoneos|\.ios\(/),
  android: native(/com\.android\.(application|library)/),
  'react-native': isReactNative,
  flutter: isFlutter,
  electron: needs('electron'),
  tauri: some(needs('@tauri-apps/api', 'tauri'), holds(/^tauri\.conf\.json$/)),
  macos: native(/sdkroot = macosx|\.macos\(/),
  windows: some(says(/<use(wpf|windowsforms|winui)>true/), holds(/\.vcxproj$/)),
};
export const stacksOf = (traits: ProjectTraits): string[] =>
  Object.keys(STACKS).filter((id) => STACKS[id]?.(traits));

const isWebPage = some(
  needs('react', 'vue', 'svelte', '@angular/core', 'next'),
  holds(/\.(html|css|scss|jsx|tsx|vue|svelte)$/),
);
/** What the skills of the catalogue are about. */
const SKILLS: Readonly<Record<string, Test>> = {
  'frontend-design': some(isWebPage, isReactNative, isFlutter),
  'web-interface-guidelines': isWebPage,
  'react-best-practices': needs('react', 'next', 'preact'),
  'react-native': isReactNative,
  'postgres-best-practices': some(
    needs('pg', 'psycopg', 'psycopg2', 'asyncpg', 'prisma', 'drizzle-orm'),
    says(/postgres|supabase/),
  ),
  'security-audit': () => true,
  ffmpeg: some(holds(/\.(mp4|mov|mkv|webm|wav|mp3|m4a)$/), says(/ffmpeg/)),
};
const GENERAL = /^(and|for|the|with|best|practices|guide|guidelines|skill|code|app|web|test)$/;

/** A skill that the company has added is about what its name says. */
export function usesSkill(traits: ProjectTraits, id: string): boolean {
  const test = SKILLS[id];
  if (test) return test(traits);
  return id.split('-').some((word) => !GENERAL.test(word) && traits.words.has(word));
}
