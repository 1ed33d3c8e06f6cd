/*
 * Builds the editor's themes out of the app's own style tokens and keeps the editor on the one the
 * page shows. Two tables say which token stands behind an editor colour or a syntax word; the
 * tokens are resolved for one pair of appearance and colour theme, and the result is handed to
 * Monaco under a name made from that pair. The pair is read from two attributes of the root
 * element, once at the start and again whenever one of them changes. A theme is defined when its
 * pair first turns up and is only switched to after that.
 */
import { type Appearance, COLOR_THEMES, type ColorTheme, themeColors } from '../../app/look/theme';
import type { Monaco } from './monaco';

/**
 * Catches a token written without its two leading dashes while compiling; whether the stylesheet
 * has such a token is not checked here.
 */
type Token = `--${string}`;

/** What the editor calls a colour, and the token that holds it. */
const COLORS: Readonly<Record<string, Token>> = {
  foreground: '--term-ink',
  descriptionForeground: '--ink-soft',
  disabledForeground: '--ink-faint',
  errorForeground: '--danger',
  'icon.foreground': '--ink-soft',
  focusBorder: '--accent',
  'widget.border': '--line-strong',
  'editor.background': '--well',
  'editor.foreground': '--term-ink',
  'editorCursor.foreground': '--term-cursor',
  'editor.selectionBackground': '--selection',
  'editor.inactiveSelectionBackground': '--tint-2',
  'editor.selectionHighlightBackground': '--tint-2',
  'editor.wordHighlightBackground': '--tint-2',
  'editor.wordHighlightStrongBackground': '--tint-3',
  'editor.wordHighlightTextBackground': '--tint-2',
  'editor.lineHighlightBackground': '--tint-1',
  'editor.rangeHighlightBackground': '--tint-1',
  'editor.findMatchBackground': '--accent-tint',
  'editor.findMatchBorder': '--accent',
  'editor.findMatchHighlightBackground': '--tint-3',
  'editor.findRangeHighlightBackground': '--tint-1',
  'editor.hoverHighlightBackground': '--tint-2',
  'editor.foldBackground': '--tint-1',
  'editorLineNumber.foreground': '--ink-faint',
  'editorLineNumber.activeForeground': '--ink',
  'editorLink.activeForeground': '--info',
  'editorWhitespace.foreground': '--line-strong',
  'editorIndentGuide.background1': '--line',
  'editorIndentGuide.activeBackground1': '--line-strong',
  'editorBracketMatch.background': '--tint-2',
  'editorBracketMatch.border': '--line-strong',
  'editorBracketHighlight.foreground1': '--term-yellow',
  'editorBracketHighlight.foreground2': '--term-magenta',
  'editorBracketHighlight.foreground3': '--term-blue',
  'editorBracketHighlight.unexpectedBracket.foreground': '--danger',
  'editorError.foreground': '--danger',
  'editorWarning.foreground': '--warn',
  'editorInfo.foreground': '--info',
  'editorHint.foreground': '--ink-faint',
  'editorUnnecessaryCode.border': '--line',
  'editorOverviewRuler.border': '--line',
  'editorStickyScroll.background': '--well',
  'editorStickyScroll.border': '--line',
  'editorStickyScrollHover.background': '--card',
  'editorWidget.background': '--overlay',
  'editorWidget.foreground': '--ink',
  'editorWidget.border': '--line-strong',
  'editorHoverWidget.background': '--overlay',
  'editorHoverWidget.foreground': '--ink',
  'editorHoverWidget.border': '--line-strong',
  'editorHoverWidget.statusBarBackground': '--overlay',
  'editorSuggestWidget.background': '--overlay',
  'editorSuggestWidget.foreground': '--ink',
  'editorSuggestWidget.border': '--line-strong',
  'editorSuggestWidget.selectedBackground': '--tint-2',
  'editorSuggestWidget.selectedForeground': '--ink-strong',
  'editorSuggestWidget.highlightForeground': '--info',
  'editorSuggestWidget.focusHighlightForeground': '--info',
  'list.hoverBackground': '--tint-1',
  'list.focusBackground': '--tint-2',
  'list.focusForeground': '--ink-strong',
  'list.activeSelectionBackground': '--tint-2',
  'list.activeSelectionForeground': '--ink-strong',
  'list.inactiveSelectionBackground': '--tint-2',
  'list.highlightForeground': '--info',
  'input.background': '--well',
  'input.foreground': '--ink',
  'input.border': '--line-strong',
  'input.placeholderForeground': '--ink-faint',
  'inputOption.activeBackground': '--tint-3',
  'inputOption.activeBorder': '--line-strong',
  'inputOption.activeForeground': '--ink-strong',
  'inputValidation.errorBackground': '--overlay',
  'inputValidation.errorBorder': '--danger',
  'toolbar.hoverBackground': '--tint-1',
  'quickInput.background': '--overlay',
  'quickInput.foreground': '--ink',
  'menu.background': '--overlay',
  'menu.foreground': '--ink',
  'menu.selectionBackground': '--tint-2',
  'menu.selectionForeground': '--ink-strong',
  'menu.separatorBackground': '--line',
  'menu.border': '--line-strong',
  'button.background': '--accent',
  'button.foreground': '--accent-ink',
  'textLink.foreground': '--info',
  'textLink.activeForeground': '--info',
  'textCodeBlock.background': '--tint-1',
  'scrollbarSlider.background': '--tint-2',
  'scrollbarSlider.hoverBackground': '--tint-3',
  'scrollbarSlider.activeBackground': '--tint-3',
  'peekView.border': '--line-strong',
  'peekViewEditor.background': '--well',
  'peekViewEditor.matchHighlightBackground': '--accent-tint',
  'peekViewResult.background': '--ground',
  'peekViewResult.fileForeground': '--ink',
  'peekViewResult.lineForeground': '--ink-soft',
  'peekViewResult.matchHighlightBackground': '--accent-tint',
  'peekViewResult.selectionBackground': '--tint-2',
  'peekViewResult.selectionForeground': '--ink-strong',
  'peekViewTitle.background': '--card',
  'peekViewTitleDescription.foreground': '--ink-soft',
  'peekViewTitleLabel.foreground': '--ink-strong',
  'diffEditor.insertedLineBackground': '--diff-added',
  'diffEditor.insertedTextBackground': '--diff-added',
  'diffEditor.removedLineBackground': '--diff-removed',
  'diffEditor.removedTextBackground': '--diff-removed',
  'diffEditorGutter.insertedLineBackground': '--diff-added',
  'diffEditorGutter.removedLineBackground': '--diff-removed',
  'diffEditor.diagonalFill': '--line',
  'diffEditor.border': '--line',
  'diffEditor.unchangedRegionBackground': '--tint-1',
  'diffEditor.unchangedRegionForeground': '--ink-soft',
};

