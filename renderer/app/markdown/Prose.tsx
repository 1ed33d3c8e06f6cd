import { Fragment, memo, type ReactNode } from 'react';
import { CodeBlock } from './CodeBlock';
import { codeFileOf, codeLanguageOf } from './codeText';
import { decodeEntities } from './decodeEntities';
import { isSafeLink } from './links';
import { MarkdownPicture } from './MarkdownPicture';
import type { MarkedToken, Tokens } from './readMarkdown';

/** A browser can fail at thousands of elements in each other. */
const DEEPEST = 24;

const CLOSED_CODE = /\n *(```|~~~)[`~]*\s*$/;

interface Surroundings {
  /** The folder that the files of links lie in. */
  readonly root: string | undefined;
  readonly depth: number;
  readonly linkVersion: number;
  /** The text still arrives, and this is its end. */
  readonly isLast: boolean;
}

/** The last block of a growing text is read again and again, and most of its parts are as before. */
const isSamePart = (now: MarkedToken, next: MarkedToken) =>
  now === next || (now.type === next.type && now.raw === next.raw);

const isSamePlace = (now: Surroundings, next: Surroundings) =>
  now.root === next.root &&
  now.depth === next.depth &&
  now.linkVersion === next.linkVersion &&
  now.isLast === next.isLast;

interface BlockProps extends Surroundings {
  block: MarkedToken;
}

/**
 * One block of a text. Each element is made here, out of the few kinds that a text may have, and never from markup. So
 * nothing that a model writes can become a script, a form or a style.
 */
export const Block = memo(
  ({ block, ...around }: BlockProps) => {
    switch (block.type) {
      case 'code':
        return (
          <CodeBlock
            code={block.text}
            language={codeLanguageOf(block.lang)}
            file={codeFileOf(block.lang)}
            root={around.root}
            isLive={around.isLast && !CLOSED_CODE.test(block.raw)}
          />
        );
      case 'heading': {
        const Heading = `h${block.depth as 1 | 2 | 3 | 4 | 5 | 6}` as const;
        return <Heading dir="auto">{inline(block.tokens, around)}</Heading>;
      }
      case 'hr':
        return <hr />;
      case 'blockquote':
        return <blockquote>{blocks(block.tokens, around)}</blockquote>;
      case 'list':
        return <List list={block} {...around} />;
      case 'table':
        return <Table table={block} {...around} />;
      case 'html':
        return (
          <p dir="auto" className="markdown-markup">
            {block.text.trim()}
          </p>
        );
      case 'paragraph':
        return <p dir="auto">{inline(block.tokens, around)}</p>;
      // The text of an item in a list without empty lines.
      case 'text':
        return block.tokens ? inline(block.tokens, around) : decodeEntities(block.text);
      default:
        return inline([block], around);
    }
  },
  (now, next) => isSamePlace(now, next) && isSamePart(now.block, next.block),
);

function blocks(tokens: Tokens.Generic['tokens'], around: Surroundings): ReactNode {
  const all = (tokens as MarkedToken[]) ?? [];
  if (around.depth >= DEEPEST) return all.map(({ raw }) => raw).join('');
  return all.map((block, index) => (
    <Block
      // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end
      key={index}
      block={block}
      {...around}
      depth={around.depth + 1}
      isLast={around.isLast && index === all.length - 1}
    />
  ));
}

function List({ list, ...around }: Surroundings & { list: Tokens.List }) {
  const items = list.items.map((item, index) => (
    <Item
      // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end
      key={index}
      item={item}
      {...around}
      isLast={around.isLast && index === list.items.length - 1}
    />
  ));
  if (!list.ordered) return <ul>{items}</ul>;
  return <ol start={list.start === '' ? undefined : list.start}>{items}</ol>;
}

const Item = memo(
  ({ item, ...around }: Surroundings & { item: Tokens.ListItem }) => (
    <li dir="auto" data-task={item.task || undefined}>
      {blocks(item.tokens, around)}
    </li>
  ),
  (now, next) => isSamePlace(now, next) && isSamePart(now.item, next.item),
);

const Table = ({ table, ...around }: Surroundings & { table: Tokens.Table }) => (
  <div className="markdown-table">
    <table>
      <thead>
        <Cells cells={table.header} {...around} isLast={false} />
      </thead>
      <tbody>
        {table.rows.map((cells, index) => (
          <Cells
            // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end
            key={index}
            cells={cells}
            {...around}
            isLast={around.isLast && index === table.rows.length - 1}
          />
        ))}
      </tbody>
    </table>
  </div>
);

const Cells = memo(({ cells, ...around }: Surroundings & { cells: Tokens.TableCell[] }) => (
  <tr>
    {cells.map(({ header, align, tokens }, index) => {
      const Cell = header ? 'th' : 'td';
      return (
        // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end
        <Cell key={index} align={align ?? undefined} dir="auto">
          {inline(tokens, { ...around, isLast: false })}
        </Cell>
      );
    })}
  </tr>
));

function inline(tokens: Tokens.Generic['tokens'], around: Surroundings): ReactNode {
  const all = (tokens as MarkedToken[]) ?? [];
  if (around.depth >= DEEPEST) return all.map(({ raw }) => raw).join('');
  return all.map((token, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a text only grows at its end
    <Fragment key={index}>
      {inlinePart(token, {
        ...around,
        depth: around.depth + 1,
        isLast: around.isLast && index === all.length - 1,
      })}
    </Fragment>
  ));
}

function inlinePart(token: MarkedToken, around: Surroundings): ReactNode {
  switch (token.type) {
    case 'strong':
      return <strong>{inline(token.tokens, around)}</strong>;
    case 'em':
      return <em>{inline(token.tokens, around)}</em>;
    case 'del':
      return <del>{inline(token.tokens, around)}</del>;
    case 'codespan':
      return <code>{token.text}</code>;
    case 'br':
      return <br />;
    case 'checkbox':
      return (
        <input
          type="checkbox"
          className="check"
          aria-label={token.checked ? 'Done' : 'To do'}
          checked={token.checked}
          disabled
          readOnly
        />
      );
    case 'link': {
      const target = token.autolink ? token.href : decodeEntities(token.href);
      const text = inline(token.tokens, around);
      if (!isSafeLink(target)) return text;
      return (
        <a href={target} title={titleOf(token)}>
          {text}
        </a>
      );
    }
    case 'image': {
      const [source, text] = [decodeEntities(token.href), decodeEntities(token.text)];
      if (!isSafeLink(source)) return text;
      return (
        <MarkdownPicture source={source} text={text} title={titleOf(token)} root={around.root} />
      );
    }
    case 'text': {
      const text = decodeEntities(token.text);
      return around.isLast ? <FreshText text={text} /> : text;
    }
    case 'escape':
    case 'html':
      return token.text;
    default:
      return token.raw;
  }
}

const titleOf = ({ title }: { title?: string | null }) =>
  title ? decodeEntities(title) : undefined;

/** The word that arrives fades in. It keeps its element while it grows, so it fades only once. */
function FreshText({ text }: { text: string }) {
  const end = text.trimEnd().length;
  let start = end;
  while (start > 0 && text[start - 1]?.trim()) start -= 1;
  return (
    <>
      {text.slice(0, start)}
      <span key={start} className="markdown-new-word">
        {text.slice(start, end)}
      </span>
      {text.slice(end)}
    </>
  );
}
