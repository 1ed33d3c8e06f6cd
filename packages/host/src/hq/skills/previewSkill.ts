/*
 * Fetches a skill from a public repository and returns its text for a preview. The pasted text is
 * first reduced to a link, the repository is cloned to a temporary folder, and the tracked regular
 * files are listed from git's index. Exactly one folder with a SKILL.md has to fit the link; its
 * text files are read within limits, and name, purpose and licence are taken from them. The clone
 * is deleted however this ends, so the result carries all texts itself.
 */
import { randomUUID } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join, posix } from 'node:path';
import { failure, type Result, type SkillSource } from '@brenvik/shared-types';
import { readPlainFile } from '../../files/readPlainFile';
import { cloneRepository } from '../../git/cloneRepository';
import { runGit } from '../../git/runGit';

interface SkillFile {
  /**
   * Relative to the skill's folder, not to the repository.
   */
  readonly path: string;
  readonly text: string;
}
/** A skill as it was found at one commit. Nothing of it is run. */
export interface FoundSkill {
  readonly id: string;
  readonly name: string;
  readonly when: string;
  readonly source: SkillSource;
  readonly license?: string;
  /**
   * The whole text of SKILL.md, not its path.
   */
  readonly entry: string;
  readonly files: readonly SkillFile[];
  /** Sentences that ask the agent to reach out or to install something. */
  readonly flags: readonly string[];
}

interface Link {
  readonly url: string;
  readonly repo: string;
  readonly branch?: string;
  /** Of the skill's folder in the repository. */
  readonly dir?: string;
  /**
   * The name of the wanted folder. It is looked at only when there is no dir.
   */
  readonly skill?: string;
}

const HOSTS = /^(github\.com|gitlab\.com|codeberg\.org|bitbucket\.org)$/;
const PART = '[\\w.-]+';
const ENTRY = 'SKILL.md';
const TEXT =
  /\.(md|mdx|txt|json|ya?ml|toml|csv|html|css|js|mjs|cjs|ts|tsx|jsx|py|rb|sh|sql|xml|svg)$/i;
const MOST_FILES = 200;
const MOST_BYTES = 1024 * 1024;
const SECONDS = 60;

/** Finds the link in what was pasted: an address, or the command line that would install the skill. */
export function readSkillLink(pasted: string): Link | undefined {
  const skill = new RegExp(`(?:--skill|-s)[ =](${PART})`).exec(pasted)?.[1];
  const found = /https?:\/\/[^\s'"<>]+/.exec(pasted)?.[0];
  if (!found) {
    // Reads the short form without an address: "owner/skills@pdf" gives the repository
    // "owner/skills" and the skill "pdf". A --skill option in the same text goes before the part
    // after the @.
    const short = new RegExp(`(?:^|\\s)(${PART}/${PART})(?:@(${PART}))?(?:\\s|$)`).exec(pasted);
    return short?.[1] ? githubLink(short[1], skill ?? short[2]) : undefined;
  }
  const { hostname, pathname } = new URL(found);
  const [owner = '', name = '', ...rest] = pathname
    .split('/')
    .filter(Boolean)
    .map((part) => decodeURIComponent(part));
  if (!owner || !name) return undefined;
  const repo = `${owner}/${name.replace(/\.git$/, '')}`;
  // Directories of skills name the repository at GitHub and then the skill.
  if (!HOSTS.test(hostname)) return githubLink(repo, skill ?? rest[0]);
  // GitLab puts a "-" before "tree", so that part is dropped. From
  // "/o/r/-/tree/main/skills/pdf/SKILL.md" come the kind "tree", the branch "main" and, without
  // the file name, the folder "skills/pdf".
  const [kind, branch, ...path] = rest.filter((part) => part !== '-');
  const isFolder = kind === 'tree' || kind === 'blob' || kind === 'src';
  const dir = path.filter((part) => part !== ENTRY).join('/');
  return {
    url: `https://${hostname}/${repo}.git`,
    repo,
    ...(isFolder && branch && { branch }),
    ...(isFolder && dir && { dir }),
    ...(skill && { skill }),
  };
}
const githubLink = (repo: string, skill?: string): Link => ({
  url: `https://github.com/${repo}.git`,
  repo,
  ...(skill && { skill }),
});

/** Reads a skill's text files at a fixed commit. */
export async function findSkill(pasted: string): Promise<Result<{ readonly skill: FoundSkill }>> {
  const link = readSkillLink(pasted);
  if (!link) return failure('There is no link to a repository in this text.');
  const copy = join(tmpdir(), `brenvik-skill-${randomUUID()}`);
  try {
    const { url, branch } = link;
    const cloned = await cloneRepository(url, copy, { depth: 1, branch }, { seconds: SECONDS });
    if (!cloned.success) return cloned;
    const head = await runGit(copy, ['rev-parse', 'HEAD']);
    if (!head.success) return head;
    // With --stage each entry shows its mode, by which the pattern below keeps only regular files
    // (100644 and 100755). With -z names arrive unquoted and end in a NUL, so spaces and line
    // breaks in them do no harm.
    const listed = await runGit(copy, ['ls-files', '-z', '--stage']);
    if (!listed.success) return listed;
    // Links and submodules could lead out of the folder.
    const paths = [...listed.stdout.matchAll(/100(?:644|755) \w+ 0\t([^\0]+)\0/g)].flatMap(
      ([, path]) => path ?? [],
    );
    // The await matters: without it the finally block would delete the clone while its files are
    // still being read.
    return await readSkill(copy, link, head.stdout.trim(), paths);
  } finally {
    await rm(copy, { recursive: true, force: true });
  }
}

async function readSkill(copy: string, link: Link, sha: string, paths: readonly string[]) {
  // A SKILL.md at the top of the repository gives the folder ".", which the code below treats
  // apart because paths there have no prefix.
  const folders = paths
    .filter((path) => basename(path) === ENTRY)
    .map((path) => posix.dirname(path));
  // A folder in the link has to match exactly. Otherwise the skill's name is compared with the
  // last part of each folder, and with neither, every folder with an entry file counts.
  const wanted = folders.filter((folder) =>
    link.dir ? folder === link.dir : !link.skill || basename(folder) === link.skill,
  );
  const [folder, ...others] = wanted;
  if (folder === undefined) {
    return failure(`There is no ${ENTRY} ${link.dir ? `in "${link.dir}"` : 'in this repository'}.`);
  }
  if (others.length > 0) {
    const names = wanted.map((path) => basename(path)).slice(0, 8);
    return failure(`This repository has several skills. Link to one of them: ${names.join(', ')}.`);
  }

  // The slash keeps neighbours out: "skills/pdf" must not take in "skills/pdf-tools/a.md".
  const inside = paths.filter((path) => folder === '.' || path.startsWith(`${folder}/`));
  const files: SkillFile[] = [];
  let bytes = 0;
  // Files of other types, such as images, are left out without a message and do not count towards
  // the limits.
  for (const path of inside.filter((name) => TEXT.test(name))) {
    const text = (await readPlainFile(join(copy, path), MOST_BYTES)).toString();
    bytes += Buffer.byteLength(text);
    files.push({ path: folder === '.' ? path : path.slice(folder.length + 1), text });
    // Checked after each file, so reading stops at the first one that goes over. Exactly 200 files
    // still pass, the 201st fails.
    if (bytes > MOST_BYTES || files.length > MOST_FILES) {
      return failure('This skill is too large: an agent reads at most 1 MB in 200 files.');
    }
  }
  const entry = files.find(({ path }) => path === ENTRY)?.text ?? '';
  const name = frontMatter(entry, 'name') ?? basename(folder === '.' ? link.repo : folder);
  // Becomes a folder name and a key in the records, so only a-z, 0-9 and hyphens remain: "PDF
  // Tools!" turns into "pdf-tools". A name with none of these characters leaves nothing and is
  // refused.
  const id = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 80);
  if (!id) return failure(`The ${ENTRY} has no name that can be used.`);
  const license = frontMatter(entry, 'license') ?? (await licenseOf(copy));
  const skill: FoundSkill = {
    ...{ id, name, when: frontMatter(entry, 'description') ?? '' },
    source: { repo: link.repo, ...(folder !== '.' && { dir: folder }), sha },
    ...(license && { license }),
    ...{ entry, files, flags: flagsIn(files) },
  };
  return { success: true as const, skill };
}

