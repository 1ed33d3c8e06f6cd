import { homedir } from 'node:os';
import { basename } from 'node:path';
import { scrub } from '@brenvik/shared-types/scrub';

/** Longer texts are cut before the slow replacements; reports keep far less anyway. */
const MOST_READ = 20_000;

/** Removes names, paths and secrets from the text of an error. */
export function redactText(text: string, home = homedir()): string {
  const addresses: string[] = [];
  const userName = basename(home);
  const redacted = scrub(text.slice(0, MOST_READ).replaceAll(home, '~'))
    .text // Web addresses keep their scheme and host. They wait outside, so that the rules for paths leave them whole.
    .replace(
      /\b([a-z][a-z\d+.-]{0,30}):\/\/([^\s/?#'")]*)[^\s'")]*/gi,
      (_address, scheme: string, authority: string) => {
        const host = authority.slice(authority.lastIndexOf('@') + 1);
        addresses.push(/^file$/i.test(scheme) ? 'file://…' : `${scheme}://${host}`);
        return `\0${addresses.length - 1}\0`;
      },
    )
    .replace(/[\w.%+-]{1,64}@[a-z\d.-]{1,255}\.[a-z]{2,}/gi, '<email>')
    .replace(/(?:~|[a-z]:|\\\\[^\s\\]+)?(?:[/\\][^\s:()'"/\\]+)+/gi, (path) => {
      return `…/${path.split(/[/\\]/).at(-1)}`;
    });
  const nameless = userName.length >= 3 ? redacted.replaceAll(userName, '<user>') : redacted;
  return nameless.replace(/\0(\d+)\0/g, (_marker, index: string) => addresses[Number(index)] ?? '');
}
