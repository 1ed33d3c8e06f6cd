import { bridge } from '../bridge';

const SAFE_SCHEMES: ReadonlySet<string | undefined> = new Set(['http:', 'https:', 'mailto:']);
const SCHEME = /^[a-z][a-z\d+.-]*:/i;
const LAST_CODE_POINT = 0x10ffff;

/** Without what a browser would overlook in a scheme: "java&#115;cript" and a line feed between its letters. */
function cleanLinkTarget(target: string): string {
  return target
    .replace(/&#(?:x([\da-f]+)|(\d+));?/gi, (written, hex?: string, decimal?: string) => {
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
      return code <= LAST_CODE_POINT ? String.fromCodePoint(code) : written;
    })
    .replace(/&colon;/gi, ':')
    .replace(/&(tab|newline);/gi, '')
    .replace(/[\0-\x20\x7f-\xa0]/g, '');
}

const schemeOf = (target: string) => SCHEME.exec(target)?.[0].toLowerCase();

/** Targets without a scheme are safe: files of the project, and positions in the text. */
export function isSafeLink(target: string): boolean {
  const cleaned = cleanLinkTarget(target);
  const scheme = schemeOf(cleaned);
  return cleaned !== '' && (scheme === undefined || SAFE_SCHEMES.has(scheme));
}

/** Opens in the browser or the mail program, and nowhere else. */
export function openExternalLink(target: string): void {
  const cleaned = cleanLinkTarget(target);
  if (!SAFE_SCHEMES.has(schemeOf(cleaned))) return;
  // Nobody waits for it, and a browser that does not open is told by the desktop.
  bridge.shell?.openExternal?.(cleaned)?.catch(() => undefined);
}

/** The absolute path of the file that a link names, if it names one. */
export function resolveFileLink(target: string, root: string): string | undefined {
  const written = target.trim();
  if (!written || /^(#|\/\/)/.test(written) || SCHEME.test(written)) return undefined;
  const path = decodePath(written.replace(/[?#].*$/s, ''));
  if (!path) return undefined;
  const kept: string[] = [];
  for (const name of (path.startsWith('/') ? path : `${root}/${path}`).split('/')) {
    if (name === '..') kept.pop();
    else if (name && name !== '.') kept.push(name);
  }
  return `/${kept.join('/')}`;
}

function decodePath(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path; // a plain "%" in a file's name
  }
}
