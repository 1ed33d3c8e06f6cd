import { Lexer, type Links, type MarkedToken, type Token } from 'marked';

export type { Links, MarkedToken, Tokens } from 'marked';

const OPTIONS = { gfm: true, breaks: false, pedantic: false, silent: true };
const LONGEST_MARKED_TEXT = 20_000;

class BoundedLexer extends Lexer {
  /** A paragraph as long as a file is a dump. To look for marks in it would take longer than a frame. */
  override inlineTokens(text: string, tokens: Token[] = []): Token[] {
    if (text.length <= LONGEST_MARKED_TEXT) return super.inlineTokens(text, tokens);
    tokens.push({ type: 'text', raw: text, text });
    return tokens;
  }
}

export interface MarkdownText {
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
