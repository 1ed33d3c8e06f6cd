/** Missing while nobody listens to a site that floods us with messages. */
declare const report: ((fact: string) => void) | undefined;

/** Runs in a site, in a world of its own. It reports the title, and that the user presses something. */
export function watchSite(): void {
  const tell = (fact: string, text = '') =>
    typeof report === 'function' && report(JSON.stringify([fact, text]));
  for (const kind of ['mousedown', 'keydown', 'touchend']) {
    // Events that a script dispatches are not trusted.
    const told = ({ isTrusted }: Event) => isTrusted && tell('input');
    addEventListener(kind, told, { capture: true, passive: true });
  }
  if (window !== top) return;

  const TITLE_MS = 200;
  const LONGEST = 300;
  let isDue = false;
  let last = '';
  const tellTitle = () => {
    isDue = false;
    const title = document.title.slice(0, LONGEST);
    if (title !== last) tell('title', title);
    last = title;
  };
  const changes = new MutationObserver(() => {
    // A site may change its title all the time.
    if (!isDue) setTimeout(tellTitle, TITLE_MS);
    isDue = true;
  });
  addEventListener('DOMContentLoaded', () => {
    tellTitle();
    changes.observe(document.head, { subtree: true, childList: true, characterData: true });
  });
}

/** What the app's page needs to know of a key that was pressed in a site. */
export interface SiteKey {
  readonly key: string;
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
  readonly repeat: boolean;
}

export function reportKey(_chord: string, event: KeyboardEvent): void {
  const { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat } = event;
  const pressed: SiteKey = { key, code, ctrlKey, metaKey, altKey, shiftKey, repeat };
  if (typeof report === 'function') report(JSON.stringify(['key', pressed]));
}