/** Few colours, the terminal's own, and none for what a word means only to a grammar. */
const WORDS: Readonly<Record<string, Token>> = {
  '': '--term-ink',
  comment: '--ink-faint',
  keyword: '--term-magenta',
  string: '--term-green',
  'string.escape': '--term-cyan',
  'string.link': '--info',
  regexp: '--term-cyan',
  number: '--term-yellow',
  constant: '--term-yellow',
  type: '--term-blue',
  tag: '--term-blue',
  metatag: '--ink-soft',
  'attribute.name': '--term-cyan',
  'attribute.value': '--term-green',
  annotation: '--term-cyan',
  delimiter: '--ink-soft',
  'string.key.json': '--term-blue',
  'string.value.json': '--term-green',
  'keyword.json': '--term-yellow',
  variable: '--term-ink',
  invalid: '--danger',
};

/**
 * Serves twice: its themes carry no suffix, so dark with midnight is plain "brenvik-dark", and it
 * stands in when the page names no known colour theme.
 */
const PLAIN: ColorTheme = 'midnight';

/** Each of the app's ten themes has one of its own in the editor. */
export const editorThemeName = (appearance: Appearance, colorTheme: ColorTheme) =>
  colorTheme === PLAIN ? `brenvik-${appearance}` : `brenvik-${appearance}-${colorTheme}`;

/**
 * Resolves both tables for one pair and registers the result without showing it; `follow` does the
 * switching. Defining a name again would replace the theme, which `follow` avoids by keeping count
 * of the names.
 */
function defineTheme(monaco: Monaco, appearance: Appearance, colorTheme: ColorTheme): void {
  // The lookup below is asked for tokens of these two tables alone. A third table has to be added
  // here too, or its tokens would be looked up without having been requested. Many tokens occur
  // several times in the list.
  const tokens = [...Object.values(COLORS), ...Object.values(WORDS)];
  // The pair is passed in, so the colours belong to the theme being named.
  const color = themeColors(tokens, [appearance, colorTheme]);
  // Monaco accepts only letters, digits and hyphens in a theme name, which a new colour theme's
  // value must respect. Since the theme inherits, a colour or word missing from the tables comes
  // from the base, so the base has to match the appearance: a dark page on "vs" would get dark
  // text for whatever is not listed.
  monaco.editor.defineTheme(editorThemeName(appearance, colorTheme), {
    base: appearance === 'dark' ? 'vs-dark' : 'vs',
    inherit: true,
    // Words take no see-through colours, and no leading "#".
    rules: Object.entries(WORDS).map(([word, token]) => ({
      token: word,
      foreground: color(token).slice(1, 7),
    })),
    colors: Object.fromEntries(Object.entries(COLORS).map(([name, token]) => [name, color(token)])),
  });
}

/** All editors of a page share one theme, and it is always the page's. */
export function followAppTheme(monaco: Monaco): void {
  // The element whose `data-theme` and `data-color-theme` attributes decide everything below.
  const root = document.documentElement;
  // Names already defined, kept as long as the page lives. The colours of a pair are therefore
  // resolved once: going from dark to light and back defines two themes, not three.
  const defined = new Set<string>();
  // Takes nothing from the observer's records and reads both attributes afresh, so it gives the
  // same result however many changes arrive together.
  function follow() {
    // Only the exact value "light" is light; a missing or unknown value counts as dark.
    const appearance: Appearance = root.dataset.theme === 'light' ? 'light' : 'dark';
    // The attribute is free text, so it is matched against the known themes, which also gives the
    // value its proper type. With no match the plain theme is taken: no attributes at all lead to
    // "brenvik-dark".
    const named = COLOR_THEMES.find(({ value }) => value === root.dataset.colorTheme);
    const colorTheme = named?.value ?? PLAIN;
    const name = editorThemeName(appearance, colorTheme);
    // Has to come before `setTheme`, because Monaco falls back to its own light theme for a name
    // it does not know.
    if (!defined.has(name)) defineTheme(monaco, appearance, colorTheme);
    defined.add(name);
    monaco.editor.setTheme(name);
  }
  // The observer reports later changes only, so the present state is applied by hand.
  follow();
  // Spelled as in the markup: `dataset.colorTheme` above is `data-color-theme` here. A filter by
  // itself already switches on the watching of attributes.
  const attributeFilter = ['data-theme', 'data-color-theme'];
  // Observers are called after the running script has finished, so when both attributes are set in
  // one go, `follow` runs once and sees the final pair. Nothing disconnects the observer; it stays
  // for the life of the page, and one call of `followAppTheme` is enough.
  new MutationObserver(follow).observe(root, { attributeFilter });
}
