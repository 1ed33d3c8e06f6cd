import { Lexer, type Links, type MarkedToken, type Token } from 'marked';

export type { Links, MarkedToken, Tokens } from 'marked';

const OPTIONS = { gfm: true, breaks: false, pedantic: false, silent: true };
/** A paragraph as long as a file is a dump. */
const LONGEST_MARKED_TEXT = 20_000;
/** The lexer compares each "*" with all others of its paragraph. More of them than this would stop the page. */
const MANY_STARS = 60;
const COMPARED_STARS = 1_000_000;

class BoundedLexer extends Lexer {
  private compared = 0;

  /** Without marks, the text is still there to read. */
  override inlineTokens(text: string, tokens: Token[] = []): Token[] {
    if (text.length <= LONGEST_MARKED_TEXT && this.canCompare(text))
      return super.inlineTokens(text, tokens);
    tokens.push({ type: 'text', raw: text, text });
    return tokens;
  }

  private canCompare(text: string): boolean {
    const stars = text.match(/[*_]+/g)?.length ?? 0;
    if (stars > MANY_STARS) this.compared += stars * stars;
    return this.compared <= COMPARED_STARS;
  }
}

interface MarkdownText {
  /** The blocks of the text, in order. Each begins where the one before ends. */
  readonly tokens: readonly MarkedToken[];
  /** The targets that the text defines for links elsewhere: "[guide]: docs/guide.md". */
  readonly links: Links;
}

/** Splits a text into its blocks. `links` are defined in a part of the text that was read before. */
export function readMarkdown(text: string, links: Links = {}): MarkdownText {
  const lexer = new BoundedLexer(OPTIONS);
  Object.assign(lexer.tokens.links, links);
  try {
    const tokens = lexer.lex(text);
    // The lexer has no extensions, so it makes no other tokens.
    return { tokens: tokens as MarkedToken[], links: tokens.links };
  } catch {
    // Thousands of quotes in each other. The text is still worth reading.
    const plain: MarkedToken = { type: 'text', raw: text, text };
    return { tokens: [{ type: 'paragraph', raw: text, text, tokens: [plain] }], links: {} };
  }
}
