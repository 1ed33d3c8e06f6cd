/**
 * What runs inside the page in the built-in browser. These functions are sent as text, so they may use nothing from outside
 * themselves. `PageTools` are sent with them.
 */

export const pageTools = {
  clean: (text: unknown): string =>
    String(text ?? '')
      .replace(/\s+/g, ' ')
      .trim(),
  /** The text as it is drawn, without what is hidden. */
  // biome-ignore lint/performance/useDomNodeTextContent: `textContent` has what the user cannot see, too.
  textOf: (element: HTMLElement | null | undefined) => element?.innerText,
};
export type PageTools = typeof pageTools;

/** A control of any kind. Those that have no such field give `undefined`. */
type Control = HTMLElement & Partial<Pick<HTMLInputElement, 'value' | 'placeholder' | 'name'>>;

interface ReadingLimits {
  readonly charsPerPart: number;
  readonly mostParts: number;
  readonly mostControls: number;
  readonly controlChars: number;
  /** Pages draw what comes into view a moment later. */
  readonly pauseMs: number;
}

/** Scrolls to a part of the page and reads it. The page has as many parts as it has screens, or more if its text is long. */
export async function readPart(
  { clean, textOf }: PageTools,
  wanted: number,
  limits: ReadingLimits,
) {
  const readText = () => clean(textOf(document.body));
  // A page that is just being written has no elements at all.
  const page: Element | null = document.scrollingElement ?? document.documentElement;
  const viewport = Math.max(1, innerHeight);
  const height = Math.max(viewport, page?.scrollHeight ?? 0);
  const parts = Math.min(
    limits.mostParts,
    Math.max(1, Math.ceil(readText().length / limits.charsPerPart), Math.ceil(height / viewport)),
  );
  const part = Math.min(wanted, parts);
  const top = ((height - viewport) * (part - 1)) / Math.max(1, parts - 1);
  scrollTo({ top, behavior: 'instant' });
  await new Promise((resolve) => setTimeout(resolve, limits.pauseMs));

  const text = readText();
  const share = Math.ceil(text.length / parts);
  const labelOf = (control: Control) => {
    // Nobody can see these values on the page either.
    const isSecret = control.matches('[type=password], [type=hidden]');
    const { value, placeholder, name } = control;
    return clean(
      textOf(control) ||
        (!isSecret && value) ||
        placeholder ||
        control.getAttribute('aria-label') ||
        name,
    );
  };
  const controls = () =>
    [...document.querySelectorAll<Control>('button, a, input, select, textarea, [role="button"]')]
      .slice(0, limits.mostControls)
      .flatMap((control) => {
        const label = labelOf(control).slice(0, limits.controlChars);
        return label ? [`${control.tagName.toLowerCase()}: ${label}`] : [];
      });
  return {
    ...{ address: location.href, title: document.title, parts, part },
    text: text.slice((part - 1) * share, part * share),
    controls: part === 1 ? controls() : [],
    position: Math.round(scrollY),
    height,
  };
}

/** Clicks what is labelled with this text, or else contains it. Answers what it was, or null. */
export function clickLabelled({ clean, textOf }: PageTools, wanted: string): string | null {
  const needle = wanted.toLowerCase();
  const candidates = document.querySelectorAll<Control>(
    'button, a, input[type=submit], input[type=button], [role="button"], label',
  );
  let containing: Control | undefined;
  let chosen: Control | undefined;
  for (const candidate of candidates) {
    const key = clean(
      textOf(candidate) || candidate.value || candidate.getAttribute('aria-label'),
    ).toLowerCase();
    if (key === needle) {
      chosen = candidate;
      break;
    }
    if (key.includes(needle)) containing ??= candidate;
  }
  chosen ??= containing;
  if (!chosen) return null;
  // The click may change the label.
  const label = clean(textOf(chosen) || chosen.value).toLowerCase();
  chosen.scrollIntoView({ block: 'center', behavior: 'instant' });
  chosen.click();
  return label || chosen.tagName.toLowerCase();
}

/** Replaces the content of a field, so that the page notices as if it was typed. Answers which field it was, or null. */
export function fillField({ clean, textOf }: PageTools, text: string, into: string): string | null {
  const hint = into.trim().toLowerCase();
  const fields = [
    ...document.querySelectorAll<Control>(
      'input:not([type=hidden]), textarea, [contenteditable="true"]',
    ),
  ];
  const hintsOf = (field: Control) => [
    field.placeholder,
    field.name,
    field.id,
    field.getAttribute('aria-label'),
    textOf((field as HTMLInputElement).labels?.[0]),
  ];
  const field = hint
    ? fields.find((each) => hintsOf(each).some((each) => clean(each).toLowerCase().includes(hint)))
    : (fields.find((each) => each === document.activeElement) ?? fields[0]);
  if (!field) return null;
  field.focus();
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    // Frameworks put a setter of their own on the element, and would then take the text for theirs.
    const kind = field instanceof HTMLInputElement ? HTMLInputElement : HTMLTextAreaElement;
    Object.getOwnPropertyDescriptor(kind.prototype, 'value')?.set?.call(field, text);
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.dispatchEvent(new Event('change', { bubbles: true }));
  } else {
    field.textContent = text;
  }
  return field.placeholder || field.name || field.id || 'the field';
}

/** Whether the page shows this text. It says no on another site, where the page has moved in the meantime. */
export function showsText({ clean, textOf }: PageTools, wanted: string, origin: string): boolean {
  return location.origin === origin && clean(textOf(document.body)).includes(clean(wanted));
}
