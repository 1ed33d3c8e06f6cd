/** A tinted tile with the letters that people read anyway. */
interface FilePicture {
  color: string;
  letters: string;
}

const picture = (color: string, letters: string): FilePicture => ({ color, letters });

/**
 * Doubles as the fallback of `fileIconFor`, which is why unknown names and "notes.txt" get the
 * very same object.
 */
const TEXT = picture('#7d8694', '≡');
const PACKAGE = picture('#c4574f', 'N');
const GIT = picture('#d9663f', 'G');
const CONTAINER = picture('#4a8fd6', 'D');

/**
 * The keys are in lower case because the lookup lowers the name first; a key with a capital would
 * never match. These names win over the extension: "package.json" would otherwise get the picture
 * of "json".
 */
const BY_NAME: Record<string, FilePicture> = {
  'package.json': PACKAGE,
  'package-lock.json': PACKAGE,
  '.npmrc': PACKAGE,
  '.gitignore': GIT,
  '.gitattributes': GIT,
  '.gitmodules': GIT,
  dockerfile: CONTAINER,
  'docker-compose.yml': CONTAINER,
  'docker-compose.yaml': CONTAINER,
};

/** The extensions of one line share a picture. */
const BY_EXTENSION: [string, FilePicture][] = [
  ['ts mts cts', picture('#4a8fd6', 'TS')],
  ['tsx', picture('#38a9bd', 'TX')],
  ['js mjs cjs', picture('#c9a227', 'JS')],
  ['jsx', picture('#d08b3a', 'JX')],
  ['vue', picture('#4fb98a', 'V')],
  ['json jsonc', picture('#a3923f', '{}')],
  ['yml yaml', picture('#c0627e', 'Y')],
  ['toml ini env conf', picture('#8791a5', '=')],
  ['sql', picture('#4fa38c', 'Q')],
  ['csv', picture('#5f9e5a', ',')],
  ['lock', picture('#a98a5a', 'L')],
  ['css less', picture('#9a7ad8', '#')],
  ['scss sass', picture('#c76b9b', '#')],
  ['html', picture('#d9774a', '‹›')],
  ['xml', picture('#b08d4f', '‹›')],
  ['svg', picture('#cf9236', '◇')],
  ['md markdown', picture('#7d8694', 'M')],
  ['txt log', TEXT],
  ['sh bash zsh fish', picture('#6fa35a', '$')],
  ['png jpg jpeg gif webp avif ico', picture('#5aa36f', '▲')],
  ['py', picture('#5287c4', 'PY')],
  ['rb', picture('#c64f4f', 'RB')],
  ['go', picture('#3fa6c4', 'GO')],
  ['rs', picture('#c0754d', 'RS')],
  ['java', picture('#c46a45', 'JA')],
  ['kt', picture('#9673d9', 'KT')],
  ['swift', picture('#dc6b45', 'SW')],
  ['php', picture('#7b83c4', 'PH')],
  ['cs', picture('#8a67c0', 'C#')],
  ['c h cpp hpp', picture('#5c86bd', 'C')],
];

/**
 * Gives every extension its own key: "ts mts cts" becomes three keys with one picture. If two
 * lines listed the same extension, the later line would win.
 */
const EXTENSIONS = new Map(
  BY_EXTENSION.flatMap(([extensions, shown]) =>
    extensions.split(' ').map((extension) => [extension, shown] as const),
  ),
);

/** The picture of a file, by its whole name or else by its extension; ".env" counts as an extension. */
export function fileIconFor(name: string): FilePicture {
  const lower = name.toLowerCase();
  // Counts from the last dot: "backup.tar.gz" gives "gz", ".env" gives "env". Without the check
  // for a dot, `lastIndexOf` would return -1 and the whole name would pass as an extension, so
  // that a file called "go" would get the tile of Go.
  const extension = lower.includes('.') ? lower.slice(lower.lastIndexOf('.') + 1) : '';
  // `hasOwn` keeps a file called "constructor" from finding what every object inherits.
  return (Object.hasOwn(BY_NAME, lower) && BY_NAME[lower]) || EXTENSIONS.get(extension) || TEXT;
}