/** One line of the block at the start of the document. Texts may go on over indented lines. */
export function frontMatter(text: string, field: string): string | undefined {
  const [, block = ''] = /^\uFEFF?---\r?\n([\s\S]*?)\r?\n---/.exec(text) ?? [];
  // The value runs on over indented lines. For "description: >" followed by the indented lines
  // "Reads" and "files", the block mark is removed and the spaces are folded, which gives "Reads
  // files".
  const [, value = ''] =
    new RegExp(`^${field}:[ \\t]*(.*(?:\\r?\\n[ \\t]+.*)*)`, 'm').exec(block) ?? [];
  const line = value
    .replace(/^[>|][+-]?\s/, '')
    .replace(/\s+/g, ' ')
    .trim();
  // Quotes go only when the same kind stands at both ends. An empty value becomes undefined, so
  // that the callers' fallbacks apply.
  return line.replace(/^(["'])(.*)\1$/, '$2') || undefined;
}

const LICENSES: readonly (readonly [RegExp, string])[] = [
  [/apache license/i, 'Apache-2.0'],
  [/\bmit license|permission is hereby granted, free of charge/i, 'MIT'],
  [/gnu affero general public/i, 'AGPL'],
  [/gnu general public/i, 'GPL'],
  [/mozilla public license/i, 'MPL-2.0'],
  [/redistribution and use in source and binary/i, 'BSD'],
  [/creative commons/i, 'Creative Commons'],
];
/**
 * Looks at the top of the clone, not in the skill's folder. A file that cannot be read counts as
 * empty text, matches no pattern and gives undefined.
 */
async function licenseOf(copy: string): Promise<string | undefined> {
  const name = (await readdir(copy)).find((file) => /^licen[sc]e/i.test(file));
  if (!name) return undefined;
  const text = (await readPlainFile(join(copy, name), MOST_BYTES).catch(() => '')).toString();
  return LICENSES.find(([pattern]) => pattern.test(text))?.[1];
}

const REACHES_OUT =
  /\b(curl|wget|npx|npm (install|i)\b|pip3? install|brew install|apt(-get)? install|git clone|ssh |scp |fetch\(|requests\.(get|post)|sudo )|\|\s*(ba)?sh\b/;
const MOST_FLAGS = 20;
const MOST_FLAG = 160;

/**
 * Flags are shown to the user and do not stop the preview. Each is the file's path with the
 * trimmed line, cut to 160 characters.
 */
function flagsIn(files: readonly SkillFile[]): string[] {
  const found = files.flatMap(({ path, text }) =>
    text
      .split('\n')
      .filter((line) => REACHES_OUT.test(line))
      .map((line) => `${path}: ${line.trim().slice(0, MOST_FLAG)}`),
  );
  // With 25 finds the list holds the first 20 and then "And 5 more places."
  const more = found.length - MOST_FLAGS;
  return more > 0 ? [...found.slice(0, MOST_FLAGS), `And ${more} more places.`] : found;
}
